// A disk whose power can fail, that knows no links, or has a folder that can't be read, for tests:
//
//   vi.mock('node:fs', async original => (await import('…/test/disk-troubles.ts')).withTroubles(await original()))

import type * as fs from 'node:fs'

export const disk = {
  /** Some file systems then keep the new name and lose what was not flushed before it. */
  powerFailsAfterNaming: false,
  /** A USB stick has none. */
  hasLinks: true,
  /** A share of a computer in the home network may know none, as one that GNOME's file manager opened in December 2025. */
  hasRights: true,
  /** How often Windows will still say that a virus scanner looks into the file, as Windows 11 told Node 24 in July 2026. */
  held: 0,
  /** The end of a folder's path. */
  unreadable: '',
}

export function withTroubles(real: typeof fs) {
  const flushed = new Set<number>()
  function named(file: fs.PathLike) {
    if (disk.powerFailsAfterNaming && !flushed.has(real.statSync(file).ino)) real.truncateSync(file)
  }
  return {
    ...real,
    readdirSync(path: string) {
      if (disk.unreadable && path.replace(/\/$/, '').endsWith(disk.unreadable))
        throw Object.assign(new Error('Input/output error'), { code: 'EIO' })
      return real.readdirSync(path)
    },
    renameSync(from: string, to: string) {
      if (disk.held-- > 0)
        throw Object.assign(new Error('Operation not permitted'), { code: 'EPERM', syscall: 'rename' })
      real.renameSync(from, to)
      named(to)
    },
    linkSync(from: string, to: string) {
      if (!disk.hasLinks) throw Object.assign(new Error('Operation not permitted'), { code: 'EPERM' })
      real.linkSync(from, to)
      named(to)
    },
    copyFileSync(from: string, to: string, mode?: number) {
      if (!disk.hasRights) throw Object.assign(new Error('Operation not supported'), { code: 'ENOTSUP' })
      real.copyFileSync(from, to, mode)
    },
    fsyncSync(handle: number) {
      real.fsyncSync(handle)
      flushed.add(real.fstatSync(handle).ino)
    },
  }
}
