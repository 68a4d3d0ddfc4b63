import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeModel } from '../../../test/model-files.ts'
import { MIB } from '../units.ts'
import { sha256 } from './hash.ts'

test('a big file is checked while the app goes on, and can be given up', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'hash-'))
  try {
    let turns = 0
    const timer = setInterval(() => turns++, 1)
    // 300 MiB that begin with "GGUF", the rest zeros.
    const file = writeModel(join(dir, 'a.gguf'), 'GGUF', 300 * MIB)
    expect(await sha256(file)).toBe('dc0330d7c3b96cc928e87bb89234b90b0bf4cb7aba7137862909032b1684cc47')
    expect(turns).toBeGreaterThan(20)
    const stop = new AbortController()
    const given = sha256(file, stop.signal)
    stop.abort()
    await expect(given).rejects.toMatchObject({ cancelled: true })
    await expect(sha256(join(dir, 'gone'))).rejects.toThrow('ENOENT')
    clearInterval(timer)
  } finally {
    rmSync(dir, { recursive: true })
  }
})
