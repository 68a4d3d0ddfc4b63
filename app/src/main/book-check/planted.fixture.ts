// Faults put into a sound book, to see whether the rules find and mend them.

import type { ChapterText, Finding } from '../../common/records/finding.ts'
import { paragraphsOf } from '../book-rules/text.ts'

export interface Planted {
  chapter: number
  /** Where the paragraph with the fault stands, and its end. */
  at: number
  end: number
  /** The paragraph as it was, and as it is now. */
  was: string
  now: string
}

/** Each takes a paragraph and a number that picks a place in it; undefined where the paragraph has no room for it. */
export const FAULTS: Record<string, (paragraph: string, pick: number) => string | undefined> = {
  'any word typed twice': (text, pick) => {
    const words = [...text.matchAll(/(?<=\s)\p{L}{2,}(?= \p{Ll})/gu)]
    const word = words[pick % words.length]
    return word && `${text.slice(0, word.index)}${word[0]} ${text.slice(word.index)}`
  },
  'a sentence typed twice in a row': (text, pick) => {
    const sentences = [...text.matchAll(/(?<=[.!?] )\p{Lu}[\p{L}, ;’-]{60,300}\.(?= |$)/gu)]
    const sentence = sentences[pick % sentences.length]
    return sentence && `${text.slice(0, sentence.index)}${sentence[0]} ${text.slice(sentence.index)}`
  },
  'a paragraph typed twice in a row': text => (text.length > 150 ? `${text}\n\n${text}` : undefined),
  'a space before a comma': text => (/\p{L},/u.test(text) ? text.replace(/(?<=\p{L}),/u, ' ,') : undefined),
  'no space after a full stop': text =>
    /\p{Ll}{2}\. \p{Lu}\p{Ll}/u.test(text) ? text.replace(/(?<=\p{Ll}{2}\.) (?=\p{Lu}\p{Ll})/u, '') : undefined,
  'a comma typed twice': text => (text.includes(', ') ? text.replace(', ', ',, ') : undefined),
}

export const SCENE = 'a scene typed twice'
const SCENE_LENGTH = 10

/** Ten paragraphs of each longer chapter once more, a little further on; what was there before is nothing. */
export function plantScenes(chapters: readonly ChapterText[]) {
  const planted: Planted[] = []
  const damaged = chapters.map(({ title, text }, chapter) => {
    const lines = text.split(/\n+/)
    if (lines.length < 4 * SCENE_LENGTH) return { title, text }
    const from = lines.length >> 1
    const scene = lines.slice(from, from + SCENE_LENGTH)
    const before = `${lines.slice(0, from + SCENE_LENGTH + 5).join('\n\n')}\n\n`
    const now = scene.join('\n\n')
    planted.push({ chapter, at: before.length, end: before.length + now.length, was: '', now })
    return { title, text: `${before}${now}\n\n${lines.slice(from + SCENE_LENGTH + 5).join('\n\n')}` }
  })
  return { chapters: damaged, planted }
}

/** The book with the fault in every 40th paragraph that has room for it. */
export function plant(chapters: readonly ChapterText[], fault: keyof typeof FAULTS) {
  const planted: Planted[] = []
  let n = 0
  const damaged = chapters.map(({ title, text }, chapter) => {
    let at = 0
    const parts = paragraphsOf(text).map(({ text: was }) => {
      const now = was.length > 60 && ++n % 40 === 0 ? (FAULTS[fault](was, n / 40) ?? was) : was
      if (now !== was) planted.push({ chapter, at, end: at + now.length, was, now })
      at += now.length + 1
      return now
    })
    return { title, text: parts.join('\n') }
  })
  return { chapters: damaged, planted }
}

const flat = (text: string) => text.replace(/ {2,}/g, ' ').trim()

/** Whether all that is offered to be cut from the copy of a scene leaves nothing of it. */
export function takesOut({ chapter, at, end }: Planted, findings: readonly Finding[], whole: string) {
  const cuts = findings.filter(
    one => one.chapter === chapter && one.cut && one.at >= at && one.at + one.quote.length <= end,
  )
  const rest = cuts.reduceRight(
    (text, cut) =>
      text.slice(0, cut.at - at) + ' '.repeat(cut.quote.length) + text.slice(cut.at - at + cut.quote.length),
    whole.slice(at, end),
  )
  return !rest.trim()
}

/** Whether accepting what is offered inside the damaged paragraph brings the sound one back. */
export function mends({ chapter, at, end, was, now }: Planted, findings: readonly Finding[], whole: string) {
  return findings.some(({ chapter: place, at: from, quote, fix, cut }) => {
    if (place !== chapter || from < at || from + quote.length > end || !(fix || cut)) return false
    const mended = whole.slice(at, from) + fix + whole.slice(from + quote.length, end)
    return flat(mended) === flat(was) && now !== was
  })
}
