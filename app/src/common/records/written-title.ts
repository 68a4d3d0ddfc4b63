// Whether somebody has written in a title of the Publish desk. The desk begins one by itself as soon as a book is opened
// there, and goes on taking up what it can see: a cover, the author, the readers, the pages. None of that is work.

import { recordOf } from '../values.ts'
import type { BookRecord } from './book-record.ts'

/** Nobody but a person fills these in, or has them drafted. */
const WRITTEN: readonly (keyof BookRecord)[] = [
  'short',
  'blurb',
  'bio',
  'bioNotes',
  'keywords',
  'categories',
  'publisher',
  'copyrightHolder',
  'edition',
  'ids',
  'stores',
  'links',
  'launch',
  'kit',
  'manuscript',
  'art',
  'rights',
  'notes',
]

const isSaid = (value: unknown): boolean =>
  typeof value === 'object' ? Object.values(value ?? {}).some(isSaid) : !!value

/** Of what a title's check.json says, what somebody decided and what the AI has read. All else is found anew at each look. */
export function workInCheck(check: unknown) {
  const { decided, proof, facts } = recordOf(check)
  return { decided: recordOf(decided), read: [recordOf(proof), recordOf(facts)] }
}

/** `check` is what the title's check.json says. */
export function isWrittenIn(title: unknown, check?: unknown) {
  const { decided, read } = workInCheck(check)
  if ([decided, ...read].some(each => Object.keys(each).length)) return true
  const record = recordOf(title)
  const { currency, ...prices } = recordOf(record.price)
  const { recto, curly, ...front } = recordOf(record.front)
  return [...WRITTEN.map(name => record[name]), prices, front, recordOf(record.wrap).back].some(isSaid)
}
