import { thread } from '../../../common/thread.ts'
import type { Jobs } from './manuscript.worker.ts'

/** It rests a while: at the desk one request about the book follows another. */
export const apart = thread<Jobs>('main/publish/manuscript/manuscript.worker.ts', { lanes: 2, restMs: 30_000 })
