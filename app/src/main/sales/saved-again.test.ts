// Reports that a spreadsheet opened and saved again, as it does in the person's country.

import { describe, expect, it } from 'vitest'
import { KOBO, sales, sold } from './bring-in.fixture.ts'
import { addByHand } from './by-hand.ts'
import type { Order } from './reports/dates.ts'
import { csvText, encode, workbook } from './reports/files.fixture.ts'
import type { Cell } from './reports/numbers.ts'
import { REPORTS } from './reports/samples.fixture.ts'
import { savedList } from './saved-list.ts'

type Rows = readonly (readonly Cell[])[]

interface Country {
  name: string
  /**
   * Has to agree with what date writes, since savedAgain reads short dates by this order and the
   * test tells bring the same one.
   */
  order: Order
  /**
   * Takes day and month as two-digit text; a country that writes no leading zeros drops them with
   * a unary plus, so 05 and 10 give 5. 10. 2026 in Czechia.
   */
  date: (day: string, month: string, year: string) => string
  decimals: string
  separator: string
}

const COUNTRIES: Country[] = [
  { name: 'the United States', order: 'mdy', date: (d, m, y) => `${+m}/${+d}/${y}`, decimals: '.', separator: ',' },
  { name: 'Britain', order: 'dmy', date: (d, m, y) => `${d}/${m}/${y}`, decimals: '.', separator: ',' },
  { name: 'France', order: 'dmy', date: (d, m, y) => `${d}/${m}/${y}`, decimals: ',', separator: ';' },
  { name: 'Germany', order: 'dmy', date: (d, m, y) => `${d}.${m}.${y}`, decimals: ',', separator: ';' },
  { name: 'the Netherlands', order: 'dmy', date: (d, m, y) => `${+d}-${+m}-${y}`, decimals: ',', separator: ';' },
  { name: 'Czechia', order: 'dmy', date: (d, m, y) => `${+d}. ${+m}. ${y}`, decimals: ',', separator: ';' },
]

/** 9780306406157 as 9.78031E+12, and 0140447938 without its zero. */
const spoilt = (isbn: string, decimals: string) =>
  isbn.length > 10 ? Number(isbn).toExponential(5).replace('e+', 'E+').replace('.', decimals) : String(Number(isbn))

/** Numbers and dates in the country's form; what its spreadsheet takes for neither stays as it is. */
function savedAgain(rows: Rows, { order, date, decimals, separator }: Country) {
  // The checks run from the surest form to the least sure, and a cell that fits none of them comes
  // back unchanged.
  const cell = (value: Cell): Cell => {
    if (typeof value === 'number') return String(value).replace('.', decimals)
    // Ten digits count only with a leading zero, because a number without one loses nothing when
    // it is read as a number.
    if (/^(?:97[89]\d{10}|0\d{9})$/.test(value)) return spoilt(value, decimals)
    const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(value) ?? []
    if (year) return date(day!, month!, year)
    // The year may have two or four digits but must be of this century, as the last line puts 20
    // before it.
    const [, a, b, y] = /^(\d\d)\/(\d\d)\/(?:20)?(\d\d)$/.exec(value) ?? []
    const [d, m] = order === 'dmy' ? [a, b] : [b, a]
    // Only the month is checked. Where the day comes first, 10/05/2026 is written as the tenth of
    // May, while 10/25/2026 would need a month 25 and stays as text. One column can thus hold both
    // misread dates and untouched ones.
    return y && +m! <= 12 ? date(d!, m!, `20${y}`) : value
  }
  // Wherever decimals take a comma, the separator is a semicolon, so 3,49 stays one cell.
  return encode(
    csvText(
      rows.map(row => row.map(cell)),
      separator,
    ),
  )
}

