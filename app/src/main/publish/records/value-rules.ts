// The forms that a record's values are kept in. Each rule takes anything and gives something fit to store.

import { asNumber, asText, cutText } from '../../../common/given.ts'
import type { Flags } from '../../../common/records/book-record.ts'
import { KEPT } from '../../../common/records/record-lengths.ts'
import { clamp, listOf, recordOf, stringOf } from '../../../common/values.ts'
import { roundTo } from '../../../shell/pub-rules/sums.ts'

export const str = (value: unknown, length: number) => cutText(asText(value).replaceAll('\0', ''), length)

export function line(value: unknown, length: number) {
  const folded = str(value, 2 * length).replace(/\s{2,}|[\r\n\t]/g, ' ')
  return cutText(folded.trim(), length)
}

export const num = (value: unknown, high: number, otherwise = 0) => clamp(asNumber(value, otherwise), 0, high)

/** The first of the list is the default. */
export const one = <const T extends string>(value: unknown, among: readonly T[]) =>
  among.find(known => known === value) ?? among[0]

export const matching = (value: unknown, pattern: RegExp, otherwise = '') =>
  typeof value === 'string' && pattern.test(value) ? value : otherwise

/** The first `most` entries that the rule makes something of. */
export function list<T>(value: unknown, most: number, rule: (entry: unknown) => T | null) {
  const kept: T[] = []
  for (const entry of listOf(value)) {
    const made = rule(entry)
    if (made && kept.push(made) === most) break
  }
  return kept
}

export const day = (value: unknown) => matching(value, /^\d{4}-\d\d-\d\d$/)

export const trimSize = (value: unknown, otherwise = '6x9') =>
  matching(value, /^\d{1,2}(\.\d{1,3})?x\d{1,2}(\.\d{1,3})?$/, otherwise)

export const hexColour = (value: unknown) => matching(value, /^#[0-9a-f]{6}$/i)

export const isbn = (value: unknown) =>
  str(value, 24)
    .replace(/[^\dXx-]/g, '')
    .slice(0, 17)

/** Also out of the address of the book's page, and as a Japanese keyboard types it. */
export function asin(value: unknown) {
  const text = str(value, KEPT.address).normalize('NFKC')
  const whole = /(?<![a-z\d])(?:B0[a-z\d]{8}|\d{9}[\dX])(?![a-z\d])/i.exec(text)
  return whole?.[0] ?? line(text, 14).replace(/[^A-Za-z0-9]/g, '')
}

export function httpsUrl(value: unknown) {
  const address = stringOf(value).replaceAll('\0', '').trim()
  if (!address || address.length > KEPT.address) return ''
  try {
    const { protocol, username, password, href } = new URL(address)
    const isKept = protocol === 'https:' && !username && !password && href.length <= KEPT.address
    return isKept ? href : ''
  } catch {
    return ''
  }
}

export function money(value: unknown) {
  const amount = roundTo(asNumber(value), 2)
  return amount > 0 && amount < 100_000 ? amount : 0
}

const FLAG = /^[a-z0-9][a-z0-9._-]{0,47}$/i

export function flags(value: unknown, most: number) {
  const given = recordOf(value)
  const ticked: Flags = {}
  const names = Object.keys(given).filter(name => given[name] && FLAG.test(name))
  for (const name of names.slice(0, most)) ticked[name] = true
  return ticked
}
