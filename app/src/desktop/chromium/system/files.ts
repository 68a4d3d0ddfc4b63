import { existsSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { FileManager } from '../../types.ts'
import { run } from './run.ts'
import { moveToTrash } from './trash.ts'

const open = async (what: string) => void (await run('xdg-open', [what]))

export function createFiles(log: (error: unknown) => void): FileManager {
  return {
    async openPath(path) {
      if (!existsSync(path)) throw new Error(`There is no ${path}.`)
      await open(resolve(path))
    },
    showInFolder(path) {
      const target = resolve(path)
      run('gdbus', [
        'call',
        '--session',
        '--dest=org.freedesktop.FileManager1',
        '--object-path=/org/freedesktop/FileManager1',
        '--method=org.freedesktop.FileManager1.ShowItems',
        JSON.stringify([pathToFileURL(target).href]),
        '""',
      ])
        .catch(() => open(dirname(target)))
        .catch(log)
    },
    openAddress: address => {
      // A word that begins with a dash would be an option.
      if (!URL.canParse(address)) return Promise.reject(new Error(`${address} is no address.`))
      return open(new URL(address).href)
    },
    trash: async path => moveToTrash(path),
    // Programs keep no picture of their own here.
    icon: async () => '',
  }
}
