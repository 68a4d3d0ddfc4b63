import { strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { fromWord } from '../../../../../test/books/index.ts'
import { readWord } from './word.ts'

const MAIN = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
const run = (text: string, dress = '') =>
  `<w:r>${dress && `<w:rPr>${dress}</w:rPr>`}<w:t xml:space="preserve">${text}</w:t></w:r>`
const paragraph = (style: string, ...runs: string[]) =>
  `<w:p><w:pPr>${style && `<w:pStyle w:val="${style}"/>`}</w:pPr>${runs.join('')}</w:p>`
const style = (id: string, rules: string) =>
  `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${id}"/>${rules}</w:style>`

test('a paragraph in italics by its style stays so, but for words set upright in it', async () => {
  const italic = '<w:rPr><w:i/><w:iCs/></w:rPr>'
  const styles = [
    style('Quote', italic),
    style('Letter', '<w:basedOn w:val="Quote"/>'),
    style('Upright', '<w:basedOn w:val="Quote"/><w:rPr><w:i w:val="0"/></w:rPr>'),
    style('Heading1', italic),
  ]
  const body = [
    paragraph('Heading1', run('The Quay')),
    paragraph('', run('She read it again.')),
    paragraph(
      'Quote',
      run('Dear Mara, the '),
      run('Selma', '<w:i w:val="0"/>'),
      run(' is ', '<w:sz w:val="20"/>'),
      run('in.'),
    ),
    paragraph('Letter', run('Yours, Tom')),
    paragraph('Upright', run('It rained.')),
    paragraph('', run('She folded it.')),
  ]
  const file = zipSync({
    ...unzipSync(fromWord()),
    'word/styles.xml': strToU8(`<w:styles ${MAIN}>${styles.join('')}</w:styles>`),
    'word/document.xml': strToU8(`<w:document ${MAIN}><w:body>${body.join('')}</w:body></w:document>`),
  })
  const { parts } = await readWord(file, { marks: true, keepShort: true })
  expect(parts.map(({ title, text }) => [title, ...text.split('\n\n')])).toEqual([
    [
      'The Quay',
      'She read it again.',
      '*Dear Mara, the* Selma *is in.*',
      '*Yours, Tom*',
      'It rained.',
      'She folded it.',
    ],
  ])
})
