import { existsSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { keptStorage } from './storage.ts'

test('a full disk leaves the next person nothing of the last one', () => {
  const folder = mkdtempSync(join(tmpdir(), 'storage-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'shell.json')
  const failures: unknown[] = []
  const storage = keptStorage(file, error => failures.push(error))
  storage.change('idea', 'An otter who mends clocks')
  storage.flush()
  expect(existsSync(file)).toBe(true)
  symlinkSync('/dev/full', `${file}.tmp-${process.pid}`)
  storage.replace([])
  expect([existsSync(file), storage.all(), failures.length]).toEqual([false, [], 1])
})
