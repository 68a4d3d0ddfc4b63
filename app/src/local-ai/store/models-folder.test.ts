import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { GB } from '../units.ts'
import { check, isInside, moveFiles, sibling, sizeText } from './models-folder.ts'

let dir: string
beforeEach(() => void (dir = mkdtempSync(join(tmpdir(), 'folder-'))))
afterEach(() => rmSync(dir, { recursive: true }))

test('whether models can be kept in a folder, with the reason', () => {
  const app = join(dir, 'App')
  mkdirSync(app)
  writeFileSync(join(dir, 'file'), '')
  const reason = (place: string, options = {}) => check(place, options).reason
  expect([reason(''), reason('models')]).toEqual(['path', 'path'])
  expect([reason(join(app, 'x'), { forbidden: ['', app] }), reason(dir, { forbidden: [app] })]).toEqual(['app', 'app'])
  const other = { forbidden: [app.toUpperCase()], create: true }
  expect([reason(app, { ...other, platform: 'darwin' }), reason(app, { ...other, platform: 'linux' })]).toEqual([
    'app',
    '',
  ])
  expect([reason(join(dir, 'new')), reason(join(dir, 'new'), { create: true })]).toEqual(['missing', ''])
  expect(reason(join(dir, 'file', 'in'), { create: true })).toBe('missing')
  expect(readdirSync(join(dir, 'new'))).toEqual([])

  const room = (free: number) => check(app, { needBytes: 9.5 * GB, freeBytes: () => free })
  expect(room(10 * GB)).toMatchObject({ ok: false, reason: 'space', needGB: 9.5, freeGB: 10 })
  expect(room(10 * GB).message).toContain('needs 9.5 GB (plus 1 GB to spare) and 10 GB is free')
  expect([room(0).ok, room(10.5 * GB).ok]).toEqual([true, true])
})

test('sizes and places', () => {
  expect([0, 367_001_600, GB, 1.5 * GB].map(sizeText)).toEqual(['1 MB', '350 MB', '1 GB', '1.5 GB'])
  expect([isInside('/a', '/a'), isInside('/models2', '/models'), isInside('', '/a')]).toEqual([true, false, false])
})

test('files move by renaming, or by copying to another drive; the first failure leaves the rest in place', async () => {
  const [from, to] = [join(dir, 'from'), join(dir, 'to')]
  mkdirSync(join(from, 'llm'), { recursive: true })
  const files = ['llm/a.gguf', 'llm/b.gguf', 'llm/c.gguf'].map(rel => {
    writeFileSync(join(from, rel), rel)
    return { rel, size: rel.length }
  })
  const otherDrive = { rename: () => Promise.reject(Object.assign(new Error('other drive'), { code: 'EXDEV' })) }
  const seen: number[] = []
  const report = ({ done }: { done: number }) => {
    seen.push(done)
    throw new Error('its window has closed')
  }
  expect(await moveFiles(from, to, files.slice(0, 1), report, otherDrive)).toEqual({ moved: 1, bytes: 10, error: '' })
  expect(seen).toEqual([0, 10, 10])
  expect(readFileSync(join(to, 'llm/a.gguf'), 'utf8')).toBe('llm/a.gguf')

  files[2].size = 99
  expect(await moveFiles(from, to, files.slice(1), undefined, otherDrive)).toEqual({
    moved: 1,
    bytes: 10,
    error: 'The copy of c.gguf came out short.',
  })
  expect([readdirSync(join(from, 'llm')), readdirSync(join(to, 'llm'))]).toEqual([['c.gguf'], ['a.gguf', 'b.gguf']])
  expect((await moveFiles(from, to, files.slice(2))).error).toBe('')
  expect((await moveFiles(from, to, files.slice(2))).error).toContain('ENOENT')
})

test('an older app is read from the first folder that has a state', () => {
  const write = (name: string, state: unknown) => {
    const home = join(dir, name, 'local-models')
    mkdirSync(home, { recursive: true })
    writeFileSync(join(home, 'state.json'), typeof state === 'string' ? state : JSON.stringify(state))
    return home
  }
  write('Broken', '{')
  const home = write('Old', { modelsDir: join(dir, 'gone'), installed: { a: {} }, verified: [] })
  const found = sibling(dir, ['Missing', 'Broken', 'Old'], 'Older app')
  expect(found).toEqual({ name: 'Older app', home, root: home, installed: { a: {} }, verified: {} })
  mkdirSync(join(dir, 'gone'))
  expect(sibling(dir, ['Old'], '')).toMatchObject({ name: 'Old', root: join(dir, 'gone') })
  expect([sibling('', ['Old'], ''), sibling(dir, ['Broken'], '')]).toEqual([null, null])
  expect(existsSync(join(home, 'state.json'))).toBe(true)
})