describe.each(COUNTRIES)('saved again in $name', country => {
  it.each(REPORTS)('a report of $store adds nothing', async ({ file, sheets }) => {
    // A CSV file holds one sheet, so each sheet is tried alone, against a new ledger.
    for (const [name, rows] of Object.entries(sheets)) {
      const { bring } = sales()
      const first = await bring(file, workbook({ [name]: rows })).catch(() => null)
      // A sheet that can't be read alone, or that adds nothing the first time, would pass without
      // proving anything.
      if (!first?.added) continue
      // The sheet's name stands on both sides so that a failure shows which sheet it was.
      expect([name, await bring(file, savedAgain(rows, country), country.order)]).toMatchObject([name, { added: 0 }])
    }
  })

  it.each(['mdy', 'dmy'] as const)('a few days’ sales add nothing, on a computer that writes %s', async home => {
    // Both days can be read either way: 10/05 is also the tenth of May, and 10/07 the tenth of
    // July.
    const rows = [KOBO, sold('2026-10-05'), sold('2026-10-07')]
    const { bring, ledger } = sales()
    await bring('kobo.csv', encode(csvText(rows)))
    // The computer's order may contradict the country that wrote the file, and both lines must
    // still be found again.
    expect(await bring('again.csv', savedAgain(rows, country), home)).toMatchObject({ added: 0, skipped: 2 })

    // Lines by hand join the two from the report, which makes the four that the saved list must
    // skip below.
    for (const date of ['2025-10-05', '2025-11-07']) addByHand(ledger, { title: 'The Fox', date, units: 2 }, [])
    const list = savedList(ledger, []).slice(1).trim().split('\r\n')
    // Splitting at commas works only while no cell of this list is quoted. Plain numbers become
    // numbers again, so that savedAgain gives them the country's decimals.
    const cells = list.map(line => line.split(',').map((text): Cell => (/^\d+(\.\d+)?$/.test(text) ? +text : text)))
    expect(await bring('Sales.csv', savedAgain(cells, country), home)).toMatchObject({ added: 0, skipped: 4 })
  })
})

it('a book that sells a copy a day keeps its new sales, though other months have held them on those numbers', async () => {
  const { bring } = sales()
  // Day numbers past the end of January roll on into later months, so 300 days reach from 1
  // January to 27 October.
  const days = Array.from({ length: 300 }, (_, i) => new Date(Date.UTC(2026, 0, 1 + i)).toISOString().slice(0, 10))
  // Compared as text, 2026-09-30 comes before 2026-10 and 2026-10-01 after it, so this report ends
  // with September.
  await bring('kobo.csv', encode(csvText([KOBO, ...days.filter(day => day < '2026-10').map(day => sold(day))])))
  const october = days.filter(day => /^2026-10-0/.test(day)).map(day => sold(day))
  // Read the other way, 10/1 to 10/9 are the tenth of January to the tenth of September, days on
  // which the ledger already holds a sale. All nine must count as new nonetheless.
  expect(await bring('october.csv', savedAgain([KOBO, ...october], COUNTRIES[0]!))).toMatchObject({ added: 9 })
})

it('reports of any days, from the store or saved again, add up to the cent', async () => {
  // A fixed seed makes every run of the test draw the same sales. One more or one less call of
  // random changes everything drawn after it.
  let seed = 7
  const random = (below: number) => {
    // Math.imul keeps the low 32 bits and the shift makes them unsigned, so the division below
    // gives 0 up to, but not including, 1.
    seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) >>> 0
    return Math.floor((seed / 2 ** 32) * below)
  }
  const pick = <Item>(items: readonly Item[]) => items[random(items.length)]!
  const books = [
    { title: 'The Lamp', isbn: '9780306406157' },
    { title: 'The Fox: A Novel', isbn: '0140447938' },
    { title: 'Müller’s Küche' },
  ]
  const days = Array.from({ length: 60 }, (_, i) => new Date(Date.UTC(2026, 8, 1 + i)).toISOString().slice(0, 10))
  for (let run = 0; run < 60; run++) {
    const all = days.flatMap(day =>
      Array.from({ length: random(4) }, () => {
        // One sale in eight is a return, with copies and money both negative.
        const copies = random(8) ? 1 : -1
        const paid = copies * pick([3.49, 2.0951, 12.5])
        return sold(day, { ...pick(books), copies, paid, currency: pick(['USD', 'EUR']) })
      }),
    )
    const order = pick(['mdy', 'dmy'] as const)
    // Files are saved only in countries whose order the computer shares; for mdy that leaves the
    // United States alone.
    const countries = COUNTRIES.filter(country => country.order === order)
    const { bring, ledger } = sales()
    const covered = new Set<string>()
    for (let report = 0; report < 4; report++) {
      const from = random(55)
      // The length runs from 1 to 60 - from, so a part is never empty and never passes the last
      // day. Parts may overlap, and a sale found in several reports must count once.
      const part = days.slice(from, from + 1 + random(60 - from))
      const rows = [KOBO, ...all.filter(([day]) => part.includes(String(day)))]
      // With the heading alone there is nothing to bring in. Its days had no sales, so leaving
      // them out of covered changes nothing.
      if (rows.length === 1) continue
      for (const day of part) covered.add(day)
      await bring(`${report}.csv`, random(2) ? workbook({ Sales: rows }) : savedAgain(rows, pick(countries)), order)
    }
    // Sorted lines compare without regard to the order in which reports came, yet two equal sales
    // must still be there twice.
    const listed = (lines: readonly (readonly unknown[])[]) => lines.map(line => line.join(' ')).sort()
    expect(listed(ledger.rows.map(({ date, title, royalty, currency }) => [date, title, royalty, currency]))).toEqual(
      listed(all.filter(([day]) => covered.has(String(day))).map(row => [row[0], row[2], row[6], row[7]])),
    )
  }
})

