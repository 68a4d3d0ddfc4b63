import type { Draft } from './draft.ts'

/** In the order a letter is tried; any other letter is of no script known here. */
const SCRIPTS: [string, RegExp][] = [
  ['Latin', /\p{Script=Latin}/u],
  ['Cyrillic', /\p{Script=Cyrillic}/u],
  ['Greek', /\p{Script=Greek}/u],
  ['Thai', /\p{Script=Thai}/u],
  ['Chinese or Japanese', /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u],
  ['Korean', /\p{Script=Hangul}/u],
  ['Arabic', /\p{Script=Arabic}/u],
  ['Hebrew', /\p{Script=Hebrew}/u],
  ['Devanagari', /\p{Script=Devanagari}/u],
]
const OTHER = SCRIPTS.length
const NO_LETTER = OTHER + 1

/** What each code unit was found to be, plus one: patterns are too slow for every letter of a book. */
const known = new Uint8Array(0x10000)

function scriptOf(letter: string) {
  // Half a pair says nothing about the letter.
  const code = letter.length === 1 && !/[\ud800-\udfff]/.test(letter) ? letter.charCodeAt(0) : -1
  if (code >= 0 && known[code]) return known[code] - 1
  const found = SCRIPTS.findIndex(([, pattern]) => pattern.test(letter))
  const script = !/\p{L}/u.test(letter) ? NO_LETTER : found < 0 ? OTHER : found
  if (code >= 0) known[code] = script + 1
  return script
}

function lettersOf(text: string) {
  const counts: number[] = new Array(NO_LETTER + 1).fill(0)
  for (let at = 0; at < text.length; at++) {
    const unit = known[text.charCodeAt(at)]
    if (unit) {
      counts[unit - 1]++
      continue
    }
    const letter = String.fromCodePoint(text.codePointAt(at) ?? 0)
    counts[scriptOf(letter)]++
    at += letter.length - 1
  }
  return counts.slice(0, NO_LETTER)
}

/** The script with the most letters, of several the one met first. */
function mainScript(draft: Draft, counts: number[]) {
  const most = Math.max(...counts)
  const leading = counts.flatMap((n, script) => (n === most ? [script] : []))
  if (leading.length === 1) return leading[0]
  for (const { text } of draft.chapters)
    for (const letter of text) if (leading.includes(scriptOf(letter))) return scriptOf(letter)
  return leading[0]
}

/** Fewer than this share of a book's letters is a model's slip, more is meant. */
const SLIP = 0.002

/** Letters of another script in the middle of the book's own. */
export function foreignLetters(draft: Draft) {
  const perChapter = draft.chapters.map(({ text }) => lettersOf(text))
  const counts = Array.from({ length: NO_LETTER }, (_, script) => perChapter.reduce((sum, n) => sum + n[script], 0))
  const all = counts.reduce((sum, n) => sum + n, 0)
  const main = mainScript(draft, counts)
  const isSlip = (n: number, script: number) => script !== main && script !== OTHER && n > 0 && n < SLIP * all
  const slips = new Set(counts.flatMap((n, script) => (isSlip(n, script) ? [script] : [])))

  draft.chapters.forEach(({ text }, chapter) => {
    if (![...slips].some(script => perChapter[chapter][script])) return
    for (const { 0: run, index } of text.matchAll(/\p{L}+/gu)) {
      const script = Array.from(run, scriptOf).find(script => script !== main && script !== OTHER)
      if (script === undefined || !slips.has(script)) continue
      draft.onSentence(
        'script',
        chapter,
        index,
        `“${run}” has ${SCRIPTS[script][0]} letters in the middle of the book’s own`,
        { hint: `write it all in the book’s own language and letters, without “${run}”` },
      )
    }
  })
}
