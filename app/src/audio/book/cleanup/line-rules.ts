import { isHeading } from './headings.ts'
import { blocksOf } from './lines.ts'
import { SCENE_RX } from './scenes.ts'

/** What one rule made of a text. */
export interface Cleaned {
  text: string
  count: number
  samples?: readonly string[]
}

const PAGE_NUMBER = [
  /^\s*(?:[-–—]\s*)?(?:page\s+)?\d{1,4}(?:\s*[-–—])?\s*$/i,
  /^\s*(?:\[\s*)?(?:page|pg\.?|p\.)\s*\d{1,4}\s*(?:\]\s*)?$/i,
]

export function pageNumbers(text: string): Cleaned {
  const removed: string[] = []
  const kept = text.split('\n').filter(line => {
    const number = PAGE_NUMBER.some(form => form.test(line))
    if (number) removed.push(line.trim())
    return !number
  })
  return { text: kept.join('\n'), count: removed.length, samples: removed.slice(0, 5) }
}

/** Begins as speech or an aside does, in any language's marks; a head may stand between two dashes. */
const SPOKEN = /^["'“‘„‚”«»‹›「『[(（【¿¡]|^[—–―-](?!.*[—–―-]$)/
/** Ends as a sentence or a part of one does. */
const PUNCTUATED = /[.!?…,;:。！？、，؟।]\s?["'”’»«」』)]?$/

/** Short lines that come again on many pages. */
export function runningHeads(text: string): Cleaned {
  const lines = text.split('\n')
  const seen = new Map<string, number>()
  for (const written of lines) {
    const line = written.trim()
    if (line && line.length <= 60) seen.set(line, (seen.get(line) ?? 0) + 1)
  }
  const least = Math.max(4, lines.length / 400)
  const isHead = ([line, times]: [string, number]) =>
    times >= least && !SPOKEN.test(line) && !PUNCTUATED.test(line) && !SCENE_RX.test(line) && !isHeading(line)
  const heads = new Set([...seen].filter(isHead).map(([line]) => line))
  const kept = lines.filter(line => !heads.has(line.trim()))
  return { text: kept.join('\n'), count: lines.length - kept.length, samples: [...heads].slice(0, 5) }
}

/** Each two words that a text joins by a hyphen within a line, in small letters. */
const compoundsOf = (text: string) =>
  new Set(
    Array.from(text.toLowerCase().matchAll(/(?<![a-z])[a-z]+-(?=([a-z]+))/g), ([first, second]) => first + second),
  )

/** Joins the words that a hyphen parts at a line's end; it stays in those that have it elsewhere in the text. */
export function splitWords(text: string): Cleaned {
  const samples: string[] = []
  let count = 0
  let compounds: Set<string> | undefined
  // The second part is only looked at, so that a word cut twice is joined twice.
  const joined = text.replace(
    /(?<![A-Za-z])([A-Za-z]{2,})-\n\s*(?=([a-z]{2,}))/g,
    (_, first: string, second: string) => {
      compounds ??= compoundsOf(text)
      const kept = compounds.has(`${first.toLowerCase()}-${second}`) ? `${first}-` : first
      if (count++ < 5) samples.push(`${first}-${second} → ${kept}${second}`)
      return kept
    },
  )
  return { text: joined, count, samples }
}

const isWrapped = (lines: readonly string[]) =>
  lines.length >= 2 && lines.slice(0, -1).every(line => line.length >= 35 && line.length <= 90)

/** Joins lines that were broken at a fixed width; verse and lists, whose lines are short, stay. */
export function wrappedLines(text: string): Cleaned {
  let count = 0
  const blocks = blocksOf(text).map(block => {
    const lines = block.map(line => line.trim())
    const headed = lines.length >= 2 && lines[0].length < 60 && isHeading(lines[0])
    const body = headed ? lines.slice(1) : lines
    if (!isWrapped(body) || lines.some(line => SCENE_RX.test(line))) return block.join('\n')
    count += body.length - 1
    return [...(headed ? [lines[0]] : []), body.join(' ')].join('\n\n')
  })
  return { text: blocks.join('\n\n'), count }
}
