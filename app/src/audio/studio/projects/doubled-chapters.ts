// A chapter that was doubled in Write by mistake and put right there is gone from the book, but not its words: left in the
// audiobook, it would be heard twice.

import { recordOf } from '../../../common/values.ts'
import { sentencesOf } from '../../book/project/merge-texts.ts'
import { bringRecorded, isHadElsewhere } from '../../book/project/recorded-elsewhere.ts'
import type { StudioCore } from '../core.ts'
import type { Book } from './book.ts'
import { takeOutChapter } from './edits.ts'
import { sourceOf } from './source.ts'

/**
 * Of the chapters that are gone from Write, those of which every sentence is said in others. The other may change at
 * the same time, so `look` is called before its changes are taken and after.
 */
export function doubledAmong(book: Book, gone: readonly string[]) {
  const doubted = gone.flatMap(cid => {
    const { taken, paragraphs } = book.chapter(cid)
    // One that was added by hand stays.
    const isFromWrite = typeof taken === 'string' || (taken === undefined && cid in recordOf(sourceOf(book).texts))
    if (!isFromWrite || !paragraphs.length) return []
    const sentences = paragraphs.flatMap(text => sentencesOf(text).map(sentence => sentence.text))
    const [first] = sentences
    return { cid, first, paragraphs: new Set(paragraphs), left: new Set(sentences), others: new Set<string>() }
  })
  return {
    async look() {
      if (!doubted.length) return
      for await (const { id, paragraphs } of book.eachChapter())
        for (const each of gone.includes(id) ? [] : doubted) {
          const text = paragraphs.join('\n')
          // Most chapters have nothing of it, and to look for every sentence takes long.
          if (!text.includes(each.first) && !paragraphs.some(paragraph => each.paragraphs.has(paragraph))) continue
          for (const sentence of each.left) if (text.includes(sentence)) each.left.delete(sentence)
          each.others.add(id)
        }
    },
    /** What was recorded of them stays with the others. Answers those that have more, and stay. */
    remove(studio: StudioCore) {
      const stayed: string[] = []
      for (const { cid, left, others } of doubted) {
        if (left.size || !book.has(cid)) continue
        for (const other of others) if (book.has(other)) bringRecorded(book, book.chapter(other))
        if (isHadElsewhere(book, book.chapter(cid))) takeOutChapter(studio, book, cid)
        else stayed.push(cid)
      }
      return stayed
    },
  }
}
