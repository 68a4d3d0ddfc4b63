// Which chapter of a book in Write is which chapter of its audiobook. They are known by their words: a prologue, a new
// title or a moved chapter changes their numbers, not them.

import { type KnownChapter, placesNow, wordSig } from '../../../common/same-chapters.ts'
import { listOf, recordOf, stringOf } from '../../../common/values.ts'
import { sceneBreaks } from '../../book/cleanup/scenes.ts'
import { mergeParagraphs } from '../../book/project/merge-texts.ts'
import { sha } from '../../book/project/project-files.ts'
import type { Chapter } from '../../book/project/records.ts'
import { splitParagraphs } from '../../book/speech/segment.ts'

export interface ReadChapter {
  /** 0 where the library numbers none. */
  n: number
  title: string
  /** Cleaned for listening. */
  text: string
  /** As it was read. */
  written: string
  known: KnownChapter
  sketch: KnownChapter
}

/** A chapter of the audiobook. */
export interface OwnChapter {
  id: string
  known: KnownChapter
}

const SCENE = '* * *'
/** So much of a chapter's wording is kept of those that the audiobook has seen. */
const SKETCH = 24

const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{M}\p{N}]+/gu, '')

export const knownBy = (title: string, text: string) => ({ title, hash: sha(lettersOf(text)), sig: wordSig(text) })

/** What a chapter is known by that the audiobook took or left out, small enough for the book's record. */
export function sketchOf({ title, text }: { title: string; text: string }): KnownChapter {
  const { sig, ...known } = knownBy(title, text)
  return { ...known, sig: sig.sort().slice(0, SKETCH) }
}

/** The sketches in a book's record; null for an audiobook from before there were any. */
export const sketchesIn = (seen: unknown): KnownChapter[] | null =>
  Array.isArray(seen)
    ? seen.map(recordOf).map(({ title, hash, sig }) => ({
        title: stringOf(title),
        hash: stringOf(hash),
        sig: listOf(sig).map(stringOf),
      }))
    : null

/** A chapter's text as it comes from Write. */
export const takenNow = (text: string, noted = '') => ({ text, noted })

export const ownText = ({ paragraphs, scenes = [] }: Pick<Chapter, 'paragraphs' | 'scenes'>) =>
  paragraphs.flatMap((text, n) => (scenes.includes(n) ? [SCENE, text] : text)).join('\n\n')

const marked = (text: string) => splitParagraphs(ownText(sceneBreaks(splitParagraphs(text))))

/** The audiobook's text with the changes that were made in Write since `taken`. */
export const withChanges = (chapter: Chapter, taken: string, text: string) =>
  mergeParagraphs(marked(taken), marked(ownText(chapter)), marked(text)).join('\n\n')

/**
 * The audiobook's chapter for each chapter read: by its words, and a chapter that was written anew by its neighbours.
 * `isWhole`: every chapter of the book in Write was read.
 */
export function matchChapters(read: readonly ReadChapter[], own: readonly OwnChapter[], isWhole: boolean) {
  const found = placesNow(
    own.map(({ known }) => known),
    read.map(({ known }) => known),
  )
  const places = new Map(found.flatMap((place, at) => (place < 0 ? [] : [[place, at]])))
  if (isWhole) {
    const matched = own.map((_, at) => [...places.values()].includes(at))
    let [from, ownFrom] = [0, 0]
    for (const [to, ownTo] of [...[...places].sort(([a], [b]) => a - b), [read.length, own.length]]) {
      // Nothing came or went between two chapters that are known.
      const fits = to - from === ownTo - ownFrom && !matched.slice(ownFrom, ownTo).includes(true)
      for (let n = 0; fits && n < to - from; n++) places.set(from + n, ownFrom + n)
      ;[from, ownFrom] = [to + 1, ownTo + 1]
    }
  }
  return new Map(Array.from(places, ([place, at]) => [read[place], own[at].id]))
}
