// What was typed over a line of the title, and what was hidden, belongs to the words that stood there. With another title
// on the cover it rests; when the old one comes back, so does it.

import { isRecord } from '../../../../common/values.ts'
import type { Composition, Design, Op, Part } from '../record.ts'
import { targets } from './ops.ts'

type Items = Pick<Composition, 'items'>

const saidOn = (first: Items, to: unknown) =>
  targets(first, to)
    .map(({ text }) => text)
    .join(' ')

const wordsIn = (title: unknown) =>
  new Set(
    String(title ?? '')
      .toLowerCase()
      .match(/[\p{L}\p{M}\p{N}]+/gu),
  )

/** The same title but for a correction. "The" alone stands on many books. */
function isSameTitle(one: string, other: unknown) {
  const [a, b] = [wordsIn(one), wordsIn(other)]
  return [...a].filter(word => b.has(word)).length > Math.max(a.size, b.size) / 2 || (!a.size && !b.size)
}

const isAboutWords = ({ to, set }: Op) =>
  /^(?:title|number)/.test(String(to)) && isRecord(set) && (set.text !== undefined || set.hidden !== undefined)

/** The change without what was meant for other words. `first`: the parts as the cover's fields fill them. */
export function forTheseWords(op: Op, first: Items, title: unknown): Op {
  if (op.of === undefined || !isRecord(op.set)) return op
  const [line, ofTitle] = String(op.of).split('\n')
  if (line === saidOn(first, op.to) && (ofTitle === undefined || isSameTitle(ofTitle, title))) return op
  const { text, hidden, ...set } = op.set
  return { ...op, set }
}

export const partsAsFilled = (items: Part[]): Items => ({ items: items.map(part => ({ ...part })) })

/** Writes down which words such changes were made for: to be called before the words change. */
export function boundToWords(design: Design, title: unknown, first: () => Items): Design {
  const isOpen = (op: Op) => op.of === undefined && isAboutWords(op)
  if (!Array.isArray(design.ops) || !design.ops.some(isOpen)) return design
  const parts = first()
  return {
    ...design,
    ops: design.ops.map(op => (isOpen(op) ? { ...op, of: `${saidOn(parts, op.to)}\n${title ?? ''}` } : op)),
  }
}
