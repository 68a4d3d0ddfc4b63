// Makes the files that stores give: text in their encodings, and small workbooks. For tests and benches.

import { strToU8, zipSync } from 'fflate'
import type { Cell } from './numbers.ts'

export type Encoding = 'utf-8' | 'utf-8 with mark' | 'utf-16le' | 'utf-16le with mark' | 'utf-16be' | 'windows-1252'

export function encode(text: string, encoding: Encoding = 'utf-8'): Uint8Array {
  if (encoding === 'utf-8') return Buffer.from(text)
  if (encoding === 'utf-8 with mark') return Buffer.from(`\uFEFF${text}`)
  if (encoding === 'windows-1252') return Buffer.from(text, 'latin1')
  const wide = Buffer.from(encoding.endsWith('mark') ? `\uFEFF${text}` : text, 'utf16le')
  return encoding === 'utf-16be' ? wide.swap16() : wide
}

export function csvText(rows: readonly (readonly Cell[])[], separator = ',') {
  const field = (cell: Cell) => {
    const text = String(cell)
    return text.includes(separator) || /["\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
  }
  return rows.map(row => `${row.map(field).join(separator)}\r\n`).join('')
}

const escaped = (text: string) => text.replace(/[<>&"]/g, sign => `&#${sign.charCodeAt(0)};`)

function letters(column: number): string {
  const last = String.fromCharCode(65 + (column % 26))
  return column < 26 ? last : letters(Math.floor(column / 26) - 1) + last
}

/** An archive of the given parts. */
export const zip = (parts: Record<string, string>) =>
  zipSync(Object.fromEntries(Object.entries(parts).map(([name, text]) => [name, strToU8(text)])))

/** A workbook as a spreadsheet saves it: texts shared, numbers as numbers. */
export function workbook(sheets: Record<string, readonly (readonly Cell[])[]>) {
  const words = new Map<string, number>()
  const shared = (text: string) => {
    const known = words.get(text) ?? words.size
    words.set(text, known)
    return known
  }
  const cell = (value: Cell, at: string) => {
    if (value === '') return ''
    return typeof value === 'number'
      ? `<c r="${at}"><v>${value}</v></c>`
      : `<c r="${at}" t="s"><v>${shared(value)}</v></c>`
  }
  const names = Object.keys(sheets)
  const parts: Record<string, string> = {
    'xl/workbook.xml': `<?xml version="1.0"?><workbook xmlns:r="r"><sheets>${names
      .map((name, i) => `<sheet name="${escaped(name)}" sheetId="${i + 1}" r:id="rId${i + 1}"/>`)
      .join('')}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships>${names
      .map((_, i) => `<Relationship Id="rId${i + 1}" Target="worksheets/sheet${i + 1}.xml"/>`)
      .join('')}</Relationships>`,
  }
  Object.values(sheets).forEach((rows, i) => {
    const lines = rows.map(
      (row, r) => `<row r="${r + 1}">${row.map((value, c) => cell(value, letters(c) + (r + 1))).join('')}</row>`,
    )
    parts[`xl/worksheets/sheet${i + 1}.xml`] = `<worksheet><sheetData>${lines.join('')}</sheetData></worksheet>`
  })
  parts['xl/sharedStrings.xml'] =
    `<sst>${[...words.keys()].map(text => `<si><t>${escaped(text)}</t></si>`).join('')}</sst>`
  return zip(parts)
}
