import { describe, expect, it } from 'vitest'
import { date, dateOrder, homeOrder, monthIn, monthInName, type Order, serialDate, span, topMonth } from './dates.ts'
import { type Cell, currency, currencyOf, european, number, round } from './numbers.ts'
import { bookId, formatOf, tidy } from './values.ts'

describe('numbers', () => {
  it.each<[Cell, number | null, number | null]>([
    ['1,234', 1234, 1.234],
    ['1.234', 1.234, 1234],
    ['12,5', 12.5, 12.5],
    ['0,500', 0.5, 0.5],
    ['1.234.567', 1_234_567, 1_234_567],
    ['1,234.56', 1234.56, 1234.56],
    ['12,34,567.50', 1_234_567.5, 1_234_567.5],
    ['1.234,56', 1234.56, 1234.56],
    ["1'234", 1234, 1234],
    ['1\u202f234,5', 1234.5, 1234.5],
    ['(12.50)', -12.5, -12.5],
    ['12.50-', -12.5, -12.5],
    ['−12.50', -12.5, -12.5],
    ['US$1,234.50', 1234.5, 1234.5],
    ['-$3.49', -3.49, -3.49],
    ['kr. 3,50', 3.5, 3.5],
    ['1.5E3', 1500, 1500],
    ['.5', 0.5, 0.5],
    ['٣٫٥٠', 3.5, 3.5],
    ['١٢٢٫٥٠ د.إ.\u200f', 122.5, 122.5],
    ['\u200f-3.50 ₪', -3.5, -3.5],
    ['-0', 0, 0],
    ['--5', null, null],
    ['(−5)', null, null],
    ['usd 5', null, null],
    ['5%', null, null],
    ['12.34,5', null, null],
    ['5.', null, null],
    ['', null, null],
  ])('reads %s as %s, and as %s where decimals have a comma', (cell, english, eu) => {
    expect([number(cell), number(cell, true)]).toEqual([english, eu])
  })

  it('judges a table’s decimals by what can be read one way only', () => {
    expect(european([['3,50', '1.234,56', '1,234']])).toBe(true)
    expect(european([['1,234', 3.5, '03.10.2026']])).toBe(false)
    expect(european([['3,50', '3.50']])).toBe(false)
    expect(european([['1250,50']])).toBe(true)
    expect([european([['3,125']]), european([['3,125']], true), european([['3.125']], true)]).toEqual([
      false,
      true,
      false,
    ])
  })

  it('rounds a half up, also one that no computer holds exactly', () => {
    expect([round(1.005, 2), round(-1.005, 2), round(2.0999999999999996, 4), round(1e-9, 3)]).toEqual([
      1.01, -1, 2.1, 0,
    ])
  })

  it('names currencies', () => {
    expect(['usd', 'US Dollar (USD)', '€', '$', 'A$', 'Canadian'].map(currency)).toEqual([
      'USD',
      'USD',
      'EUR',
      '',
      'AUD',
      '',
    ])
    expect(['د.إ.\u200f ١٢٫٥٠', '12,5 ل.ل', '\u200f3.50 ₪', 'LBP 900'].map(currencyOf)).toEqual([
      'AED',
      'LBP',
      'ILS',
      'LBP',
    ])
    expect(['€4,20', '$4.20', '3.20 GBP', '(US$3)', 'ABC 3', 4].map(currencyOf)).toEqual([
      'EUR',
      '',
      'GBP',
      'USD',
      '',
      '',
    ])
  })
})

