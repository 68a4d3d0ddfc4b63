import { strToU8, unzipSync, zipSync } from 'fflate'
import { describe, expect, test } from 'vitest'
import { fromWord, pages } from '../../../../../test/books/index.ts'
import { readBook } from '../read-file.ts'
import { PAGE_TAB, withListNumbers } from './lists.ts'

const MAIN = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
const paragraph = (text: string, settings = '') =>
  `<w:p>${settings && `<w:pPr>${settings}</w:pPr>`}<w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`
const heading = (text: string) => paragraph(text, '<w:pStyle w:val="Heading1"/>')
const item = (text: string, list: number, depth = 0, more = '') =>
  paragraph(text, `<w:numPr><w:ilvl w:val="${depth}"/><w:numId w:val="${list}"/></w:numPr>${more}`)
const table = (...rows: string[][]) =>
  `<w:tbl>${rows.map(cells => `<w:tr>${cells.map(cell => `<w:tc>${cell}</w:tc>`).join('')}</w:tr>`).join('')}</w:tbl>`

const level = (depth: number, kind: string, text: string) =>
  `<w:lvl w:ilvl="${depth}"><w:start w:val="1"/><w:numFmt w:val="${kind}"/><w:lvlText w:val="${text}"/></w:lvl>`
const NUMBERING = `<w:numbering ${MAIN}><w:abstractNum w:abstractNumId="0">${level(0, 'bullet', '•')}</w:abstractNum><w:abstractNum w:abstractNumId="4">${level(0, 'decimal', '%1.')}${level(1, 'lowerLetter', '%1%2)')}</w:abstractNum><w:abstractNum w:abstractNumId="5">${level(0, 'bullet', '–')}</w:abstractNum><w:abstractNum w:abstractNumId="6">${level(0, 'japaneseCounting', '第%1章')}</w:abstractNum><w:abstractNum w:abstractNumId="7">${level(0, 'chineseCounting', '%1天，').replace('<w:lvlText', '<w:suff w:val="nothing"/><w:lvlText')}</w:abstractNum><w:abstractNum w:abstractNumId="8">${level(0, 'decimal', '%1)')}</w:abstractNum><w:num w:numId="8"><w:abstractNumId w:val="8"/></w:num><w:num w:numId="5"><w:abstractNumId w:val="5"/></w:num><w:num w:numId="6"><w:abstractNumId w:val="6"/></w:num><w:num w:numId="7"><w:abstractNumId w:val="7"/></w:num><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num><w:num w:numId="2"><w:abstractNumId w:val="4"/></w:num><w:num w:numId="3"><w:abstractNumId w:val="4"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride></w:num></w:numbering>`

const MANUSCRIPT = { keepShort: true, marks: true }

async function textOf(body: string, options = MANUSCRIPT) {
  const files = {
    ...unzipSync(fromWord()),
    'word/document.xml': strToU8(`<w:document ${MAIN}><w:body>${heading('Bread')}${body}</w:body></w:document>`),
    'word/numbering.xml': strToU8(NUMBERING),
  }
  const { chapters } = await readBook(zipSync(files), 'recipes.docx', options)
  return chapters.map(({ text }) => text.split('\n\n'))
}

test('a manuscript keeps the numbers that Word counts for it; an audiobook is read without them', async () => {
  const formerly = '<w:pPrChange w:id="1"><w:pPr><w:numPr><w:numId w:val="1"/></w:numPr></w:pPr></w:pPrChange>'
  const recipe = [
    item('½ tsp salt', 1),
    item('Mix.', 2),
    item('Wait.', 2, 0, '<w:rPr><w:del w:id="2"/></w:rPr>').replace(/w:t\b/g, 'w:delText'),
    paragraph('A picture stands here.'),
    item('Knead it:', 2, 0, formerly),
    item('by hand,', 2, 1),
    item('or not.', 2, 1),
    item('Bake.', 2),
  ].join('')
  const next = heading('Soup') + item('Boil.', 3) + item('Eat.', 3)
  expect(await textOf(recipe + next)).toEqual([
    ['½ tsp salt', '1. Mix.', 'A picture stands here.', '2. Knead it:', '2a) by hand,', '2b) or not.', '3. Bake.'],
    ['1. Boil.', '2. Eat.'],
  ])
  expect((await textOf(recipe, { keepShort: true, marks: false }))[0]).toContain('Mix.')
})

