import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { BUNDLED, filesFor, visionFor } from '../catalog/catalog.ts'
import { Store } from '../store/store.ts'
import type { Catalog, ModelEntry } from '../types.ts'
import { Downloader } from './downloader.ts'

/** The suite's own list, every file as long as its place in it. */
const catalog: Catalog = {
  models: BUNDLED.models,
  files: Object.fromEntries(Object.entries(BUNDLED.files).map(([path, file], n) => [path, { ...file, size: n + 10 }])),
}
const model = (id: string) => catalog.models.find(model => model.id === id)!
const samePaths = (a: ModelEntry, b: ModelEntry) =>
  JSON.stringify(Object.values(a.components)) === JSON.stringify(Object.values(b.components))

let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'unlisted-'))
})
afterEach(() => rmSync(home, { recursive: true, force: true }))

const put = (path: string, size: number) => {
  mkdirSync(dirname(join(home, path)), { recursive: true })
  writeFileSync(join(home, path), 'x'.repeat(size))
}

/** The files as an earlier version left them when it quit in this file of the download. */
function brokenOff(entry: ModelEntry, at: number) {
  const files = filesFor(catalog, entry)
  for (const { path, size } of files.slice(0, at)) put(path, size)
  put(`${files[at]!.path}.part`, 4)
}

function atNextStart(...installed: ModelEntry[]) {
  const store = new Store(home)
  for (const entry of installed) {
    for (const { path, size } of filesFor(catalog, entry)) put(path, size)
    store.markInstalled(entry)
  }
  const downloader = new Downloader(store, () => Promise.reject(new Error('There is no network.')))
  return { store, found: downloader.takeUp(catalog).map(({ id }) => id) }
}

test('whatever model an earlier version was bringing, and in whatever file it broke off, that very one comes back', () => {
  const wrong: string[] = []
  const offered = catalog.models.filter(({ retired }) => !retired)
  for (const entry of offered)
    for (let at = 0; at < filesFor(catalog, entry).length; at++) {
      brokenOff(entry, at)
      const { found } = atNextStart()
      // Of two models with the same files nobody can tell which one it was.
      const isRight = found.length === 1 && samePaths(model(found[0]!), entry)
      if (!isRight) wrong.push(`${entry.id} in file ${at + 1} came back as ${found}`)
      rmSync(home, { recursive: true, force: true })
      mkdirSync(home)
    }
  expect(wrong).toEqual([])
})

test('two unfinished downloads that share a file both come back, and no sweep takes what they brought', () => {
  brokenOff(model('z-image-turbo-compact'), 1)
  brokenOff(model('z-image-turbo-balanced'), 1)
  const { store, found } = atNextStart(model('gemma-4-12b'))
  expect(found.sort()).toEqual(['z-image-turbo-balanced', 'z-image-turbo-compact'])
  expect(store.sweep(catalog)).toBe(0)
})

test('the picture reader of an installed writer comes back as that', () => {
  const writer = model('gemma-4-12b')
  put(`${visionFor(catalog, writer)!.path}.part`, 4)
  expect(atNextStart(writer).found).toEqual(['gemma-4-12b:vision'])
})
