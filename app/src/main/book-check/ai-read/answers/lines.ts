// New sentences and new titles.

import { partsOfTitle } from '../../../book-rules/chapter-label.ts'
import { lengthOf } from '../../../book-rules/text.ts'
import { fitsText } from '../../craft/titles.ts'
import { isSentence, withoutLabel } from '../asides.ts'
import { plainAnswer } from '../compare-words.ts'

/** The question's note, which may have brackets of its own. */
const NOTE = /^\(note:(?:[^()]|\([^()]*\))*\)\s*/i

/** The new sentences by their finding's place in the batch. */
export function readLines(answer: string, batch: readonly { quote: string }[]) {
  const lines = new Map<number, string>()
  for (const line of plainAnswer(answer).split('\n')) {
    const [, number, rest] = /^\[?(\d{1,3})[\].):](.+)/.exec(line.trim()) ?? []
    const at = Number(number) - 1
    if (!batch[at] || lines.has(at)) continue
    const sentence = withoutLabel(batch[at].quote, rest.trim().replace(NOTE, ''))
    lines.set(at, /^\s*["“]/.test(batch[at].quote) ? sentence : sentence.replace(/^["“]([^"“”]*)["”]$/, '$1'))
  }
  return lines
}

const unwrapped = (text: string) => text.replace(/^["'“”‘’*\s]+/, '').replace(/["'“”‘’*.。\s]+$/, '')

/** The new title under the old one's label; '' when the answer is no title. `text` is the chapter's. */
export function readTitle(answer: string, old: string, text = '') {
  const first =
    plainAnswer(answer.slice(0, 400))
      .split('\n')
      .find(line => /\p{L}/u.test(line) && !/[:：][^\p{L}\p{N}]*$/u.test(line)) ?? ''
  const was = partsOfTitle(old)
  const said = unwrapped(first)
  // "A better title:", with which the question ends, in any language.
  const answered = /[:：]/.test(was.words) ? said : said.replace(/^.*[:：]\s*/, '')
  const words = unwrapped(partsOfTitle(answered).words)
  if (!words || words.length > 60 || lengthOf(words) > 7 || /^[[(（［【\p{Ll}]/u.test(words)) return ''
  // Behind a label it is a title, however it is set.
  if (words === said && isSentence(first, was.words, text)) return ''
  // The old one was found by that.
  if (text && !fitsText(words, text.toLowerCase())) return ''
  return `${was.label} ${words}`.trim()
}