test('a list in a text box is counted once, though Word writes the box twice', async () => {
  const box = `<w:txbxContent>${item('Mix.', 2)}${item('Wait.', 2)}</w:txbxContent>`
  const forms = `<mc:AlternateContent><mc:Choice>${box}</mc:Choice><mc:Fallback>${box}</mc:Fallback></mc:AlternateContent>`
  const body = paragraph('Knead it.').replace('<w:r>', `<w:r>${forms}</w:r>$&`)
  const onNextPage = item('Bake.', 2).replace('<w:r>', '<w:r><w:br w:type="page"/></w:r>$&')
  expect(await textOf(body + onNextPage)).toEqual([['Knead it.', '1. Mix.', '2. Wait.', '3. Bake.']])
})

test.each([MANUSCRIPT, { keepShort: false, marks: false }])(
  'what is said behind a dash keeps it, though Word took it for a list; things on one have none (%o)',
  async options => {
    const said = ['Hola.', '¿Vienes? – preguntó ella.', 'No', 'Ven.', 'Voy.'].map(words => item(words, 5)).join('')
    const things = ['sal', 'pan'].map(words => item(words, 5)).join('')
    const [text] = await textOf(said + paragraph('Compró:') + things + paragraph('Y:') + item('Adiós', 5), options)
    expect(text).toEqual([
      '– Hola.',
      '– ¿Vienes? – preguntó ella.',
      '– No',
      '– Ven.',
      '– Voy.',
      'Compró:',
      'sal',
      'pan',
      'Y:',
      '– Adiós',
    ])
    const nested = item('Boots', 5) + item('old', 1) + item('new', 1) + item('Rope', 5)
    expect(await textOf(nested, options)).toEqual([['Boots', 'old', 'new', 'Rope']])
    expect(await textOf(item('他走了。', 7), options)).toEqual([['一天，他走了。']])
  },
)

test('a row of a table is one line of a manuscript, unless its cells hold columns of text', async () => {
  const rows = [
    ['Gas mark', '°C'].map(cell => paragraph(cell)),
    [paragraph('4'), paragraph('180 °C')],
    ['<w:p/>', paragraph('200 °C')],
    [paragraph('Flour') + paragraph('Salt'), paragraph('Mix.') + paragraph('Bake.')],
  ]
  expect(await textOf(paragraph('The oven:') + table(...rows))).toEqual([
    ['The oven:', 'Gas mark | °C', '4 | 180 °C', '| 200 °C', 'Flour', 'Salt', 'Mix.', 'Bake.'],
  ])
})

test('an item that is worded like a heading opens a chapter only where it stands over one', async () => {
  const story = paragraph('The boat went out before it was light, and nobody waved. '.repeat(50))
  const rules = ['Never Swim Alone', 'Always Tell Mam', 'Burn the Letters']
  const chapters = async (body: string, options = MANUSCRIPT) => {
    const files = {
      ...unzipSync(fromWord()),
      'word/document.xml': strToU8(`<w:document ${MAIN}><w:body>${body}</w:body></w:document>`),
      'word/numbering.xml': strToU8(NUMBERING),
    }
    const { chapters } = await readBook(zipSync(files), 'rules.docx', options)
    return chapters.map(({ title }) => title)
  }
  const apart = rules.map(rule => item(rule, 2) + story).join('')
  const together = `${story}${rules.map(rule => item(rule, 2)).join('')}${story}`
  expect(await chapters(`${paragraph('Chapter 1')}${story}${apart}${paragraph('Chapter 2')}${together}`)).toEqual([
    'Chapter 1',
    'Chapter 2',
  ])
  expect(await chapters(together)).toHaveLength(1)
  expect(await chapters(apart)).toEqual(rules)
  const names = ['The Quay', 'The Storm', 'The Post', 'The Lamp']
  const inFirst = names.map((name, n) => item(name, 3) + story + (n ? '' : together)).join('')
  expect(await chapters(inFirst)).toEqual(names)
  const atEnd = names.map((name, n) => item(name, 3) + story + (n ? '' : rules.map(rule => item(rule, 8)).join('')))
  expect(await chapters(atEnd.join(''))).toEqual(names)
  const counted = Array.from({ length: 12 }, (_, n) => item('雨夜', 6) + paragraph(`第${n}天，雨还在下。`.repeat(200)))
  for (const options of [MANUSCRIPT, { keepShort: false, marks: false }])
    expect((await chapters(counted.join(''), options)).slice(8)).toEqual([
      '第九章 雨夜',
      '第十章 雨夜',
      '第十一章 雨夜',
      '第十二章 雨夜',
    ])
})

