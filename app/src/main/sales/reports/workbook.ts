// Workbooks (.xlsx): the sheets' cells as the spreadsheet last saved them. Formulas are never worked out.

import { PersonError } from '../../../common/errors.ts'
import { archive } from './archive.ts'
import { serialDate } from './dates.ts'
import type { Cell } from './numbers.ts'
import type { Sheet } from './table.ts'
import { attribute, elements, nextTag, stringOf, xmlText } from './xml.ts'

const MAX_SHEETS = 60
const MAX_SHEET_ROWS = 1_000_000
const MAX_COLS = 400
/** More than any reader looks at. One shared text of a megabyte could otherwise stand in every row. */
const MAX_CELL = 1200

/** The column's number from 0, of a cell reference or its letters. */
export function colIndex(letters: string) {
  let column = 0
  for (let i = 0; i < letters.length; i++) {
    const letter = letters.charCodeAt(i) - 64
    if (letter < 1 || letter > 26) break
    column = column * 26 + letter
  }
  return column - 1
}

const DATES = [
  [14, 22],
  [27, 36],
  [45, 47],
  [50, 58],
] as const

const MONTH_AND_YEAR = 17
const signsOf = (code: string) => code.replace(/"[^"]*"|\[[^\]]*\]|\\.|[_*]./gs, '')

/** Whether a number format shows a date. */
export function dateFormat(id: number, code = '') {
  if (DATES.some(([first, last]) => id >= first && id <= last)) return true
  return /[dmyhs]/i.test(signsOf(code))
}

/** Whether it shows a month without a day, as a spreadsheet does with the "2026-10" of a saved list. */
const monthFormat = (id: number, code = '') =>
  id === MONTH_AND_YEAR || (/y/i.test(signsOf(code)) && !/[dhs]/i.test(signsOf(code)))

const isNumber = (text: string) => text.trim() !== '' && Number.isFinite(Number(text))

/** A sheet's rows. Their own numbers are not used: a row's place is its order among the rows kept. */
export function sheetRows(
  xml: string,
  shared: readonly string[],
  dated: readonly (boolean | 'month')[],
  from1904: boolean,
) {
  const rows: Cell[][] = []
  let row: Cell[] = []
  let column = -1
  let cell: { type: string; style: number; value: string | null } | null = null

  const shown = ({ type, style, value }: NonNullable<typeof cell>): Cell => {
    const text = value ?? ''
    if (type === 'inlineStr' || type === 'str') return text
    if (type === 's') return (text && shared[Number(text)]) || ''
    if (type === 'e') return ''
    if (type === 'b') return text === '1' ? 'TRUE' : 'FALSE'
    if (type === 'd') return text.slice(0, 10)
    if (!isNumber(text)) return text
    const number = Number(text)
    const day = dated[style] && number >= 1 ? serialDate(number, from1904) : ''
    return (dated[style] === 'month' && day.endsWith('-01') ? day.slice(0, 7) : day) || number
  }
  const endCell = () => {
    const whole = cell && column < MAX_COLS ? shown(cell) : ''
    const value = typeof whole === 'string' && whole.length > MAX_CELL ? whole.slice(0, MAX_CELL) : whole
    cell = null
    if (value === '') return
    while (row.length < column) row.push('')
    row[column] = value
  }

  for (let tag = nextTag(xml, 0); tag && rows.length < MAX_SHEET_ROWS; tag = nextTag(xml, tag.end)) {
    if (tag.name === 'c') {
      if (tag.closes) endCell()
      else {
        const place = attribute(tag.rest, 'r')
        column = place ? colIndex(place) : column + 1
        const type = attribute(tag.rest, 't') ?? 'n'
        cell = tag.empty || column < 0 ? null : { type, style: Number(attribute(tag.rest, 's') ?? 0), value: null }
      }
    } else if (tag.name === 'v') {
      if (!cell || tag.closes || tag.empty || cell.value !== null || cell.type === 'inlineStr') continue
      const end = xml.indexOf('<', tag.end)
      cell.value = xmlText(xml.slice(tag.end, end === -1 ? xml.length : end))
    } else if (tag.name === 'is' && cell?.type === 'inlineStr' && !tag.closes && !tag.empty) {
      const end = closing(xml, 'is', tag.end)
      cell.value = stringOf(xml.slice(tag.end, end))
      tag.end = end
    } else if (tag.name === 'row') {
      if (row.length) rows.push(row)
      row = []
      column = -1
    }
  }
  if (row.length && rows.length < MAX_SHEET_ROWS) rows.push(row)
  return rows
}

function closing(xml: string, name: string, from: number) {
  let tag = nextTag(xml, from)
  while (tag && !(tag.closes && tag.name === name)) tag = nextTag(xml, tag.end)
  return tag?.start ?? xml.length
}

/** The sheets of a workbook, in its own order. Fails with a sentence for the person. */
export async function xlsx(bytes: Uint8Array): Promise<Sheet[]> {
  const { names, part } = archive(bytes)
  const workbook = part('xl/workbook.xml')
  if (!workbook) {
    throw new PersonError(
      names.some(name => /\.(?:xlsx|csv|txt|tsv)$/i.test(name))
        ? 'This is a zip with the report inside it. Open the zip and bring in the report itself.'
        : 'This file is not a spreadsheet this app can read. Download the report as .xlsx or .csv.',
    )
  }

  const targets = new Map<string, string>()
  for (const { rest } of elements(part('xl/_rels/workbook.xml.rels'), 'Relationship')) {
    const target = xmlText(attribute(rest, 'Target') ?? '')
    const path = target.startsWith('/') ? target.slice(1) : `xl/${target.replace(/^\.\//, '')}`
    if (target) targets.set(attribute(rest, 'Id') ?? '', path)
  }

  const shared = Array.from(elements(part('xl/sharedStrings.xml'), 'si'), ({ inside }) => stringOf(inside))
  const dated = dateStyles(part('xl/styles.xml'))
  const [properties] = elements(workbook, 'workbookPr')
  const from1904 = /^(?:1|true)$/.test(attribute(properties?.rest ?? '', 'date1904') ?? '')

  const sheets: Sheet[] = []
  for (const { rest } of elements(workbook, 'sheet')) {
    if (sheets.length === MAX_SHEETS) break
    const number = sheets.length + 1
    const path = targets.get(attribute(rest, ':id') ?? '') ?? `xl/worksheets/sheet${number}.xml`
    const name = attribute(rest, 'name')
    sheets.push({
      name: name === undefined ? `Sheet${number}` : xmlText(name),
      rows: sheetRows(part(path), shared, dated, from1904),
    })
  }
  if (!sheets.length) throw new PersonError('This spreadsheet has no sheets in it.')
  return sheets
}

/** For each cell style, whether it shows a date, or only its month. */
function dateStyles(styles: string) {
  const codes = new Map<string, string>()
  for (const { rest } of elements(styles, 'numFmt')) {
    codes.set(attribute(rest, 'numFmtId') ?? '', xmlText(attribute(rest, 'formatCode') ?? ''))
  }
  const [formats] = elements(styles, 'cellXfs')
  return Array.from(elements(formats?.inside ?? '', 'xf'), ({ rest }) => {
    const id = attribute(rest, 'numFmtId') ?? '0'
    const code = codes.get(id)
    return dateFormat(Number(id), code) && (monthFormat(Number(id), code) ? 'month' : true)
  })
}
