import { thread } from '../../common/thread.ts'
import type { Jobs } from './hash.worker.ts'

const hashing = thread<Jobs>('local-ai/download/hash.worker.ts')

/**
 * The SHA-256 of a file, in lower-case hexadecimal digits. It is reckoned in a thread of its own, as model files take
 * minutes. A stop rejects as soon as the file is let go.
 */
export const sha256 = (file: string, signal?: AbortSignal) => hashing.run('sha256', file, { signal })
