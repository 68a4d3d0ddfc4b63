import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { writeFileAtomic } from './atomic-file.ts'

/** For what the suite notes in a folder of the person's. The name begins with a dot, which Windows thinks nothing of. */
export async function writeHidden(file: string, data: string | Uint8Array) {
  writeFileAtomic(file, data)
  if (process.platform === 'win32')
    await promisify(execFile)('attrib', ['+h', file], { windowsHide: true }).catch(() => {})
}
