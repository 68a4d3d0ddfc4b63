// New sentences and new titles.

import { partsOfTitle } from '../../../book-rules/chapter-label.ts'
import { isAside, textIn } from '../asides.ts'

/** The question's note, which may have brackets of its own, or "Rewritten:". */
const NOTE = /^(?:\(note:(?:[^()]|\([^()]*\))*\)|(?:rewritten|revised)(?: \w+)?:)\s*/i

/** The new sentences by their finding's place in the batch. */
export function readLines(answer: string, batch: readonly { quote: string }[]) {
  const lines = new Map<number, string>()
  for (const line of textIn(answer).split('\n')) {
    const [, number, rest] = /^\[?(\d{1,3})[\].):](.+)/.exec(line.trim()) ?? []
    const at = Number(number) - 1
    if (!batch[at] || lines.has(at)) continue
    const sentence = rest.trim().replace(NOTE, '')
    lines.set(at, /^\s*["“]/.test(batch[at].quote) ? sentence : sentence.replace(/^["“]([^"“”]*)["”]$/, '$1'))
  }
  return lines
}

const unwrapped = (text: string) => text.replace(/^["'“”‘’*\s]+/, '').replace(/["'“”‘’*.\s]+$/, '')

/** "Title:" and "A better title:", with which the question ends; a title is answered in the book's language. */
const LABEL = /^.{0,40}?\bt[iíy]t(?:le|el|re|[uo]lo|uł)\s*[:–—-]/iu

/** A title is hardly ever about titles; what the AI says about its task is. */
const ABOUT_TASK =
  /^(?:(?:sure|certainly|of course)[,!]|how about\b)|\b(?:titles?|chapters?|context|information|provide|suggest)\b/i

/** The new title under the old one's label; '' when the answer is no title. */
export function readTitle(answer: string, old: string) {
  const first = textIn(answer.slice(0, 400))
    .split('\n')
    .find(line => /\p{L}/u.test(line) && !/:\W*$/.test(line))
  const answered = unwrapped(unwrapped(first ?? '').replace(LABEL, ''))
  const words = unwrapped(partsOfTitle(answered).words.replace(LABEL, ''))
  if (isAside(words) || ABOUT_TASK.test(words)) return ''
  if (!words || words.length > 60 || words.split(/\s+/).length > 7) return ''
  return `${partsOfTitle(old).label} ${words}`.trim()
}
