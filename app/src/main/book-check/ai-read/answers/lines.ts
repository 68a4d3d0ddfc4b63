// New sentences and new titles.

import { partsOfTitle } from '../../../book-rules/chapter-label.ts'
import { lengthOf } from '../../../book-rules/text.ts'
import { fitsText } from '../../craft/titles.ts'
import { plainAnswer } from '../compare-words.ts'
import { partLike, RETOLD } from '../likeness.ts'

/** The new sentences by their finding's place in the batch. */
export function readLines(answer: string, batch: readonly { quote: string }[]) {
  const lines = new Map<number, string>()
  for (const line of plainAnswer(answer).split('\n')) {
    const [, number, rest] = /^\[?(\d{1,3})[\].):](.+)/.exec(line.trim()) ?? []
    const at = Number(number) - 1
    if (!batch[at] || lines.has(at)) continue
    lines.set(at, partLike(batch[at].quote, rest, RETOLD))
  }
  return lines
}

const trimmed = (text: string) => text.replace(/^(?:[*_`\s]|[#>-]+\s)+/, '').replace(/[*_`.。\s]+$/, '')
/** Quotation marks around all of it, or without a partner. The “Mary Rose” keeps its own. */
const AROUND = [
  /^["“”„«»「」『』]*([^"“”„«»「」『』]*)["“”„«»「」『』]*$/,
  /^['‘’]*((?:[^'‘’]|(?<=\p{L})['’](?=\p{L}))*)['‘’]*$/u,
]
const unwrapped = (text: string) =>
  AROUND.reduce((words, marks) => trimmed(marks.exec(words)?.[1] ?? words), trimmed(text))

/** "Keep the original title" has many small words, or some that the chapter hasn't. */
const isSentence = (line: string, text: string) =>
  /[.。।۔][^\p{L}\p{N}]*$/u.test(line) ||
  /(?:\s\p{Ll}.*){4}/u.test(line) ||
  line.match(/(?<=\s)\p{Ll}{4,}/gu)?.every(word => text.includes(word)) === false

function titleIn(line: string, old: string, text: string) {
  const was = partsOfTitle(old)
  const said = unwrapped(line)
  // "A better title:", with which the question ends, in any language.
  const answered = /[:：]/.test(was.words) ? said : said.replace(/^.*[:：]\s*/, '')
  const offered = unwrapped(partsOfTitle(answered).words)
  // The Long Night / The Last Ferry
  const words = unwrapped(offered.split(/\s[/|]\s/)[0])
  if (!words || words === was.words || lengthOf(words) > 7 || /^.{61}|^[[(（［【\p{Ll}]/u.test(words)) return ''
  // Behind a label it is a title, however it is set.
  if (offered === said && isSentence(line, text)) return ''
  // The old one was found by that.
  if (text && !fitsText(words, text.toLowerCase())) return ''
  return `${was.label} ${words}`.trim()
}

/** The new title under the old one's label; '' when the answer is no title. `text` is the chapter's. */
export function readTitle(answer: string, old: string, text = '') {
  const first =
    plainAnswer(answer.slice(0, 400))
      .split('\n')
      .map(line => line.replace(/\s*[(（][^()（）]*[)）][.\s]*$/, ''))
      .find(line => /\p{L}/u.test(line) && !/[:：][^\p{L}\p{N}]*$/u.test(line)) ?? ''
  const [quoted, second] = first.matchAll(/["“„«「]([^"“”„«»「」]+)["”“»」]/gu)
  const inMarks = (marked: RegExpMatchArray) => titleIn(`Title: ${marked[1]}`, old, text)
  // How about “The Long Night”? “Dusk” or “Dawn”
  if (second || (quoted && /["”“»」][^"“”„«»「」]*[?!？！]$/u.test(first))) return inMarks(quoted)
  const isNamed = quoted && /\p{L}/u.test(first.slice(0, quoted.index))
  // I suggest “The Long Night”.
  return titleIn(first, old, text) || (isNamed ? inMarks(quoted) : '')
}
