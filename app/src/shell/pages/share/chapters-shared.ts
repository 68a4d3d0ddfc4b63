// The shelf says only whether a share holds chapters; how many is kept here.

import { recordOf } from '../../../common/values.ts'
import { readStored, store } from '../../kit/stored.ts'

const AMOUNTS = 'qfShareRead'

/** By Library key; 'keep' where it isn't known, as of a book that was shared on another computer. */
export function chaptersShared(key: string) {
  const amount = recordOf(readStored(AMOUNTS))[key]
  return amount === 'first' || amount === 'all' ? amount : 'keep'
}

export const noteChaptersShared = (key: string, amount: 'none' | 'first' | 'all') =>
  store(AMOUNTS, { ...recordOf(readStored(AMOUNTS)), [key]: amount })
