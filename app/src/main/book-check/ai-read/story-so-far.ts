import type { Check } from '../types.ts'
import { clip } from './compare-words.ts'

/** How many characters of notes fit beside a chapter in one question, for an AI that reads so many tokens at once. */
export const budgetOf = (tokens: number) => Math.max(6000, Math.min(26_000, (tokens - 5200) * 3.2))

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
    left -= fact.length + 12
    if (left < 0) break
    taken.add(start)
    lines.unshift(`- ${fact} (ch ${n})`)
  }
  return lines.join('\n')
}

/** What the chapters before the one at `index` told and made true, within a budget of characters. */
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
  let story = lines.join('\n')
  while (story.length > 0.55 * budget && lines.length > 4) {
    lines.shift()
    story = ['…', ...lines].join('\n')
  }
  const facts = noted.flatMap(({ facts, n }) => facts.map(fact => ({ fact, n })))
  return { story, facts: factsIn(facts, 0.45 * budget) }
}
