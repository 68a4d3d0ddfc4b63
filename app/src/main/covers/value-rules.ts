// The bounds that every value of a cover project is held to, wherever it came from.

import { asNumber, asText, cutText } from '../../common/given.ts'
import { clamp, isRecord } from '../../common/values.ts'

export const text = (value: unknown, most: number) => cutText(asText(value).replaceAll('\0', ''), most)

export function number(value: unknown, low: number, high: number, otherwise: number) {
  const n = asNumber(value, Number.NaN)
  return Number.isNaN(n) ? otherwise : clamp(n, low, high)
}

export const share = (value: unknown, otherwise = 0) => number(value, 0, 1, otherwise)

/** In ms; now when it is none. */
export const time = (value: unknown) => number(value, 0, 9e15, Date.now())

export const matching = (value: unknown, pattern: RegExp, otherwise = '') =>
  typeof value === 'string' && pattern.test(value) ? value : otherwise

export const colour = (value: unknown, otherwise = '') => matching(value, /^#[0-9a-f]{6}$/i, otherwise)

export const oneOf = <const Choice, const Other>(value: unknown, choices: readonly Choice[], otherwise: Other) =>
  choices.find(choice => choice === value) ?? otherwise

/** Base-36 characters, for ids. */
export const randomTail = (length: number) =>
  Math.random()
    .toString(36)
    .slice(2, 2 + length)
    .padEnd(length, '0')

const DEEPEST = 6
const KEY = /^[A-Za-z0-9_:-]{1,40}$/
/** With one of the last two, an object can't even be turned into text. */
const NEVER_KEYS = ['__proto__', 'constructor', 'prototype', 'toString', 'valueOf']

/** Small, inert data. What its values mean is checked by the lettering each time it is drawn. */
export function plain(value: unknown, depth = 1): unknown {
  if (typeof value === 'boolean') return value
  if (typeof value === 'number') return Number.isFinite(value) ? value : 0
  if (typeof value === 'string') return text(value, 800)
  if (depth > DEEPEST) return null
  if (Array.isArray(value)) return value.slice(0, 400).map(each => plain(each, depth + 1))
  if (!isRecord(value)) return null
  const keys = Object.keys(value)
    .slice(0, 60)
    .filter(key => KEY.test(key) && !NEVER_KEYS.includes(key))
  return Object.fromEntries(keys.map(key => [key, plain(value[key], depth + 1)]))
}
