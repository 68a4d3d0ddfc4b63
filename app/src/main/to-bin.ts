import { existsSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Context } from './context.ts'

/** Where the computer's bin won't take it, as on a full disk, it is put aside in the profile. */
export async function toBin({ desktop, USER_DATA }: Context, path: string) {
  try {
    await desktop.files.trash(path)
  } catch {
    const aside = join(USER_DATA, `removed-${basename(path)}`)
    await rename(path, existsSync(aside) ? `${aside}-${Date.now()}` : aside)
  }
}
