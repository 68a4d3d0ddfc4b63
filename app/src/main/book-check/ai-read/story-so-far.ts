import { asInEnglish, tokensIn } from '../../../common/language/token-count.ts'
import type { Check } from '../types.ts'
import { clip } from './compare-words.ts'

/** How many characters of English notes fit beside a chapter in one question, for an AI that reads so many tokens at once. */
export const budgetOf = (tokens: number) => Math.max(6000, Math.min(26_000, (tokens - 5200) * 3.2))

/** Texts that make up most of one question, all cut alike where they are too long for an AI that reads so many tokens. */
export function fitting(texts: readonly string[], tokens: number) {
  const share = (0.6 * tokens) / tokensIn(texts.join('\n'))
  return share < 1 ? texts.map(text => clip(text, Math.floor(share * text.length))) : [...texts]
}

export interface StorySoFar {
  story: string
  facts: string
}

/** As many of the newest as fit, in book order. */
function factsIn(facts: { fact: string; n: number }[], room: number) {
  const taken = new Set<string>()
  const lines: string[] = []
  let left = room
  for (const { fact, n } of facts.toReversed()) {
    const start = fact.replace(/\s+/g, ' ').toLowerCase().slice(0, 80)
    if (taken.has(start)) continue
    left -= asInEnglish(fact) + 12
    if (left < 0) break
    taken.add(start)
    lines.unshift(`- ${fact} (ch ${n})`)
  }
  return lines.join('\n')
}

/** The newest that fit, and four at least. */
function storyIn(lines: string[], room: number) {
  const sizes = lines.map(line => asInEnglish(line) + 1)
  let size = sizes.reduce((sum, each) => sum + each, 0)
  let from = 0
  while (size > room && lines.length - from > 4) size -= sizes[from++]
  return [...(from ? ['…'] : []), ...lines.slice(from)].join('\n')
}

/** What the chapters before the one at `index` told and made true, within a budget as `budgetOf` gives it. */
export function before(
  { chapters, notes }: { chapters: readonly { id: string | number }[]; notes: Check['notes'] },
  index: number,
  budget: number,
): StorySoFar {
  const noted = chapters.slice(0, index).flatMap(({ id }, at) => {
    const note = notes[id]
    return note ? [{ ...note, n: at + 1 }] : []
  })
  const lines = noted.map(({ summary, n }) => `Chapter ${n}: ${clip(summary, n > index - 3 ? 600 : 260)}`)
  const facts = noted.flatMap(({ facts, n }) => facts.map(fact => ({ fact, n })))
  return { story: storyIn(lines, 0.55 * budget), facts: factsIn(facts, 0.45 * budget) }
}
