// The shelf says only whether a share holds chapters and a picture; how many, and which one, is kept here.

import { recordOf, stringOf } from '../../../common/values.ts'
import { readStored, store } from '../../kit/stored.ts'

const AMOUNTS = 'qfShareRead'
const PICTURES = 'qfSharePicture'

/** By Library key; 'keep' where it isn't known, as of a book that was shared on another computer. */
export function chaptersShared(key: string) {
  const amount = recordOf(readStored(AMOUNTS))[key]
  return amount === 'first' || amount === 'all' ? amount : 'keep'
}

export const noteChaptersShared = (key: string, amount: 'none' | 'first' | 'all') =>
  store(AMOUNTS, { ...recordOf(readStored(AMOUNTS)), [key]: amount })

/** Its mark, by the share's own id; '' where another computer sent it. */
export const pictureSent = (id: number) => stringOf(recordOf(readStored(PICTURES))[id])

export const notePictureSent = (id: number, mark: string) =>
  store(PICTURES, { ...recordOf(readStored(PICTURES)), [id]: mark })
