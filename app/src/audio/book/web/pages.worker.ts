import { serve } from '../../../common/thread-jobs.ts'
import { readBook } from '../import/read-file.ts'
import { htmlToText } from '../import/textform.ts'
import { readList } from './lists.ts'
import { look } from './look.ts'
import { readPage } from './page.ts'

const jobs = {
  page: (page: Parameters<typeof readPage>) => readPage(...page),
  list: (page: Parameters<typeof readList>) => readList(...page),
  look: (page: Parameters<typeof look>) => look(...page),
  text: (html: string) => htmlToText(html),
  /** A whole book, by its text and the name of a file that would hold it. */
  book: ([text, name]: [string, string]) => readBook(new TextEncoder().encode(text), name),
}

export type Jobs = typeof jobs
serve(jobs)