describe('headings that Word numbers by their style', () => {
  const story = paragraph('The boat went out before it was light, and nobody waved. '.repeat(50))
  const style = (id: string, name: string, list: number, depth = 0) =>
    `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${name}"/><w:basedOn w:val="Heading1"/><w:pPr><w:numPr><w:ilvl w:val="${depth}"/><w:numId w:val="${list}"/></w:numPr></w:pPr></w:style>`
  const STYLES = [
    style('Heading1', 'heading 1', 1).replace('<w:basedOn w:val="Heading1"/>', ''),
    style('Heading2', 'heading 2', 1, 1),
    // As templates have it for a foreword.
    style('Plain', 'Unnumbered', 0),
  ]
  const titles = async (form: string, names: string[]) => {
    const named = names.map(name => {
      const [, id = 'Heading1', words] = /^(?:(\w+): ?)?(.*)$/.exec(name)!
      return `<w:p><w:pPr><w:pStyle w:val="${id}"/></w:pPr>${words && `<w:r><w:t>${words}</w:t></w:r>`}</w:p>${story}`
    })
    const levels = level(0, 'decimal', form) + level(1, 'decimal', '%1.%2')
    const file = zipSync({
      ...unzipSync(fromWord()),
      'word/document.xml': strToU8(`<w:document ${MAIN}><w:body>${named.join('')}</w:body></w:document>`),
      'word/styles.xml': strToU8(`<w:styles ${MAIN}>${STYLES.join('')}</w:styles>`),
      'word/numbering.xml': strToU8(
        `<w:numbering ${MAIN}><w:abstractNum w:abstractNumId="0">${levels}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
      ),
    })
    const read = async (options: object) =>
      (await readBook(file.slice(), 'a.docx', options)).chapters.map(one => one.title)
    return [await read(MANUSCRIPT), await read({})]
  }

  test('keep their numbers in a manuscript; an audiobook says none that is bare', async () => {
    const names = ['Plain: Foreword', 'Hulls', 'Heading2: Shape', 'Heading2: Care', 'Sails', 'Heading2: Shape']
    expect(await titles('%1', names)).toEqual([
      ['Foreword', '1 Hulls', '1.1 Shape', '1.2 Care', '2 Sails', '2.1 Shape'],
      ['Foreword', 'Hulls', 'Shape', 'Care', 'Sails', 'Shape'],
    ])
    const chapters = ['Chapter 1: The Quay', 'Chapter 2: Rain']
    expect(await titles('Chapter %1:', ['The Quay', 'Rain'])).toEqual([chapters, chapters])
    // What Word took for a list.
    const plain = ['The Quay', 'Rain']
    expect(await titles('-', plain)).toEqual([plain, plain])
  })

  test('open chapters by their numbers alone', async () => {
    const chapters = ['Chapter 1', 'Chapter 2', 'Chapter 3']
    expect(await titles('Chapter %1', ['', '', ''])).toEqual([chapters, chapters])
    expect(await titles('%1', ['', '', ''])).toEqual([
      ['1', '2', '3'],
      ['1', '2', '3'],
    ])
  })
})

test('so it is in an e-book', async () => {
  const body = `<h1>Bread</h1><ol start="3"><li><p>Mix.</p></li><li>Bake.</li><li>5. Eat.</li></ol>
<ol style="list-style: none"><li>Rest.</li></ol><ul><li>Salt</li></ul>
<table><tr><th>Gas</th><th><p>°C</p></th></tr><tr><td>4</td><td>180</td></tr></table>`
  const { chapters } = await readBook(pages({ one: body }), 'bread.epub', MANUSCRIPT)
  expect(chapters[0].text.split('\n\n')).toEqual([
    '3. Mix.',
    '4. Bake.',
    '5. Eat.',
    'Rest.',
    'Salt',
    'Gas | °C',
    '4 | 180',
  ])
})

test('list settings without a paragraph are passed over in linear time', () => {
  const settings = '<w:pPr><w:numPr><w:ilvl w:val="0"/><w:numId w:val="2"/></w:numPr></w:pPr>'
  const start = process.cpuUsage()
  withListNumbers(settings.repeat(100_000), NUMBERING, '', new Set())
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(10_000)
})

test('so are empty fields behind a tab, as damaged files have them', () => {
  const fields = `<w:tab/>${'<w:instrText></w:instrText>'.repeat(27)}x`
  const start = process.cpuUsage()
  expect(fields.replace(PAGE_TAB, '')).toBe(fields)
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(2000)
})
