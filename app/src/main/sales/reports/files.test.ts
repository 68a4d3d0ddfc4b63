import { gzipSync } from 'node:zlib'
import { strToU8, zipSync } from 'fflate'
import { describe, expect, it } from 'vitest'
import { MAX_PART } from './archive.ts'
import { csvText, encode, workbook, zip } from './files.fixture.ts'
import { csv, parse, text } from './index.ts'
import { guessSep } from './text.ts'
import { dateFormat, sheetRows, xlsx } from './workbook.ts'

const TABLE = csvText([
  ['Date', 'Title', 'Units Sold', 'Royalty'],
  ['2026-10-05', 'Café', 3, 9.5],
  ['2026-10-06', 'Café', 1, 3.25],
])
const NOT_A_REPORT = expect.stringContaining('This file doesn’t look like a sales report.')

describe('files that are no report', () => {
  it.each([
    ['nothing', new Uint8Array(), 'This file is empty.'],
    ['a PDF', encode('%PDF-1.7\n'), expect.stringContaining('This is a PDF.')],
    ['an old workbook', Buffer.from('d0cf11e0a1b11ae1', 'hex'), expect.stringContaining('This is an older Excel file')],
    ['a web page', encode('  <!DOCTYPE html><table>'), NOT_A_REPORT],
    ['a picture', Buffer.from(Array.from({ length: 500 }, (_, i) => (i * 7) % 256)), NOT_A_REPORT],
    ['a letter', encode('Dear reader,\n\nthank you.'), NOT_A_REPORT],
    ['a broken gzip', gzipSync(TABLE).subarray(0, 40), expect.stringContaining('This file couldn’t be opened.')],
    [
      'a broken workbook',
      workbook({ A: [['Title']] }).subarray(0, 200),
      expect.stringContaining('This spreadsheet couldn’t be opened.'),
    ],
    [
      'a packed report',
      zip({ 'x/sales.csv': TABLE }),
      expect.stringContaining('This is a zip with the report inside it.'),
    ],
    [
      'an archive',
      zip({ 'notes.md': 'hi' }),
      expect.stringContaining('This file is not a spreadsheet this app can read.'),
    ],
    ['no sheets', zip({ 'xl/workbook.xml': '<workbook/>' }), 'This spreadsheet has no sheets in it.'],
  ])('answers %s with its sentence', async (_, bytes, error) => {
    expect(await parse('report.csv', bytes)).toEqual({ ok: false, error })
  })

  it('does not unpack what would fill the memory', async () => {
    // A gzip file may be several, one after the other.
    const bomb = Buffer.concat([...Array(40).fill(gzipSync(Buffer.alloc(MAX_PART / 40))), gzipSync('1')])
    expect(await parse('a.gz', bomb)).toEqual({
      ok: false,
      error: expect.stringContaining('This file couldn’t be opened.'),
    })
  })

  it('refuses an archive that lies about a part’s size, either way', async () => {
    const honest = workbook({ Sales: [['Title', 'Units Sold'], ...Array.from({ length: 500 }, () => ['Lamp', 1])] })
    const claiming = (size: number) => {
      const bytes = Buffer.from(honest)
      const entry = bytes.lastIndexOf('xl/worksheets/sheet1.xml') - 46
      bytes.writeUInt32LE(size, entry + 24)
      return bytes
    }
    const tooLarge = { ok: false, error: 'This spreadsheet is too large to read.' }
    expect(await parse('a.xlsx', claiming(3000))).toEqual(tooLarge)
    expect(await parse('a.xlsx', claiming(0))).toEqual(tooLarge)
    expect(await parse('a.xlsx', claiming(MAX_PART + 1))).toMatchObject({ ok: false })
    expect(await parse('2026-10.xlsx', honest)).toMatchObject({ ok: true })
  })
})

it('refuses a workbook in which a byte went wrong', async () => {
  const bytes = zipSync({ 'xl/workbook.xml': strToU8('<workbook><sheets><sheet/></sheets></workbook>') }, { level: 0 })
  bytes[Buffer.from(bytes).indexOf('<sheets>') + 3] = 0x41
  expect(await parse('a.xlsx', bytes)).toMatchObject({
    ok: false,
    error: expect.stringContaining('couldn’t be opened'),
  })
})