it('a workbook made of a store’s text has the days that its spreadsheet misread put right', async () => {
  const head = ['Transaction Date', 'Title', 'Primary ISBN', 'Qty', 'Earnings Amount', 'Earnings Currency']
  const line = (date: Cell) => [date, 'The Lamp', '', 1, 3.5, 'EUR']
  const { bring, ledger } = sales()
  await bring('earnings.csv', encode(csvText([head, line('10/05/2026'), line('10/25/2026')])))
  // Where the day comes first, 10/05 is the tenth of May, and 10/25 no date.
  await bring('earnings.xlsx', workbook({ Sheet1: [head, line('2026-05-10'), line('10/25/2026')] }), 'dmy')
  // Exactly two lines remain, so the workbook's tenth of May was matched to 5 October and not
  // added beside it.
  expect(ledger.rows.map(({ date }) => date)).toEqual(['2026-10-05', '2026-10-25'])
})

describe('a store’s days that a spreadsheet took for others, where their own column holds no text', () => {
  const head = ['Start Date', 'End Date', 'Title', 'ISBN', 'Sales Channel', 'Nation', 'Net Unit Sales']
  const paid = [...head, 'Publisher Share USD (estimated)', 'Final']
  // The number of copies also sets the money, so callers that count upwards get lines that differ
  // in more than their dates.
  const line = (from: Cell, to: Cell, copies: number) => [
    from,
    to,
    'The Lamp',
    '',
    'Tolino',
    'DE',
    copies,
    2 * copies,
    'Yes',
  ]
  const days = [5, 6, 7, 8]
  // Each case gives the store's own dates, what a day-first spreadsheet made of them, and the
  // dates expected. In the first, 10/01/2026 became 10 January while 10/31/2026 stayed text, and
  // the two together mean all of October. In the last, both columns were misread, and only the
  // tenth of four months in a row is left to go by.
  it.each([
    ['the next column tells', [['10/01/2026', '10/31/2026']], [['2026-01-10', '10/31/2026']], ['2026-10']],
    [
      'the next column tells of some months',
      ['01/31', '02/28', '03/31'].map(end => [`${end.slice(0, 3)}01/2026`, `${end}/2026`]),
      ['01/31', '02/28', '03/31'].map(end => [`2026-01-${end.slice(0, 2)}`, `${end}/2026`]),
      ['2026-01', '2026-02', '2026-03'],
    ],
    [
      'their months tell',
      days.map(day => [`10/0${day}/2026`, `10/0${day}/2026`]),
      days.map(day => [`2026-0${day}-10`, `2026-0${day}-10`]),
      days.map(day => `2026-10-0${day}`),
    ],
  ])('%s', async (_, own, saved, dates) => {
    const linesOf = (all: string[][]) => all.map(([from, to], n) => line(from!, to!, n + 1))
    const { bring, ledger } = sales()
    // The misread workbook comes first, into an empty ledger, so it has to be put right from its
    // own cells.
    await bring('saved.xlsx', workbook({ 'Raw Data': [paid, ...linesOf(saved)] }), 'dmy')
    expect(ledger.rows.map(({ date }) => date)).toEqual(dates)
    expect(await bring('own.csv', encode(csvText([paid, ...linesOf(own)])))).toMatchObject({ added: 0 })
  })

  const months = [
    ['2026-10-01', '2026-10-31'],
    ['2026-11-01', '2026-11-30'],
  ]
  const fifths = ['2026-10-05', '2026-11-05']
  // The counterpart to the cases above: these dates are right already. Swapped, the two fifths
  // would be 10 May and 11 May.
  it.each<[string, Order, string[][], string[]]>([
    ['whole months are', 'mdy', months, ['2026-10', '2026-11']],
    ['whole months are', 'dmy', months, ['2026-10', '2026-11']],
    ['one day of two months is', 'mdy', fifths.map(day => [day, day]), fifths],
  ])('but %s as they stand where spreadsheets write %s', async (_, home, days, dates) => {
    const { bring, ledger } = sales()
    await bring('own.xlsx', workbook({ Sheet1: [paid, ...days.map(([from, to], n) => line(from!, to!, n + 1))] }), home)
    expect(ledger.rows.map(({ date }) => date)).toEqual(dates)
  })
})

