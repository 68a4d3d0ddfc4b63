import { MONTHS } from '../../book/speech/numbers.ts'

const MOST = 80

const WORD = /\p{L}[\p{L}'’-]*/gu
const CAPITALISED = /^[A-Z][a-z]/
const ODD_SPELLING = /^(?=[a-z]+$).*(?:zh|xq|qx|kh|dh|yy|aa|ii|uu|ae|oe|y[b-df-hj-np-tv-xz]{2})/

const COMMON = new Set([
  ..."I I’m I'm I’ll Mr Mrs Miss Dr Sir Lady Lord God English French German London Paris America American".split(' '),
  ...'Monday Tuesday Wednesday Thursday Friday Saturday Sunday Christmas Chapter'.split(' '),
  ...MONTHS,
])

/** Where a capital means nothing, also inside an opening quotation mark. */
const opensSentence = (paragraph: string, at: number) =>
  /(?:^|[.?!]["”’]? )$|[“‘"]$/.test(at > 4 ? `_${paragraph.slice(at - 4, at)}` : paragraph.slice(0, at))

/** A book's names and made-up words that have no pronunciation yet, most frequent first. */
export function unusualWords({ paragraphs, known }: { paragraphs: readonly string[]; known: readonly string[] }) {
  const counts = new Map<string, number>()
  for (const paragraph of paragraphs)
    for (const { 0: found, index } of paragraph.matchAll(WORD)) {
      const word = found.replace(/(?<!['’-])['’-]+$/, '')
      if (CAPITALISED.test(word) ? !opensSentence(paragraph, index) : ODD_SPELLING.test(word))
        counts.set(word, (counts.get(word) ?? 0) + 1)
    }
  const listed = new Set(known.map(word => word.toLowerCase()))
  return [...counts]
    .filter(([word]) => word.length > 2 && !listed.has(word.toLowerCase()) && !COMMON.has(word))
    .sort((a, b) => b[1] - a[1])
    .slice(0, MOST)
    .map(([word]) => word)
}
