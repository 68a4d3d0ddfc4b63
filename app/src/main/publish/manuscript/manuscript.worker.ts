// What takes too long on a whole book to be done on the main thread.

import { zipSync } from 'fflate'
import type { ChapterText } from '../../../common/records/finding.ts'
import { wordSig } from '../../../common/records/same-chapters.ts'
import { serve } from '../../../common/thread-jobs.ts'
import { curl } from '../../../shell/pub-rules/curl.ts'
import type { Change } from '../../book-rules/apply.ts'
import { apply, lengthOf, scan } from '../../book-rules/index.ts'

interface ToCorrect {
  chapters: ChapterText[]
  fixes: Change[]
  /** How many chapters are wanted. */
  first: number
  curly: boolean
}

const jobs = {
  scan: (chapters: ChapterText[]) => ({ ...scan(chapters), sigs: chapters.map(({ text }) => wordSig(text)) }),

  sigs: (chapters: ChapterText[]) => chapters.map(({ text }) => wordSig(text)),

  count: (chapters: ChapterText[]) => chapters.map(({ text }) => lengthOf(text)),

  correct({ chapters, fixes, first, curly }: ToCorrect) {
    const { chapters: corrected, done, missed } = apply(chapters, fixes)
    const kept = corrected.slice(0, first)
    const curled = () => kept.map(({ title, text }) => ({ title: curl(title), text: curl(text) }))
    return { chapters: curly ? curled() : kept, fixed: done, missed }
  },

  zip({ folder, files }: { folder: string; files: [name: string, bytes: Uint8Array][] }) {
    const inside = Object.fromEntries(files.map(([name, bytes]) => [`${folder}/${name}`, bytes]))
    return zipSync({ [`${folder}/`]: [new Uint8Array(), { level: 0 }], ...inside }, { level: 6 })
  },
}

export type Jobs = typeof jobs
serve(jobs)