const OCTOBER = ['2026-10-05', '2026-10-06', '2026-10-07']

// Each of these days would also be a valid date if swapped. In the third case 2026-10-11 would
// become 10 November, which is after the download on 2 November.
it.each([
  ['the day it was made', 'report.xlsx', ['Made on', '10/31/2026'], OCTOBER],
  ['the month of its sales', 'report.xlsx', ['Sales period: October 2026', '06/15/2026'], OCTOBER],
  ['when it was downloaded', 'report 2026-11-02.xlsx', [], ['2026-10-11']],
  ['the year of its sales', 'report.xlsx', ['From 01/01/2026 To 12/31/2026'], ['2026-03-01', '2026-05-01']],
])('a store’s own workbook that says %s keeps its days where spreadsheets put the day first', async (...given) => {
  const [, file, top, days] = given
  const head = ['Transaction Date', 'Title', 'Primary ISBN', 'Qty', 'Earnings Amount', 'Earnings Currency']
  const { bring, ledger } = sales()
  const rows = days.map((day, n) => [day, 'The Lamp', '', n + 1, 3.5, 'EUR'])
  await bring(file, workbook({ Report: [top, [], head, ...rows] }), 'dmy')
  expect(ledger.rows.map(({ date }) => date)).toEqual(days)
})

it('a month that a spreadsheet misread above a table doesn’t vouch for the days that it misread there', async () => {
  const head = ['Transaction Date', 'Title', 'Primary ISBN', 'Qty', 'Earnings Amount', 'Earnings Currency']
  const { bring, ledger } = sales()
  // This is October misread: 10/01/2026 turned into 10 January, and 10/31/2026 stayed text for
  // want of a month 31.
  const top = ['Period from', '2026-01-10', 'to', '10/31/2026']
  await bring('saved.xlsx', workbook({ Report: [top, head, ['2026-01-10', 'The Lamp', '', 1, 3.5, 'EUR']] }), 'dmy')
  expect(ledger.rows.map(({ date }) => date)).toEqual(['2026-10-01'])
})

it('the months of a first quarter that a spreadsheet took for days of January are put right', async () => {
  const head = 'Start Date,End Date,Title,Primary Author,ISBN,Sales Channel,Nation,Net Unit Sales,Publisher Share USD'
  const line = (start: string, end: string) => [start, end, 'Fox', 'Ida Kern', '', 'Tolino', 'DE', 1, 2.99]
  const bringIn = async (...rows: Cell[][]) => {
    const { bring, ledger } = sales()
    await bring('saved.xlsx', workbook({ Report: rows }), 'dmy')
    return ledger.rows.map(({ date }) => date)
  }
  const ends = ['01/31/2026', '02/28/2026', '03/31/2026']
  // The starts were 01/01, 02/01 and 03/01, read as the first three days of January; the ends
  // could not be misread.
  const months = ends.map((end, n) => line(`2026-01-0${n + 1}`, end))
  const quarter = ['From 01/01/2026 To 03/31/2026']
  expect(await bringIn(quarter, head.split(','), ...months)).toEqual(['2026-01', '2026-02', '2026-03'])
  // A store's own days of January stay, whenever the report was made.
  const days = ['2026-01-02', '2026-01-03'].map(day => line(day, day))
  // Swapped, these would be 1 February and 1 March, both before the later date of 15 March, so
  // that date must not tip the choice.
  expect(await bringIn(['Sales period: January 2026', '03/15/2026'], head.split(','), ...days)).toEqual([
    '2026-01-02',
    '2026-01-03',
  ])
})

