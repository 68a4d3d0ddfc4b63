// A small writer that is asked to change one thing also bends a name, drops a last letter or says a word twice. This
// puts such slips back and leaves the change it meant.

import { endsSentence as isFinished } from '../../../common/language/every-script.ts'
import { sharedAfter } from '../../../common/records/shared-words.ts'
import { clamp } from '../../../common/values.ts'
import { lev } from '../../book-rules/lev.ts'
import { flat, isUnspaced, toks, type Vocabulary } from './compare-words.ts'

const PRESENT: Record<string, string> = { was: 'is', were: 'are', had: 'has', did: 'does' }

const LONGEST_BOOK_SENTENCE = 160
const LONGEST_AI_SENTENCE = 200

const normal = (word: string) =>
  flat(word)
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{Nd}'-]/gu, '')

const endsSentence = (word?: string) => /[.!?]["”’)]*$/.test(word ?? '')
const beginsSmall = (text: string) => /^[^\p{L}\p{N}]*\p{Ll}/u.test(text)
const beginsLarge = (text: string) => /^[^\p{L}\p{N}]*\p{Lu}/u.test(text)
const withCapital = (text: string) => text.replace(/^[^\p{L}\p{N}]*\p{Ll}/u, start => start.toUpperCase())

/** A verb or noun without it is no slip: the sentence was rebuilt. */
const ENDING = /^(?:ing|ed|es|s)$/

const lettersOf = (word: string) => toks(word).join('')

/** Whether the AI's word is the book's word gone wrong, and no new one. */
function isSlip(ours: string, theirs: string, vocabulary?: Vocabulary) {
  const [x, y] = [ours, theirs].map(normal)
  if (!x || !y || x === y) return false
  if (x.replace(/^(?:was|were|had|did)(?=n't$|$)/, past => PRESENT[past]) === y) return true
  const lost = x.startsWith(y) ? x.slice(y.length) : ''
  if (/\d/.test(x + y) || (y.length > 3 && ENDING.test(lost))) return false
  if (vocabulary?.has(lettersOf(y)) && !/(?<!\p{L})(\p{L}+)-\1(?!\p{L})/u.test(y))
    return lost.length === 1 || (lost.length === 2 && y.length >= 2 && !vocabulary.has(lettersOf(x)))
  if (/^\p{Lu}/u.test(ours) && /^\p{Lu}/u.test(theirs) && x.length >= 5 && y.startsWith(x.slice(0, 5))) return true
  const limit = clamp(Math.floor(Math.max(x.length, y.length) / 3), 2, 4)
  // With another ending it is another form.
  return (lost || x.at(-1) === y.at(-1)) && x.slice(0, 2) === y.slice(0, 2) && lev(x, y, limit) <= limit
}

/** How a word that both have is written. The two `before` are what stands before it: a word, or the dash of a speech. */
function spelling(ours: string, theirs: string, oursBefore?: string, nowBefore?: string) {
  // “Where?” she asked. “Here.” She left.
  if (endsSentence(nowBefore) && !endsSentence(oursBefore))
    return /["”’)]$/.test(nowBefore ?? '') ? theirs : withCapital(theirs)
  const began = !normal(oursBefore ?? '') || endsSentence(oursBefore)
  if (began && !endsSentence(nowBefore) && beginsSmall(theirs)) return theirs
  return flat(ours).toLowerCase() === flat(theirs).toLowerCase() ? ours : theirs
}

/** A word put in beside a longer one that begins with it. */
function stutters(word: string, before = '', after = '') {
  const [it, last, next] = [word, before, after].map(normal)
  if (it.length < 3) return false
  return (next !== it && next.startsWith(it)) || (!!last && last !== it && (last.startsWith(it) || it.startsWith(last)))
}

/** The AI's words where they stand for the book's, without their slips. */
function mended(ours: string[], theirs: string[], vocabulary?: Vocabulary) {
  if (theirs.length > ours.length) return theirs
  const slips = theirs.map((word, at) => isSlip(ours[at], word, vocabulary))
  const allKnown = theirs.every((word, at) => slips[at] || normal(word) === normal(ours[at]))
  if (theirs.length < ours.length && !allKnown) return theirs
  return theirs.map((word, at) => (slips[at] ? ours[at] : word))
}

function merged(ours: string[], theirs: string[], vocabulary?: Vocabulary) {
  const a = ours.map(normal)
  const b = theirs.map(normal)
  const shared = sharedAfter(a, b)
  const same = (i: number, j: number) => i < a.length && j < b.length && a[i] === b[j]
  const result: string[] = []
  let i = 0
  let j = 0
  while (i < a.length || j < b.length) {
    if (same(i, j)) {
      result.push(spelling(ours[i], theirs[j], ours[i - 1], result.at(-1)))
      i++
      j++
      continue
    }
    const [fromOurs, fromTheirs] = [i, j]
    while ((i < a.length || j < b.length) && !(same(i, j) && shared(i, j) === shared(fromOurs, fromTheirs))) {
      if (j < b.length && (i === a.length || shared(i, j + 1) >= shared(i + 1, j))) j++
      else i++
    }
    const out = ours.slice(fromOurs, i)
    const put = theirs.slice(fromTheirs, j)
    if (!out.length && put.length === 1 && stutters(put[0], result.at(-1), theirs[j])) continue
    result.push(...mended(out, put, vocabulary))
  }
  return result.join(' ')
}

const DOUBLED = /(?<![\p{L}'’-])(\p{L}{2,}) \1(?![\p{L}-]|['’]\p{L})/giu
const SMALL_START = /(\p{L}{3,}[.!?]\s+)(\p{Ll})/gu
const LITTLE_WORD = /(?<=[,;:\p{Ll}]\s+)(?:The|An?|His|Her|Their|Its|This|That|And|But)(?!\p{L})/gu

/** Doubled words and capitals, wherever the book's sentence isn't like that itself. */
function tidied(text: string, sentence: string) {
  const lowerSentence = sentence.toLowerCase()
  const ownCapitals: string[] = sentence.match(LITTLE_WORD) ?? []
  const single = text.replace(DOUBLED, (both, word: string) =>
    lowerSentence.includes(both.toLowerCase()) ? both : word,
  )
  return (beginsLarge(sentence.trimStart()) ? withCapital(single) : single)
    .replace(SMALL_START, (all, end: string, letter: string) =>
      sentence.includes(all) ? all : end + letter.toUpperCase(),
    )
    .replace(LITTLE_WORD, word => (ownCapitals.includes(word) ? word : word.toLowerCase()))
}

/** Among the book's curly marks, the AI's straight ones would stand out, or pair with them. */
function curled(text: string, sentence: string) {
  if (!/[“”‘’]/.test(sentence) || /["']/.test(sentence)) return text
  return text
    .replace(/(?<=^|[\s(])"/g, '“')
    .replaceAll('"', '”')
    .replace(/(?<=^|[\s(“])'/g, '‘')
    .replaceAll("'", '’')
}

const lastWord = (text: string) => String(toks(text).slice(isUnspaced(text) ? -3 : -1))
const LAST_MARKS = /[^\p{L}\p{M}\p{N}]*$/u

/** With the book's end mark, where it has lost its own; '' where the AI broke off. */
function finished(sentence: string, written: string) {
  if (!isFinished(sentence) || isFinished(written)) return written
  if (lastWord(written) !== lastWord(sentence)) return ''
  return written.replace(LAST_MARKS, '') + (LAST_MARKS.exec(sentence)?.[0] ?? '')
}

export function repair(sentence: string, answered: string, vocabulary?: Vocabulary) {
  const written = finished(sentence, answered)
  if (isUnspaced(sentence)) return written
  const ours: string[] = sentence.match(/\S+/g) ?? []
  const theirs: string[] = written.match(/\S+/g) ?? []
  if (ours.length > LONGEST_BOOK_SENTENCE || theirs.length > LONGEST_AI_SENTENCE) return written
  return curled(tidied(merged(ours, theirs, vocabulary), sentence), sentence)
}
