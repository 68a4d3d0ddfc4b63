import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { describe, expect, test } from 'vitest'
import { fromLibreOffice } from '../../../../test/books/index.ts'
import { readBook } from './read-file.ts'
import type { ImportOptions } from './result.ts'
import { readWord } from './word.ts'

const paragraph = (text: string, settings = '') =>
  `<w:p><w:pPr>${settings}</w:pPr><w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`
const wordFile = (...body: string[]) => {
  const document = `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${body.join('')}</w:body></w:document>`
  return zipSync({ ...unzipSync(fromLibreOffice()), 'word/document.xml': strToU8(document) })
}
const text = async (...body: string[]) => {
  const { parts } = await readWord(wordFile(...body), {})
  return parts.map(chapter => [chapter.title, ...chapter.text.split('\n\n')])
}
const HEADING = '<w:pStyle w:val="Heading1"/>'
const DELETED_END = '<w:rPr><w:del w:id="1" w:author="M"/></w:rPr>'
const BLANK = paragraph(' ')

test('paragraphs keep their order, whatever stands between them', async () => {
  const table = `<w:tbl><w:tr><w:tc>${paragraph('Tar')}</w:tc><w:tc>${BLANK}</w:tc><w:tc>${paragraph('Rope')}</w:tc></w:tr></w:tbl>`
  const raised = '<w:p><w:r><w:t>The 6</w:t></w:r><w:r><w:rPr><w:vertAlign/></w:rPr><w:t>th</w:t></w:r></w:p>'
  expect(
    await text(BLANK, paragraph('The Quay', HEADING), BLANK, paragraph('Salt  &amp;\n tar'), BLANK, table, raised),
  ).toEqual([['The Quay', 'Salt & tar', 'Tar', 'Rope', 'The 6th']])
})

test('letters with their reading above them stay, and the reading too', async () => {
  const run = (words: string) => `<w:r><w:rPr><w:sz w:val="21"/></w:rPr><w:t>${words}</w:t></w:r>`
  const ruby = (letters: string, reading: string) =>
    `<w:r><w:rPr/><w:ruby><w:rubyPr><w:lid w:val="ja-JP"/></w:rubyPr><w:rt>${run(reading)}</w:rt><w:rubyBase>${run(letters)}</w:rubyBase></w:ruby></w:r>`
  const body = `<w:p>${run('一人の')}${ruby('下人', 'げにん')}${run('が、')}${ruby('門', 'もん')}${run('の下で待つ。')}</w:p>`
  expect(await text(body)).toEqual([['', '一人の下人《げにん》が、門《もん》の下で待つ。']])
})

test('a paragraph that begins with # is no heading, unless the author types all headings so', async () => {
  const raised = '<w:p><w:r><w:t># 6</w:t></w:r><w:r><w:rPr><w:vertAlign/></w:rPr><w:t>th</w:t></w:r></w:p>'
  const body = [paragraph('It rained.'), paragraph('# of guests: 12'), paragraph('# # #'), raised, paragraph('On.')]
  const told = ['It rained.', '# of guests: 12', '# # #', '# 6th', 'On.']
  expect(await text(paragraph('The Quay', HEADING), ...body)).toEqual([['The Quay', ...told]])
  expect(await text(...body)).toEqual([['', ...told]])
  expect(await text(...['# Salt', 'It rained.', '# Tar', 'On.'].map(line => paragraph(line)))).toEqual([
    ['Salt', 'It rained.'],
    ['Tar', 'On.'],
  ])
})

test('a paragraph whose end was deleted goes on in the next', async () => {
  const cut = paragraph('It rained ', DELETED_END)
  expect(await text(cut, paragraph('all day.'))).toEqual([['', 'It rained all day.']])
  expect(await text(cut, BLANK, paragraph('All day.'))).toEqual([['', 'It rained', 'All day.']])
})

