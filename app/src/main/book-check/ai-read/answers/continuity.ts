// What the continuity editor found, and what the second opinion says of it.

import { escapePattern } from '../../../../common/text.ts'
import { saysNothingFound } from '../../../ai/nothing-found.ts'
import { bare, clip, flat, marksIn, plainAnswer, squash, type Vocabulary } from '../compare-words.ts'
import { opensAndCounts, sane } from '../judge.ts'
import { CORRECTED, partLike } from '../likeness.ts'
import { repair } from '../repair.ts'

/** No sentence is longer, and a pattern made of more may be refused. */
const LONGEST_QUOTE = 4000

/** Where a sentence that the AI quoted stands, whatever marks and spaces it was quoted with. */
export function locate(text: string, sentence: string) {
  const words = squash(sentence).replace(/^["']+|["']+$/g, '')
  if (words.length < 12 || words.length > LONGEST_QUOTE) return
  const chapter = flat(text)
  const exact = flat(sentence).trim()
  const at = chapter.indexOf(exact)
  if (at >= 0) return { at, len: exact.length }
  const found = new RegExp(words.trim().split(' ').map(escapePattern).join('\\s+')).exec(chapter)
  return found ? { at: found.index, len: found[0].length } : undefined
}

export interface ContinuityChange {
  at: number
  quote: string
  fix: string
  why: string
}

const LABEL = /(?:^|\W)(QUOTE|FIX|WHY) *:(.*)/i

/** The answer's triples. A label counts for the quote before it, whatever bullets or chatter stand around them. */
function mistakesIn(answer: string) {
  const mistakes: { quote: string; fix?: string; why?: string }[] = []
  for (const line of answer.split('\n')) {
    const [, label = '', rest = ''] = LABEL.exec(line) ?? []
    const last = mistakes.at(-1)
    if (/quote/i.test(label)) mistakes.push({ quote: rest.trim() })
    else if (last && /fix/i.test(label)) last.fix ??= rest.trim()
    else if (last && label) last.why ??= rest.trim()
  }
  return mistakes
}

/** Where a spoken line was found without the marks that open or close it, the fix must not bring them a second time. */
function fitted(fix: string, quote: string) {
  const words = marksIn(fix) > marksIn(quote) && !/^["“]/.test(quote) ? fix.replace(/^["“]+/, '') : fix
  return marksIn(words) > marksIn(quote) && !/["”]$/.test(quote) ? words.replace(/["”]+$/, '') : words
}

/** Whether it names mistakes or says that there are none: whoever refused has read nothing. */
export const isContinuityAnswer = (answer: string) =>
  mistakesIn(plainAnswer(answer)).length > 0 || saysNothingFound(answer)

const MOST_CHANGES = 6

export function readContinuity(answer: string, text: string, vocabulary?: Vocabulary) {
  const said = plainAnswer(answer)
  const changes: ContinuityChange[] = []
  if (/^\s*NONE\b/i.test(said)) return changes
  for (const mistake of mistakesIn(said)) {
    const place = locate(text, mistake.quote)
    if (!place || !mistake.fix || changes.some(({ at }) => at === place.at)) continue
    const quote = text.slice(place.at, place.at + place.len)
    const fix = repair(quote, fitted(partLike(quote, mistake.fix, CORRECTED), quote), vocabulary)
    // A change is one line: in place of words from two paragraphs it would join them.
    if (!fix || quote.includes('\n') || squash(fix) === squash(quote)) continue
    if (opensAndCounts(fix) !== opensAndCounts(quote) || !sane(quote, fix, vocabulary)) continue
    const why = clip(mistake.why ?? '', 200) || 'Disagrees with an earlier chapter'
    if (changes.push({ at: place.at, quote, fix, why }) === MOST_CHANGES) break
  }
  return changes
}

const wordsOfFact = (fact: string) => new Set(bare(fact.replace(/\(ch \d+\)/gi, '')).match(/\S+/g))

/** Only a YES that names one of the facts given keeps a change. `ch` is 0 when that fact names no chapter. */
export function readVerdict(answer: string, facts: string): { keep: false } | { keep: true; fact: string; ch: number } {
  const said = plainAnswer(answer)
  const verdict = /VERDICT *:\s*(YES|NO)\b/i.exec(said)?.[1] ?? ''
  const claimed = (/FACT *:(.*)/i.exec(said)?.[1] ?? '').replace(/^\s*[-•]?\s*/, '')
  const words = [...wordsOfFact(claimed)]
  if (verdict.toUpperCase() !== 'YES' || /^none/i.test(claimed) || words.length < 2) return { keep: false }

  const lines = facts.split('\n')
  const shares = lines.map(wordsOfFact).map(held => words.filter(word => held.has(word)).length / words.length)
  const best = Math.max(...shares)
  if (best < 0.6) return { keep: false }
  const line = lines[shares.indexOf(best)].replace(/^\s*-\s*/, '')
  const chapter = /\(ch (\d+)\)\s*$/.exec(line)
  return { keep: true, fact: line.slice(0, chapter?.index).trim(), ch: Number(chapter?.[1] ?? 0) }
}
