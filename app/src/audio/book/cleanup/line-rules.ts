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
    times >= least && !/^["'“‘[(]|[.!?…]$/.test(line) && !SCENE_RX.test(line) && !isHeading(line)
  const heads = new Set([...seen].filter(isHead).map(([line]) => line))
  const kept = lines.filter(line => !heads.has(line.trim()))
  return { text: kept.join('\n'), count: lines.length - kept.length, samples: [...heads].slice(0, 5) }
}

/** Joins the words that a hyphen parts at a line's end. */
export function splitWords(text: string): Cleaned {
  const samples: string[] = []
  let count = 0
  // The second part is only looked at, so that a word cut twice is joined twice.
  const joined = text.replace(
    /(?<![A-Za-z])([A-Za-z]{2,})-\n\s*(?=([a-z]{2,}))/g,
    (_, first: string, second: string) => {
      if (count++ < 5) samples.push(`${first}-${second} → ${first}${second}`)
      return first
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
