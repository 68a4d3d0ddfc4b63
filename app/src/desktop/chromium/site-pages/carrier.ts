import { randomBytes } from 'node:crypto'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

/**
 * Carries long byte arrays between pages and the main process as files: over the debugging pipe they would take
 * minutes. A page hands them out as a download, which no content policy forbids, under a name that only the suite's own
 * world knows.
 */
export interface Carrier {
  readonly name: string
  /** What a page handed out at an address, once it is whole. */
  take(address: string): Promise<Uint8Array<ArrayBuffer>>
  /** A hand-out ended; without a file when it failed. */
  arrived(address: string, file: string | null): void
  /** Lays bytes where a page can be given them as a file; `done` removes them. */
  lay(bytes: Uint8Array): Promise<{ file: string; done: () => void }>
}

export function createCarrier(folder: () => string): Carrier {
  const files = new Map<string, { file: Promise<string>; settle: (file: string | null) => void }>()

  function entry(address: string) {
    const known = files.get(address)
    if (known) return known
    let settle: (file: string | null) => void = () => {}
    const file = new Promise<string>((resolve, reject) => {
      settle = path => (path === null ? reject(new Error('The page broke off what it sent.')) : resolve(path))
    })
    file.catch(() => {})
    const made = { file, settle }
    files.set(address, made)
    return made
  }

  return {
    name: `bytes-${randomBytes(16).toString('hex')}`,
    async take(address) {
      try {
        const file = await entry(address).file
        const bytes = await readFile(file)
        await rm(file, { force: true })
        return bytes
      } finally {
        files.delete(address)
      }
    },
    arrived: (address, file) => entry(address).settle(file),
    async lay(bytes) {
      await mkdir(folder(), { recursive: true, mode: 0o700 })
      const file = join(folder(), `out-${randomBytes(12).toString('hex')}`)
      await writeFile(file, bytes, { mode: 0o600 })
      return { file, done: () => void rm(file, { force: true }).catch(() => {}) }
    },
  }
}
