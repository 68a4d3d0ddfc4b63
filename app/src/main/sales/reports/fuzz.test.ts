// Reports that were cut, sorted, mixed up or renamed. Whatever comes of them, no sum is wrong in silence: what is left out
// is said.

import { describe, expect, it } from 'vitest'
import { csvText, encode, workbook } from './files.fixture.ts'
import { csv, text as decode, parse, type Refused, type Report } from './index.ts'
import type { Cell } from './numbers.ts'
import { REPORTS } from './samples.fixture.ts'

/** The same numbers in every run. */
function chance(seed: number) {
  let state = seed
  return (below: number) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff
    return state % below
  }
}

function shuffled<T>(list: readonly T[], random: (below: number) => number) {
  const left = [...list]
  return list.map(() => left.splice(random(left.length), 1)[0]!)
}

const SAMPLES = REPORTS.map(({ store, file, sheets, text }) => {
  const rows = text.sheet ? sheets[text.sheet]! : Object.values(sheets)[0]!
  return { store, file: text.file ?? file, rows, text }
})

const asText = (rows: readonly (readonly Cell[])[], { separator, encoding }: (typeof SAMPLES)[number]['text']) =>
  encode(csvText(rows, separator), encoding)

const money = (answer: Report | Refused) =>
  answer.ok ? answer.rows.reduce((sum, { royalty }) => sum + Math.round(royalty * 10_000), 0) : 0

function expectAnswer(answer: Report | Refused) {
  if (!answer.ok) return expect(answer.error).toMatch(/^[A-Z].*\.$/s)
  for (const row of answer.rows) {
    expect(row.date).toMatch(/^\d{4}-\d\d(-\d\d)?$/)
    expect([row.units, row.returned, row.free, row.pages, row.royalty].every(Number.isFinite)).toBe(true)
  }
}

describe.each(SAMPLES)('a spoilt report of $store', ({ file, rows, text }) => {
  it('that breaks off anywhere has whole lines, or says what is missing', async () => {
    const bytes = asText(rows, text)
    const whole = await parse(file, bytes)
    const known = new Set((whole.ok ? whole.rows : []).map(row => JSON.stringify(row)))
    const width = Math.max(...rows.map(row => row.length))
    for (let length = 0; length < bytes.length; length++) {
      const cut = bytes.subarray(0, length)
      const answer = await parse(file, cut)
      expectAnswer(answer)
      if (!answer.ok || answer.warnings.length) continue
      // A line's last cell may have lost its end without a trace: a report may well end without a line end.
      const isFull = csv(decode(cut)).at(-1)?.length === width
      const told = isFull ? answer.rows.slice(0, -1) : answer.rows
      expect(told.filter(row => !known.has(JSON.stringify(row)))).toEqual([])
    }
  })

  it('with its columns in another order adds up the same', async () => {
    const random = chance(7)
    const top = rows.findIndex(row => row.length > 4)
    const names = rows[top]!
    // Of two columns with one name the first is meant, so those keep their places.
    const order = new Set(names).size === names.length ? shuffled([...names.keys()], random) : [...names.keys()]
    const mixed = rows.map((row, i) => (i < top ? row : order.map(column => row[column] ?? '')))
    expect(money(await parse(file, asText(mixed, text)))).toBe(money(await parse(file, asText(rows, text))))
  })

  it('with its lines in another order, the names among them, loses none in silence', async () => {
    const random = chance(11)
    const sum = money(await parse(file, asText(rows, text)))
    for (let round = 0; round < 20; round++) {
      const answer = await parse(file, asText(shuffled(rows, random), text))
      expectAnswer(answer)
      if (answer.ok && !answer.warnings.length) expect(money(answer)).toBe(sum)
    }
  })

  it('with bytes changed at random, or under another name, is answered', async () => {
    const random = chance(13)
    for (const source of [asText(rows, text), workbook({ Sales: rows })]) {
      expectAnswer(await parse('holiday.pdf', source))
      for (let round = 0; round < 60; round++) {
        const spoilt = Uint8Array.from(source)
        for (let change = 0; change < 4; change++) spoilt[random(spoilt.length)] = random(256)
        expectAnswer(await parse(file, spoilt))
      }
    }
  })
})

const HEAD = 'Title,Units,Royalty,Note\n'
const THANKS = '"Thank you!\nI loved it, really, so much"'

it.each([
  ['a stray quotation mark takes in lines', `${HEAD}Fox,2,4,a\n"Owl,1,2,b\nElk,5,9,c\nHen,3,6,d\n`, ['Fox'], 3],
  ['a customer’s note has several lines', `${HEAD}Fox,2,4,${THANKS}\nOwl,1,2,\n`, ['Fox', 'Owl'], 0],
  ['a download breaks off', `${HEAD}Fox,2,4,\nOwl,1,2,\nElk,5,9,\nHen,3,6`, ['Fox', 'Owl', 'Elk'], 1],
  [
    'a typed list ends its lines early',
    `${HEAD}Fox,2,4,a\nOwl,1,2\nElk,5,9,c\nHen,3,6`,
    ['Fox', 'Owl', 'Elk', 'Hen'],
    0,
  ],
])('no line is lost unsaid where %s', async (_, text, titles, lost) => {
  const answer = await parse('2026-10.csv', encode(text))
  const told =
    lost === 1 ? ['One line couldn’t be read and was left out.'] : [`${lost} lines couldn’t be read and were left out.`]
  expect(answer).toMatchObject({ rows: titles.map(title => ({ title })), warnings: lost ? told : [] })
})

it('reads a megabyte of blanks without a pause', async () => {
  const blanks = ' '.repeat(1_000_000)
  const start = performance.now()
  await parse(
    'a.csv',
    encode(`Date,Title,Units${blanks}\n${blanks}a,b${blanks}c,5${blanks}\n2026-10${blanks},t,(${blanks}1`),
  )
  expect(performance.now() - start).toBeLessThan(10_000)
})

it('is not held up by a workbook whose rows share one endless text', async () => {
  const endless = 'Ab c '.repeat(200_000)
  const rows = Array.from({ length: 2000 }, () => [endless, 1, '2026-10-05', ''])
  const start = performance.now()
  const answer = await parse('a.xlsx', workbook({ Sales: [['Title', 'Units Sold', 'Date', 'Note'], ...rows] }))
  expect(answer).toMatchObject({ ok: true, rows: { length: 2000 } })
  expect(performance.now() - start).toBeLessThan(20_000)
}, 60_000)
