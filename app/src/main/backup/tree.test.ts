import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { disk } from '../../../test/disk-troubles.ts'
import { fromFile, fromText, tree } from './tree.ts'

vi.mock('node:fs', async original => (await import('../../../test/disk-troubles.ts')).withTroubles(await original()))

function folder() {
  const root = mkdtempSync(join(tmpdir(), 'tree-'))
  onTestFinished(() => {
    Object.assign(disk, { powerFailsAfterNaming: false, hasLinks: true, hasRights: true })
    rmSync(root, { recursive: true })
  })
  return { root, says: (path: string) => readFileSync(join(root, path), 'utf8') }
}

test('a power cut costs neither the earlier copy nor what was just brought back', () => {
  const { root, says } = folder()
  tree(root).put('covers/c1/art.png', fromText('before'))
  disk.powerFailsAfterNaming = true
  // The next run.
  const files = tree(root)
  files.put('covers/c1/art.png', fromText('after'))
  expect(files.add('records/r1/record.json', fromText('back'))).toBe(true)
  expect([says('covers/c1/art.png'), says('records/r1/record.json')]).toEqual(['after', 'back'])
})

test.each([true, false])('what the suite saves while a file is being brought back stays (with links: %s)', hasLinks => {
  const { root, says } = folder()
  disk.hasLinks = hasLinks
  const files = tree(root)
  const isAdded = files.add('record.json', part => {
    fromText('from the backup')(part)
    writeFileSync(join(root, 'record.json'), 'typed just now')
  })
  expect([isAdded, says('record.json')]).toEqual([false, 'typed just now'])
  expect([files.add('other.json', fromText('back')), says('other.json')]).toEqual([true, 'back'])
  expect(readdirSync(root)).toEqual(['other.json', 'record.json'])
})

test('a share that knows no rights takes a copy, and only where its name is free', () => {
  const { root, says } = folder()
  writeFileSync(join(root, 'from.wav'), 'sound')
  disk.hasRights = false
  const copy = () => fromFile(join(root, 'from.wav'))(join(root, 'to.wav'))
  copy()
  expect(says('to.wav')).toBe('sound')
  expect(copy).toThrow('EEXIST')
})
