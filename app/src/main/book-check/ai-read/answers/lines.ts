// New sentences and new titles.

import { plainAnswer } from '../compare-words.ts'

/** A note may have brackets of its own. */
const NOTE = /^\(note:(?:[^()]|\([^()]*\))*\)\s*/i

/** The new sentences by their finding's place in the batch. */
export function readLines(answer: string, batch: readonly { quote: string }[]) {
  const lines = new Map<number, string>()
  for (const line of plainAnswer(answer).split('\n')) {
    const [, number, rest] = /^\[?(\d{1,3})[\].):](.+)/.exec(line.trim()) ?? []
    const at = Number(number) - 1
    if (!batch[at] || lines.has(at)) continue
    const sentence = rest.trim().replace(NOTE, '')
    lines.set(at, /^\s*["“]/.test(batch[at].quote) ? sentence : sentence.replace(/^["“]([^"“”]*)["”]$/, '$1'))
  }
  return lines
}

/** A title's "Chapter 3:", and its words. */
export function partsOfTitle(title: string) {
  const label = /^\s*(?:chapter|ch\.?)\s*\d+\s*[:.–—-]?/i.exec(title)?.[0] ?? ''
  return { label: label.trim(), words: title.slice(label.length).trim() }
}

const unwrapped = (text: string) => text.replace(/^["'“”‘’*\s]+/, '').replace(/["'“”‘’*.\s]+$/, '')

/** The new title under the old one's label; '' when the answer is no title. */
export function readTitle(answer: string, old: string) {
  const [first] = plainAnswer(answer).trim().slice(0, 400).split('\n')
  const words = unwrapped(unwrapped(first).replace(/^(?:title|chapter\s*\d+)\s*[:.–—-]/i, ''))
  if (!words || words.length > 60 || words.split(/\s+/).length > 7) return ''
  return `${partsOfTitle(old).label} ${words}`.trim()
}
