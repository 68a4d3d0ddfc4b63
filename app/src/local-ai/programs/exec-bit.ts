import { chmodSync, statSync } from 'node:fs'

const ALL_MAY_RUN = 0o111
const PERMISSIONS = 0o7777

interface FileModes {
  statSync(file: string): { mode: number }
  chmodSync(file: string, mode: number): void
}

/**
 * Makes an engine program executable again. Files lose that in a zip file, on a Windows drive, or when an AppImage is
 * unpacked by hand; the engine then can't start.
 */
export function ensureExecutable(
  file: string,
  { platform = process.platform as string, fs = { statSync, chmodSync } as FileModes } = {},
) {
  if (platform === 'win32') return 'ok'
  let mode: number
  try {
    mode = fs.statSync(file).mode & PERMISSIONS
  } catch {
    return 'missing'
  }
  if ((mode & ALL_MAY_RUN) === ALL_MAY_RUN) return 'ok'
  try {
    fs.chmodSync(file, mode | 0o755)
    return 'fixed'
  } catch {
    return 'read-only'
  }
}
