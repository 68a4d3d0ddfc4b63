import { existsSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Context } from './context.ts'

/** Where the computer's bin won't take it, as on a full disk, it is put aside in the profile, or in the folder named. */
export async function toBin({ desktop, USER_DATA }: Context, path: string, folder = USER_DATA) {
  try {
    await desktop.files.trash(path)
  } catch {
    const aside = join(folder, `removed-${basename(path)}`)
    await rename(path, existsSync(aside) ? `${aside}-${Date.now()}` : aside)
  }
}
