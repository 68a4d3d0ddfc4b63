/*
 * Counts listed phrases chapter by chapter and keeps the first place of each, then reports those
 * that reach a limit that grows with the book. `tell` needs the same chapter order that `read` was
 * given, since it cuts the quote from that first place.
 */
import type { ChapterText } from '../../common/records/finding.ts'
import lists from './lists.json' with { type: 'json' }
import type { Report } from './report.ts'

/**
 * Swaps one character for one, so a place found in the result is also a place in the text.
 */
const straight = (text: string) => text.replaceAll('’', "'")
const PHRASES = lists.worn.map(phrase => ({ phrase, plain: straight(phrase) }))

/** Counts the stock phrases of a book, then tells of those used too often for its length. */
export function wornBook() {
  const seen = new Map<string, { n: number; chapter: number; at: number }>()
  return {
    read(lowerText: string, chapter: number) {
      const text = straight(lowerText)
      for (const { phrase, plain } of PHRASES)
        for (let at = text.indexOf(plain); at >= 0; at = text.indexOf(plain, at + plain.length)) {
          const there = seen.get(phrase)
          if (there) there.n++
          else seen.set(phrase, { n: 1, chapter, at })
        }
    },
    tell(report: Report, chapters: readonly ChapterText[], words: number) {
      for (const [phrase, { n, chapter, at }] of seen) {
        // At 120,000 words a phrase with a space is reported from 10 uses and a single word from
        // 20; short books keep the floors of 4 and 8.
        const limit = phrase.includes(' ')
          ? Math.max(4, Math.round(words / 12_000))
          : Math.max(8, Math.round(words / 6000))
        if (n < limit) continue
        const quote = chapters[chapter].text.slice(at, at + phrase.length)
        report.add('worn', chapter, at, quote, `“${phrase}” is used ${n} times in the book`, { soft: true, count: n })
      }
    },
  }
}
