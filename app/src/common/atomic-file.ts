import { closeSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs'

/**
 * Writes a file whole or not at all: a crash, a power cut or a full disk leaves the old one as it was.
 * Synchronous on purpose: the temporary file is named after the process, so two writes must never overlap.
 */
export function writeFileAtomic(file: string, data: string | Uint8Array, options: { mode?: number } = {}) {
  const part = `${file}.tmp-${process.pid}`
  try {
    const handle = openSync(part, 'w', options.mode)
    try {
      writeFileSync(handle, data)
      // Without it some file systems keep the rename and lose the content.
      fsyncSync(handle)
    } finally {
      closeSync(handle)
    }
    renameSync(part, file)
  } catch (error) {
    try {
      rmSync(part, { force: true })
    } catch {}
    throw error
  }
}