it('of a report whose end column kept its dates, also the few days that lie as near the other way are put right', async () => {
  const { bring, ledger } = sales()
  const head = 'Start Date,End Date,Title,Primary Author,ISBN,Sales Channel,Nation,Net Unit Sales,Publisher Share USD'
  const line = (start: string, end: string, store: string) => [start, end, 'Fox', 'Ida Kern', '', store, 'DE', 1, 2.99]
  const few = ['Apple Books', 'Smashwords', 'Kobo'].map(store => line('2025-04-03', '2025-04-03', store))
  // The first line shows the swap: 2025-01-03 beside 03/31/25 can only be the first of March. The
  // others hold the same date in both columns and follow it.
  const rows = [line('2025-01-03', '03/31/25', 'Tolino'), ...few]
  await bring('D2D.xlsx', workbook({ 'Raw Data': [head.split(','), ...rows] }), 'dmy')
  expect(ledger.rows.map(({ date }) => date)).toEqual(['2025-03', ...few.map(() => '2025-03-04')])
})

it('two books of a series that sold on one day are two sales, also where a spreadsheet rounded their numbers', async () => {
  const { bring } = sales()
  const book = (title: string, isbn: string) => sold('2026-10-05', { title: `The Salt Road: ${title}`, isbn })
  await bring('one.csv', encode(csvText([KOBO, book('Book One', '9780306406157')])))
  // The rounded number fits both books, so the title has to tell them apart.
  expect(await bring('two.csv', encode(csvText([KOBO, book('Book Two', '9.78031E+12')])))).toMatchObject({ added: 1 })
  expect(await bring('again.csv', encode(csvText([KOBO, book('Book One', '9.78031E+12')])))).toMatchObject({ added: 0 })
})

it('a spreadsheet that puts the year first made days of 2010 of a store’s October', async () => {
  const head = ['Transaction Date', 'Title', 'Primary ISBN', 'Qty', 'Earnings Amount', 'Earnings Currency']
  const line = (date: Cell) => [date, 'The Lamp', '', 1, 3.5, 'EUR']
  const { bring, ledger } = sales()
  // With the year first, 10/05/26 reads as 26 May 2010, while 10/14/26 has no month 14 and stays
  // text.
  await bring('earnings.csv', encode(csvText([head, line('10/05/26'), line('10/14/26')])))
  expect(await bring('sv.csv', encode(csvText([head, line('2010-05-26'), line('10/14/26')], ';')))).toMatchObject({
    added: 0,
  })
  expect(await bring('ja.csv', encode(csvText([head, line('2010/5/26'), line('10/14/26')])))).toMatchObject({
    added: 0,
  })
  expect(ledger.rows.map(({ date }) => date)).toEqual(['2026-10-05', '2026-10-14'])
  const old = sales()
  // The day is this year's last two digits, so a swap would give a believable 5 October of this
  // year. With no text date beside it, 2010 must stand.
  await old.bring('2010.xlsx', workbook({ Report: [head, line(`2010-05-${new Date().getFullYear() % 100}`)] }))
  expect(old.ledger.rows[0]!.date).toMatch(/^2010-05/)
})

it.each(['2026/10/5', '2026. 10. 05.', '2026-10-05'])('a store’s 10/05/2026 that came back as %s', async saved => {
  // The cells of line have to follow this borrowed heading: two dates, then the values of the
  // local sold, which hides the imported one.
  const head = REPORTS.find(({ store }) => store === 'streetlib')!.sheets.Billing![0]!
  const sold = ['IBS', 'IT', '9780306406157', 'Il Faro', 'Pia Neri', 'ebook', 1, 3.5, 3.5, 'EUR', 3.5]
  const line = (date: Cell) => ['31/12/2026', date, ...sold]
  const { bring, ledger } = sales()
  // This store writes the day first, as 23/05/2026 shows, so here 10/05/2026 is the tenth of May
  // and the saved forms are the misread ones.
  await bring('billing.csv', encode(csvText([head, line('10/05/2026'), line('23/05/2026')], ';')))
  expect(await bring('again.csv', encode(csvText([head, line(saved), line('23/05/2026')], ';')))).toMatchObject({
    added: 0,
  })
  expect(ledger.rows.map(({ date }) => date)).toEqual(['2026-05-10', '2026-05-23'])
})

it('a report that an older version read with day and month swapped is not counted again', async () => {
  const rows = [KOBO, sold('2026-10-05'), sold('2026-10-07')]
  const { bring, ledger } = sales()
  // As it was read then.
  await bring('kobo.csv', encode(csvText([KOBO, sold('2026-05-10'), sold('2026-07-10')])))
  const { added, warnings } = await bring('kobo.csv', savedAgain(rows, COUNTRIES[2]!))
  // The old lines are recognised although their dates are swapped, and a warning says so.
  expect([added, ledger.rows.length, warnings.join()]).toEqual([0, 2, expect.stringContaining('other way round')])
})
