import type { ChapterText, Finding } from '../../../common/records/finding.ts'
import { dialogue } from './dialogue.ts'
import { type CraftOptions, type Draft, readDraft } from './draft.ts'
import { codas, purple } from './drama.ts'
import { echoes } from './echoes.ts'
import { oneEnglish } from './english.ts'
import { lengths } from './length.ts'
import { commonNames, years } from './names.ts'
import { openings } from './openings.ts'
import { markupAndEchoedLines, saidTwice } from './repeats.ts'
import { longLines, rhythm } from './rhythm.ts'
import { foreignLetters } from './scripts.ts'
import { semicolons } from './semicolons.ts'
import { machineWords } from './tells.ts'
import { titles } from './titles.ts'
import { tone } from './tone.ts'
import { youngReaders } from './young.ts'

/** A sentence belongs to the first pass that finds it: the order decides what a finding is called. */
const PASSES: ((draft: Draft) => void)[] = [
  foreignLetters,
  markupAndEchoedLines,
  saidTwice,
  machineWords,
  openings,
  echoes,
  rhythm,
  titles,
  purple,
  codas,
  commonNames,
  years,
  oneEnglish,
  tone,
  dialogue,
  semicolons,
  longLines,
  youngReaders,
  lengths,
]

/** They go by English words and habits, and would harm a book in any other language. */
const ENGLISH_ONLY = new Set([
  machineWords,
  echoes,
  titles,
  purple,
  codas,
  commonNames,
  oneEnglish,
  tone,
  dialogue,
  semicolons,
])

/** Looks through a whole book for the habits of text drafted chapter by chapter by a writing model. */
export function scan(chapters?: readonly Partial<ChapterText>[] | null, options?: CraftOptions | null): Finding[] {
  const draft = readDraft(chapters, options ?? {})
  for (const pass of PASSES) if (draft.english || !ENGLISH_ONLY.has(pass)) pass(draft)
  return draft.findings
}