test('the lists that Word makes of a book go by its old pages: contents, figures and index are no chapters', async () => {
  const run = (inner: string) => `<w:r><w:rPr><w:noProof/><w:webHidden/></w:rPr>${inner}</w:r>`
  const field = (order: string, shown: string) =>
    [
      '<w:fldChar w:fldCharType="begin"/>',
      `<w:instrText xml:space="preserve"> ${order} </w:instrText>`,
      '',
      '<w:fldChar w:fldCharType="separate"/>',
      `<w:t>${shown}</w:t>`,
      '<w:fldChar w:fldCharType="end"/>',
    ]
      .map(run)
      .join('')
  const row = (name: string, page: number | string) =>
    `<w:p><w:hyperlink w:anchor="_Toc1"><w:r><w:t>${name}</w:t></w:r>${run('<w:tab/>')}${field('PAGEREF _Toc1 \\h', `${page}`)}</w:hyperlink></w:p>`
  const names = ['The Empty Quarters', 'Alum and Salt', 'The Plague Year', 'A Ledger from Pera']
  const story = paragraph('The boat went out before it was light, and nobody waved. '.repeat(50))
  const figures = [1, 2, 3, 4].map(n => row(`Figure ${n}. The ledger of 145${n}, as the notary left it`, 9 * n))
  const index = ['alum, 14, 112–19', 'bread, 3', 'Doukas, 9, 27n', 'Galata, 31–35', 'walls, 7, 8ff.']
  const options = { marks: true, keepShort: true }
  const file = wordFile(
    ...[paragraph('For Selma'), paragraph('Contents'), ...names.map((name, n) => row(name, 7 + 40 * n))],
    ...[row('Prices', 9), paragraph('List of Figures'), ...figures],
    ...names.flatMap(name => [paragraph(name, HEADING), story]),
    ...[paragraph('Index', HEADING), ...index.map(entry => paragraph(entry))],
  )
  const { parts } = await readWord(file, options)
  expect(parts.flatMap(({ title, aside }) => (aside ? [] : title))).toEqual(names)
  expect(parts.some(({ aside, text }) => aside && text.includes('Doukas'))).toBe(true)
  const arabic = [paragraph('المحتويات'), row('المفتاح', '٥'), row('الدرج', '٤٧'), row('الميناء', '١٠٣')]
  const inArabic = ['المفتاح', 'الدرج', 'الميناء'].flatMap(name => [paragraph(name, HEADING), story])
  const book = await readWord(wordFile(paragraph('إلى أمّي'), ...arabic, ...inArabic), options)
  expect(book.parts.map(({ title, aside }) => (aside ? '' : title))).toEqual(['', '', 'المفتاح', 'الدرج', 'الميناء'])
  // A dedication is none of them.
  expect(parts[0]).toEqual({ title: 'Title page', text: 'For Selma', aside: true })
  const [told] = (await readBook(file, 'walls.docx', options)).warnings
  expect(told).toMatch(/“For Selma”, “alum, 14, [^”]*”\./)
})

