import { serve } from '../../common/thread-jobs.ts'
import { scanCast } from '../book/cast/cast.ts'
import { cleanText, wordsOf } from '../book/cleanup/index.ts'
import { fromPaste } from '../book/import/plain/paste.ts'
import { layOutSnapshot } from '../book/project/restoring.ts'
import { words } from '../book/speech/segment.ts'
import { misreads, type TakeHeard } from '../render/qa/index.ts'
import { sense } from '../voice/delivery.ts'
import { unusualWords } from './cast/unusual-words.ts'
import { cutOut, voiceClip } from './voices/clips.ts'

interface Cleaning {
  chapters: { title: string; text: string }[]
  rules: string[] | null
  hasPages: boolean
}

const jobs = {
  clean({ chapters, rules, hasPages }: Cleaning) {
    let known: ReturnType<typeof wordsOf> | undefined
    const book = () => (known ??= wordsOf(chapters.map(({ text }) => text)))
    return chapters.map(({ title, text }) => {
      const cleaned = cleanText(text, { only: rules ?? undefined, title, hasPages, book })
      return { ...cleaned, words: words(cleaned.text) }
    })
  },
  paste: ({ text, title }: { text: string; title: string }) => fromPaste(text, title),
  misreads: ({ rows, known }: { rows: TakeHeard[]; known: string[] }) => misreads(rows, known),
  layOutSnapshot,
  scanCast,
  sense,
  unusualWords,
  cutOut,
  voiceClip,
}

export type Jobs = typeof jobs
serve(jobs)
