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
const LATIN = 0
/** Where a foreign word has others written on to it: TV를. */
const UNSPACED = new Set(['Thai', 'Chinese or Japanese', 'Korean'])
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

/** The letters of a script that stand together: 她傳了LINE給他 has no blanks round them. */
const together = SCRIPTS.map(([, { source }]) => new RegExp(`(?:${source})+`, 'u'))

/** A word that comes back, such as what is written over a door, is the author's own. */
const MEANT = 3
/** But nobody means these alone, and a model slips into them again and again. */
const LITTLE = new Set(
  '的 了 是 在 和 也 就 都 и в на не но что как это the and of to in is was with but that'.split(' '),
)

interface Stray {
  chapter: number
  at: number
  word: string
  script: number
}

/** OK, LINE and T恤 are written so in every script, but a Latin H that begins a Russian word only looks right. */
function isMeant({ word, script }: Stray, times: number) {
  const isWhole = together[script].exec(word)![0] === word
  return isWhole && ((times >= MEANT && !LITTLE.has(word)) || (script === LATIN && /\p{Lu}/u.test(word)))
}

/** Letters of another script in the middle of the book's own. */
export function foreignLetters(draft: Draft) {
  const perChapter = draft.chapters.map(({ text }) => lettersOf(text))
  const counts = Array.from({ length: NO_LETTER }, (_, script) => perChapter.reduce((sum, n) => sum + n[script], 0))
  const all = counts.reduce((sum, n) => sum + n, 0)
  const main = mainScript(draft, counts)
  const isSlip = (n: number, script: number) => script !== main && script !== OTHER && n > 0 && n < SLIP * all
  const slips = new Set(counts.flatMap((n, script) => (isSlip(n, script) ? [script] : [])))

  const hasBlanks = !UNSPACED.has(SCRIPTS[main]?.[0])
  const strays: Stray[] = []
  draft.chapters.forEach(({ text }, chapter) => {
    if (![...slips].some(script => perChapter[chapter][script])) return
    for (const { 0: run, index } of text.matchAll(/\p{L}+/gu)) {
      const script = Array.from(run, scriptOf).find(script => script !== main && script !== OTHER)
      if (script === undefined || !slips.has(script)) continue
      strays.push({ chapter, at: index, word: hasBlanks ? run : together[script].exec(run)![0], script })
    }
  })
  const times = new Map<string, number>()
  for (const { word } of strays) times.set(word, (times.get(word) ?? 0) + 1)
  for (const stray of strays) {
    const { chapter, at, word, script } = stray
    if (isMeant(stray, times.get(word)!)) continue
    draft.onSentence(
      'script',
      chapter,
      at,
      `“${word}” has ${SCRIPTS[script][0]} letters in the middle of the book’s own`,
      { hint: `write it all in the book’s own language and letters, without “${word}”` },
    )
  }
}
