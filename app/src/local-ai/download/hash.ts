import { startWorker } from '../../common/worker.ts'

/**
 * The SHA-256 of a file, in lower-case hexadecimal digits. It is reckoned in a thread of its own, as model files take
 * minutes. An abort rejects as soon as the file is let go.
 */
export function sha256(file: string, signal?: AbortSignal) {
  return new Promise<string>((resolve, reject) => {
    if (signal?.aborted) return reject(signal.reason)
    const worker = startWorker('local-ai/download/hash.worker.ts', { workerData: file })
    worker.unref()
    const stop = () => void worker.terminate()
    signal?.addEventListener('abort', stop, { once: true })
    worker.once('message', resolve)
    worker.once('error', reject)
    worker.once('exit', () => {
      signal?.removeEventListener('abort', stop)
      reject(signal?.aborted ? signal.reason : new Error('The checksum was not finished.'))
    })
  })
}
