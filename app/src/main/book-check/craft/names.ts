import { gather } from '../../book-rules/gather.ts'
import { WORD_END, WORD_START } from '../../book-rules/text.ts'
import { type Draft, hitsIn } from './draft.ts'
import stockNames from './stock-names.json' with { type: 'json' }

const STOCK = new Map(stockNames.map((name, rank) => [name.toLowerCase(), rank]))
const WORD = new RegExp(`${WORD_START}\\p{L}[\\p{L}'’]+${WORD_END}`, 'gu')

/** Names that writing models reach for first. Advice only: a new name changes the whole book. */
export function commonNames(draft: Draft) {
  const uses: { name: string; n: number; chapter: number; at: number }[] = []
  const smallWords = new Set<string>()
  draft.chapters.forEach(({ text }, chapter) => {
    for (const { 0: word, index: at } of text.matchAll(WORD)) {
      const rank = STOCK.get(word.toLowerCase())
      if (rank === undefined) continue
      if (!/^\p{Lu}/u.test(word)) smallWords.add(word)
      else if (uses[rank]) uses[rank].n++
      else uses[rank] = { name: word, n: 1, chapter, at }
    }
  })
  const brief = draft.options.brief ?? ''
  // Sparse: in the order of the list, the most overused name first.
  for (const { name, n, chapter, at } of uses.filter(Boolean)) {
    if (n < 3 || smallWords.has(name.toLowerCase()) || new RegExp(`\\b${name}\\b`, 'i').test(brief)) continue
    const why = `“${name}” is one of the names AI drafts reach for first (${n} times in the book). A rarer name that fits the person makes the book its own.`
    draft.add('name', chapter, at, name, why, { soft: true, ai: false })
  }
}

/** A year one off from a year the book uses often. Advice only: a story may well cover both. */
export function years(draft: Draft) {
  const places = new Map<number, { chapter: number; at: number }[]>()
  for (const { words, ...place } of hitsIn(draft, /(?<![\p{L}\p{Nd},.])(?:1[5-9]|20)\d\d(?!\p{Nd}|,\p{Nd})/gu))
    gather(places, Number(words), place)
  for (const [year, here] of places)
    for (const neighbour of [year - 1, year + 1]) {
      const often = places.get(neighbour)?.length ?? 0
      if (often < 3 || here.length > 3 || here.length > Math.floor(often / 2)) continue
      const why = `The book says ${neighbour} ${often} times and ${year} here: one of them may be a slip`
      for (const { chapter, at } of here) {
        const sentence = draft.chapters[chapter].sentenceAt(at + 1)
        if (sentence.text.trim() && sentence.text.length <= 700)
          draft.add('year', chapter, sentence.at, sentence.text, why, { soft: true, ai: false })
      }
    }
}
