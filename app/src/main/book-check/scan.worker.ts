import { serve } from '../../common/thread-jobs.ts'
import { scanBook } from './scan-book.ts'

const jobs = { scanBook }

export type Jobs = typeof jobs

serve(jobs)
