// How this copy came onto the computer, which decides who may replace it.

import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

export interface Copy {
  env?: NodeJS.ProcessEnv
  isPackaged: boolean
  /** Where packaging left the file `package-type`. */
  resourcesPath?: string | null
}

/** 'appimage', 'deb', 'rpm', 'pacman', 'other', or '' when nothing tells. */
export function linuxInstallKind({ env = process.env, isPackaged, resourcesPath }: Copy) {
  if (env.APPIMAGE) return 'appimage'
  if (!isPackaged || !resourcesPath) return ''
  const file = join(resourcesPath, 'package-type')
  if (!existsSync(file)) return ''
  try {
    const kind = readFileSync(file, 'utf8').trim().toLowerCase()
    return ['deb', 'rpm', 'pacman'].includes(kind) ? kind : 'other'
  } catch {
    return 'other'
  }
}

/** The store that keeps this copy up to date, or ''. */
export function storeName(env: NodeJS.ProcessEnv = process.env, isWindowsStore = false) {
  if (isWindowsStore) return 'Microsoft Store'
  if (env.SNAP && env.SNAP_NAME) return 'Snap Store'
  return env.FLATPAK_ID ? 'Flathub' : ''
}