describe('text', () => {
  it.each(['utf-8', 'utf-8 with mark', 'utf-16le', 'utf-16le with mark', 'utf-16be', 'windows-1252'] as const)(
    'is read from %s',
    encoding => {
      expect(csv(text(encode(TABLE, encoding)))[1]).toEqual(['2026-10-05', 'Café', '3', '9.5'])
    },
  )

  it('stays UTF-8 when a download breaks off inside a letter', () => {
    expect(text(encode('é — é').subarray(0, -1))).toBe('é — ')
    expect(text(Buffer.from('caf\xe9', 'latin1'))).toBe('café')
    expect(text(Buffer.from('8dec95692c82a082a982e8', 'hex'))).toBe('作品,あかり')
  })

  it('is cut at the separator that it names, or the likeliest', () => {
    expect(csv('sep=;\r\na;b,c\r\n')).toEqual([['a', 'b,c']])
    expect(guessSep('a\tb;c\n')).toBe('\t')
    expect(csv('a\nb')).toEqual([['a'], ['b']])
  })

  it('keeps what stands between quotation marks', () => {
    expect(csv('"a\r\n""b""",c\r\r , \n"d"e,"f",')).toEqual([
      ['a\r\n"b"', 'c'],
      ['de', 'f', ''],
    ])
  })
})

describe('workbooks', () => {
  const sheet = (cells: string) =>
    sheetRows(`<x:sheetData><x:row>${cells}</x:row><x:row/></x:sheetData>`, ['shared'], [false, true], false)

  it('reads each kind of cell', () => {
    const cells =
      '<x:c r="A1" t="s"><x:v>0</x:v></x:c><x:c t="inlineStr"><x:is><x:r><x:t>in</x:t></x:r><x:rPh><x:t>no</x:t></x:rPh><x:r><x:t>line_x000D_</x:t></x:r></x:is></x:c>' +
      '<x:c r="E1" s="1"><x:f>A1&gt;1</x:f><x:v>45000.5</x:v></x:c><x:c s="1"><x:v>0.5</x:v></x:c><x:c t="b"><x:v>1</x:v></x:c>' +
      '<x:c t="e"><x:v>#REF!</x:v></x:c><x:c t="s"><x:v></x:v></x:c><x:c t="str"><x:v>a &amp; b</x:v></x:c><x:c r="OK1"><x:v>9</x:v></x:c>'
    expect(sheet(cells)).toEqual([['shared', 'inline', '', '', '2023-03-15', 0.5, 'TRUE', '', '', 'a & b']])
  })

  it('knows a date by its format', () => {
    expect([
      dateFormat(14),
      dateFormat(164, '[$-409]d\\-mmm'),
      dateFormat(165, '0.00" days"'),
      dateFormat(166, '[Red]0_d'),
    ]).toEqual([true, true, false, false])
  })

  it('reads a month where a cell shows no day', async () => {
    const bytes = zip({
      'xl/workbook.xml': '<workbook><sheets><sheet/></sheets></workbook>',
      'xl/styles.xml':
        '<styleSheet><numFmt numFmtId="164" formatCode="mmmm\\ yyyy"/><cellXfs><xf numFmtId="17"/><xf numFmtId="164"/><xf numFmtId="14"/></cellXfs></styleSheet>',
      'xl/worksheets/sheet1.xml':
        '<worksheet><row><c><v>46296</v></c><c s="1"><v>46296</v></c><c s="2"><v>46296</v></c><c><v>46300</v></c></row></worksheet>',
    })
    expect((await xlsx(bytes))[0]!.rows).toEqual([['2026-10', '2026-10', '2026-10-01', '2026-10-05']])
  })

  it('finds the sheets without their relationships, and a date system of 1904', async () => {
    const bytes = zip({
      'xl/workbook.xml':
        '<workbook><workbookPr date1904="1"/><sheets><sheet name="A &amp; B"/><sheet/></sheets></workbook>',
      'xl/styles.xml': '<styleSheet><cellXfs><xf numFmtId="14"/></cellXfs></styleSheet>',
      'xl/worksheets/sheet1.xml': '<worksheet><row><c><v>45000</v></c></row></worksheet>',
    })
    expect(await xlsx(bytes)).toEqual([
      { name: 'A & B', rows: [['2027-03-16']] },
      { name: 'Sheet2', rows: [] },
    ])
  })
})