describe('dates', () => {
  it.each<[Cell, string, Order?]>([
    ['03/04/2026', '2026-03-04', 'mdy'],
    ['03/04/2026', '2026-04-03', 'dmy'],
    ['\u200f٠٣/٠٤/٢٠٢٦', '2026-04-03', 'dmy'],
    ['03-أكتوبر-26', '2026-10-03'],
    ['אוקטובר 2026', '2026-10'],
    ['5.10.2026 г.', '2026-10-05', 'dmy'],
    ['31/12/2026', '2026-12-31', 'mdy'],
    ['2026-10-05T23:59:59Z', '2026-10-05'],
    ['10/5/26 11:05 p.m. PST', '2026-10-05'],
    ['Oct. 5th 2026', '2026-10-05'],
    ['05-Oct-26', '2026-10-05'],
    ['5 October, 2026', '2026-10-05'],
    ['October-2026', '2026-10'],
    ['Oct 26', '2026-10'],
    ['2026-Oct', '2026-10'],
    ['10/2026', '2026-10'],
    [20261005, '2026-10-05'],
    [202610, '2026-10'],
    [45000, '2023-03-15'],
    [12, ''],
    ['2026-02-30', ''],
    ['1989-12-01', ''],
    ['Smarch 2026', ''],
    ['5. 10. 2026', '2026-10-05', 'dmy'],
    ['2026. 10. 05.', '2026-10-05'],
    ['Okt 26', '2026-10'],
    ['2026. okt.', '2026-10'],
    ['2026. október 5.', '2026-10-05'],
    ['окт.26', '2026-10'],
    ['Eki.26', '2026-10'],
    ['5 октября 2026 г.', '2026-10-05'],
    ['2026年10月5日', '2026-10-05'],
    ['2026년 10월', '2026-10'],
    ['févr-26', '2026-02'],
    ['5. Oktober 2026', '2026-10-05'],
    ['5 de octubre de 2026', '2026-10-05'],
    ['٠٥/١٠/٢٠٢٦', '2026-10-05', 'dmy'],
  ])('reads %s as %s', (cell, read, order = 'mdy') => {
    expect(date(cell, order)).toBe(read)
  })

  it('lets a column’s clear dates settle its unclear ones', () => {
    expect(dateOrder(['03/04/2026', '25/04/2026'])).toBe('dmy')
    expect(dateOrder(['03/04/2026', '25/04/2026', '04/25/2026'], 'dmy')).toBe('dmy')
    expect(dateOrder(['03/04/2026', 3], 'dmy')).toBe('dmy')
    expect(dateOrder(['03.04.2026'])).toBe('dmy')
    expect(dateOrder(['٥/١٠/٢٠٢٦', '١٥/١٠/٢٠٢٦'])).toBe('dmy')
  })

  it.each([
    [{ LC_TIME: 'en_GB.UTF-8' }, 'dmy'],
    [{ LC_ALL: 'en_US.UTF-8', LC_TIME: 'en_GB.UTF-8' }, 'mdy'],
    [{ LC_TIME: 'de_AT@euro' }, 'dmy'],
    [{ LC_TIME: 'en_US:en', LC_ALL: '' }, homeOrder({})],
  ])('a computer set to %j writes %s', (set, order) => {
    expect(homeOrder(set)).toBe(order)
  })

  it('counts a workbook’s days in either system', () => {
    expect([serialDate(45000), serialDate(45000, true), serialDate(0), serialDate(2_958_466)]).toEqual([
      '2023-03-15',
      '2027-03-16',
      '',
      '',
    ])
  })

  it('calls a whole month by its name', () => {
    expect(span('2026-10-01', '2026-10-31')).toBe('2026-10')
    expect(span('2026-10-01', '2026-10-30')).toBe('2026-10-01')
    expect(span('2026-10-15', '2026-11-14')).toBe('2026-10-15')
    expect(span('2026-12-01', '2026-12-31')).toBe('2026-12')
  })

  it.each([
    ['From 10/01/2026 To 10/31/2026', '2026-10'],
    ['From 01/10/2026 To 31/10/2026', '2026-10'],
    ['From 01/10/2026', '2026-01'],
    ['Period: 2026-10', '2026-10'],
    ['Oct 1, 2026', '2026-10'],
    ['the 1st of nothing 2026', ''],
  ])('finds the month in "%s"', (words, month) => {
    expect(monthIn(words)).toBe(month)
  })

  it('takes a month from labelled lines above a table only', () => {
    expect(topMonth([['Royalties'], ['Sales Period:', 'October 2026']])).toBe('2026-10')
    expect(topMonth([['Sales report for October 2026, generated 5 November 2026']])).toBe('')
    expect(topMonth([['Period', 'October 2026', 'a', 'b', 'c']])).toBe('')
    expect(
      topMonth([
        ['From', '01/10/2026'],
        ['To', '31/10/2026'],
      ]),
    ).toBe('2026-10')
  })

  it('takes a month from a file’s name, but not from what a store made up', () => {
    const names = [
      'KDP-Royalties-2026-10.xlsx',
      'Oct2026.csv',
      'sales_20261031.csv',
      'report 10-2026.txt',
      '2026-October.csv',
    ]
    expect(names.map(monthInName)).toEqual(names.map(() => '2026-10'))
    expect(['report_3f2026ab.csv', '2026Q4.csv', 'sales.csv'].map(monthInName)).toEqual(['', '', ''])
  })
})

describe('lines', () => {
  it('takes a book’s number out of what stores wrap it in', () => {
    const written = ['="9780306406157"', "'9780306406157", 9780306406157, 1.5, 'n/a', '9.78031E+12', ' 0-306-40615-2 ']
    expect(written.map(bookId)).toEqual([
      '9780306406157',
      '9780306406157',
      '9780306406157',
      '',
      '',
      '',
      '0-306-40615-2',
    ])
  })

  it('names the form', () => {
    const words = ['Paperback', 'Kindle eBook', 'Audiobook', 'KENP', 'Box set', 'PF', 'EB1', '']
    expect(words.map(word => formatOf(word, 'other'))).toEqual([
      'print',
      'ebook',
      'audio',
      'pages',
      'other',
      'print',
      'ebook',
      'other',
    ])
  })

  it('drops a line that says nothing', () => {
    const line = { date: '2026-10', title: ' The  Lamp ', units: 0.0004 }
    expect(tidy(line)).toBeNull()
    expect(tidy({ ...line, returned: -2, currency: 'usd' })).toMatchObject({
      title: 'The Lamp',
      units: 0,
      returned: 2,
      currency: '',
    })
    expect(tidy({ date: 'soon', title: 'The Lamp', units: 1 })).toBeNull()
    expect(tidy({ date: '2026-10', units: 1 })).toBeNull()
  })
})
