// The long half of a rule run: all that has to look at the book's text. It runs in a worker.

import { wordSig } from '../../common/records/same-chapters.ts'
import { hashText, lengthOf, scan } from '../book-rules/index.ts'
import { readGrow } from './ai-read/answers/paragraphs.ts'
import { bare, type Vocabulary, vocabOf } from './ai-read/compare-words.ts'
import { sane } from './ai-read/judge.ts'
import { repair } from './ai-read/repair.ts'
import * as craft from './craft/index.ts'
import { adds, growWhy } from './findings.ts'
import { movedFindings } from './moved-findings.ts'
import type { BookFinding, CheckedChapter, WriteChapter } from './types.ts'

export interface ScanOrder {
  chapters: Omit<WriteChapter, 'n'>[]
  goal: number
  /** The author's own, or ''. */
  brief: string
  /** The stored findings for which `isAiWording` holds, and the chapters as they were then. */
  written: BookFinding[]
  was: CheckedChapter[]
}

/** What becomes of a change that the AI wrote: `now` is null when it no longer holds. */
export interface Judged {
  was: string
  now: Partial<Pick<BookFinding, 'fix' | 'words' | 'why'>> | null
}

export interface Scanned {
  /** Each with the hash of what it was made on. */
  findings: BookFinding[]
  chapters: { hash: string; words: number; sig: string[] }[]
  vocabulary: Vocabulary
  /** By finding id. */
  judged: Map<string, Judged>
}

function judge(finding: BookFinding, text: string, vocabulary: Vocabulary): Judged['now'] {
  const { quote } = finding
  if (adds(finding)) {
    const opening = quote.trim().split(/\s+/).slice(0, 8).join(' ')
    const answer = (after: string) => `AFTER: ${after}\nNEW:\n${finding.fix.slice(quote.length)}`
    // Another paragraph may well hold the same first words.
    const grown = [opening, quote]
      .map(after => readGrow(answer(after), text, vocabulary))
      .find(result => 'fix' in result && result.quote === quote)
    if (!grown || 'failed' in grown) return null
    return { fix: grown.fix, words: grown.words, ...(finding.kind === 'grow' && { why: growWhy(grown.words) }) }
  }
  const fix = repair(quote, finding.fix, vocabulary)
  if (finding.by === 'ai' && bare(fix) === bare(quote)) return null
  return sane(quote, fix, vocabulary) ? { fix } : null
}

/** The craft rules tell of both in their own way. */
const TOLD_BY_CRAFT = ['worn', 'chapter']

export function scanBook({ chapters, goal, brief, written, was }: ScanOrder): Scanned {
  const hashes = chapters.map(({ text }) => hashText(text))
  const vocabulary = vocabOf(chapters)
  const wishes = {
    goal,
    brief,
    english: craft.englishOf(brief),
    young: craft.readersOf(brief),
    chapterWords: craft.chapterWordsOf(brief),
  }
  const findings = [
    ...scan(chapters).findings.filter(({ kind }) => !TOLD_BY_CRAFT.includes(kind)),
    ...craft.scan(chapters, wishes),
  ]
  for (const finding of findings) {
    const chapter = chapters[finding.chapter]
    if (chapter) finding.hash = finding.title ? hashText(`${chapter.title}\n${chapter.text}`) : hashes[finding.chapter]
  }

  const sigs = chapters.map(({ text }) => wordSig(text))
  const now = chapters.map((chapter, at) => ({ ...chapter, hash: hashes[at], sig: sigs[at] }))
  const judged = new Map<string, Judged>()
  for (const [n, moved] of movedFindings(written, was, now).entries())
    if (moved) judged.set(moved.id, { was: written[n].fix, now: judge(moved, now[moved.chapter].text, vocabulary) })
  return {
    findings,
    chapters: chapters.map(({ text }, at) => ({ hash: hashes[at], words: lengthOf(text), sig: sigs[at] })),
    vocabulary,
    judged,
  }
}