describe('chapters headed by hand, in bold', () => {
  const bold = (words: string) => `<w:p><w:r><w:rPr><w:b/><w:sz w:val="28"/></w:rPr><w:t>${words}</w:t></w:r></w:p>`
  const row = (name: string, page: number) =>
    `<w:p><w:r><w:t>${name}</w:t></w:r><w:r><w:tab/><w:t>${page}</w:t></w:r></w:p>`
  const story = paragraph('The boat went out before it was light, and nobody waved. '.repeat(50))
  const chapter = (name: string) => [bold(name), BLANK, story]
  const titles = async (body: string[], options: ImportOptions) => {
    const { parts } = await readWord(wordFile(...body), options)
    return parts.flatMap(({ title, aside }) => (aside ? [] : title))
  }
  const NAMES = ['Prologue', 'Chapter 1: Mam', '1957', 'Chapter 3: The Ferry', '1974 – 1979', 'Acknowledgements']

  test.each([{}, { marks: true, keepShort: true }])('are cut where a typed list names them (%o)', async options => {
    const list = [bold('Contents'), ...NAMES.map((name, n) => row(name, 5 + 13 * n))]
    expect(
      await titles([bold('The Salt Road Home'), BLANK, ...list, BLANK, ...NAMES.flatMap(chapter)], options),
    ).toEqual(NAMES)
    // Without the list, years in bold are still chapters.
    expect(await titles(NAMES.slice(0, 5).flatMap(chapter), options)).toEqual(NAMES.slice(0, 5))
    const late = ['Chapter Fourteen', 'Chapter Fifteen', '1957', 'Chapter Seventeen', '1961', 'Chapter Twenty-One']
    expect(await titles(late.flatMap(chapter), options)).toEqual(late)
    // Where the chapters count on without them, they only part one.
    const counted = ['Chapter 1: Mam', 'Chapter 2: The War', 'Chapter 3: The Ferry']
    const diary = [
      ...counted.slice(0, 2).flatMap(chapter),
      ...chapter('1941'),
      ...chapter(counted[2]),
      ...chapter('1946'),
    ]
    expect(await titles(diary, options)).toEqual(counted)
    // Nor is one of them a chapter where the author left out a number.
    const skipping = ['Chapter 1: Mam', 'Chapter 2: The War', 'Chapter 4: The Ferry', 'Chapter 5: Home']
    const years = skipping.flatMap((name, n) => [...chapter(name), ...chapter(`${1941 + n}`)])
    expect(await titles(years, options)).toEqual(skipping)
  })

  test.each([{}, { marks: true, keepShort: true }])('or where only bold lines part a long book (%o)', async options => {
    const names = ['Mam', 'The Ferry', 'Going back']
    expect(await titles([bold('The Salt Road Home'), ...names.flatMap(chapter)], options)).toEqual(names)
    const days = ['Monday, 3 March', 'Tuesday, 4 March', 'Friday, 7 March', 'Sunday, 9 March']
    const diary = days.flatMap((day, n) => (n === 1 ? [bold(day), paragraph('Nothing.')] : chapter(day)))
    expect(await titles(diary, options)).toEqual(days)
    // Bold words close together head no chapters.
    const notes = ['Flour', 'Salt', 'Water'].flatMap(name => [bold(name), paragraph('A cup, or a little more.')])
    expect(await titles([...names.flatMap(chapter), ...notes], options)).toEqual([''])
  })

  test.each([{}, { marks: true, keepShort: true }])('or poems, each on a page of its own (%o)', async options => {
    const page = '<w:p><w:r><w:br w:type="page"/></w:r></w:p>'
    const verses = paragraph('the tide goes out</w:t><w:br/><w:t>encore').concat(BLANK, paragraph('and nobody waves'))
    const names = ['Harbour', 'Am Rhein', '1943', 'A Letter to R.', 'Am Rhein', 'Encore', 'II']
    const poems = (all: readonly string[]) => all.flatMap(name => [page, bold(name), BLANK, verses])
    const front = [bold('The Salt Road'), paragraph('Mara Ellison'), page, paragraph('For Selma')]
    expect(await titles([...front, ...poems(names)], options)).toEqual(names)
    const titled = names.flatMap(name => [page, paragraph(name, '<w:pStyle w:val="Titre"/>'), verses])
    const files = unzipSync(wordFile(...front, ...titled))
    const style = '<w:style w:type="paragraph" w:styleId="Titre"><w:name w:val="Title"/></w:style></w:styles>'
    files['word/styles.xml'] = strToU8(strFromU8(files['word/styles.xml']).replace('</w:styles>', style))
    const { parts } = await readWord(zipSync(files), options)
    expect(parts.flatMap(({ title, aside }) => (aside ? [] : title))).toEqual(names)
    // Some come to the next page by Enter alone, or by the heading's own settings.
    const others = [
      ...Array.from({ length: 12 }, () => BLANK),
      ...[bold('Salt'), verses],
      ...[bold('Tar').replace('<w:p>', '<w:p><w:pPr><w:pageBreakBefore/></w:pPr>'), verses],
    ]
    expect(await titles([...front, ...poems(names), ...others], options)).toEqual([...names, 'Salt', 'Tar'])
    // A long poem goes on over the page, under a number, and a part has a page for its name.
    const long = ['II', 'III'].flatMap(number => [page, paragraph(number), verses])
    const inParts = [
      page,
      paragraph('Part One'),
      ...poems(names),
      ...long,
      page,
      paragraph('Part Two'),
      ...poems(['Salt']),
    ]
    expect(await titles([...front, ...inParts], options)).toEqual([
      `Part One — ${names[0]}`,
      ...names.slice(1),
      'Part Two — Salt',
    ])
    // What a picture book says on its pages is its story.
    const said = [
      'Pip wakes up.',
      'Pip sees a boat.',
      'The boat is red.',
      'Pip waves.',
      'Nobody waves back.',
      'Good night!',
    ]
    expect(await titles([...front, ...poems(said)], options)).toEqual([''])
    const captions = said.flatMap(line => [page, bold(line.replace('.', ''))])
    expect(await titles([...front, ...captions], options)).toEqual([''])
  })

  test('and a short book’s chapters on pages of their own are no sections of an essay', async () => {
    const story = paragraph('The boat went out before it was light, and nobody waved. '.repeat(12))
    const names = ['1. The Harbour', '2. Salt and Tar', '3. Going Back', '4. Low Tide', '5. The Lamp', '6. Home']
    const pages = names.flatMap(name => ['<w:p><w:r><w:br w:type="page"/></w:r></w:p>', bold(name), story])
    expect(await titles(pages, {})).toEqual(names)
  })

  test.each([{}, { marks: true, keepShort: true }])(
    'but scenes on pages of their own stay in them (%o)',
    async options => {
      const page = '<w:p><w:r><w:br w:type="page"/></w:r></w:p>'
      const scene = paragraph('The boat went out before it was light, and nobody waved. '.repeat(20))
      const places = ['Hull', 'Riga', 'Turku', 'Bergen', 'Ghent', 'Cork', 'Nantes', 'Vigo', 'Porto']
      const scenes = (at: number) => places.slice(at, at + 3).flatMap(name => [page, bold(name), scene])
      const typed = [1, 2, 3].flatMap(n => [page, paragraph(`Chapter ${n}`), scene, ...scenes(3 * n - 3)])
      expect(await titles(typed, options)).toEqual(['Chapter 1', 'Chapter 2', 'Chapter 3'])
      const names = ['Mam', 'The Ferry', 'Going Back']
      const heading = (name: string) => paragraph(name, '<w:pStyle w:val="Heading1"/>')
      const styled = names.flatMap((name, n) => [heading(name), scene, scene, scene, ...scenes(3 * n)])
      expect(await titles(styled, options)).toEqual(names)
      // Nor are the speakers of a play chapters.
      const speakers = places.flatMap((_, n) => [page, bold(n % 2 ? 'Anne' : 'Tom'), paragraph('Nobody waved.')])
      expect(await titles(speakers, options)).toEqual([''])
    },
  )
})
