import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { BUNDLED } from '../catalog/catalog.ts'
import type { Catalog, CatalogFile } from '../types.ts'
import type { Sibling } from './models-folder.ts'
import { Store } from './store.ts'

let dir: string
let home: string
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'store-'))
  home = join(dir, 'home')
})
afterEach(() => rmSync(dir, { recursive: true }))

/** The built-in models with files of a few bytes, so that they can lie on a disk. */
const catalog: Catalog = {
  models: BUNDLED.models,
  files: Object.fromEntries(
    Object.entries(BUNDLED.files).map(([path, file], n): [string, CatalogFile] => [path, { ...file, size: n + 1 }]),
  ),
}
const model = (id: string) => catalog.models.find(model => model.id === id)!
const paths = (id: string) => Object.values(model(id).components)
const Z3 = 'diffusion_models/z_image_turbo-Q3_K.gguf'
const ENCODER = 'text_encoders/Qwen3-4B-Instruct-2507-Q4_K_M.gguf'

function put(path: string, where = home, size = catalog.files[path].size) {
  const file = join(where, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, 'x'.repeat(size))
  return file
}
function install(store: Store, ...ids: string[]) {
  for (const id of ids) {
    for (const path of paths(id)) put(path)
    store.markInstalled(model(id))
  }
}
const saved = () => JSON.parse(readFileSync(join(home, 'state.json'), 'utf8'))
const older = (over: Partial<Sibling> = {}): Sibling => {
  const place = join(dir, 'older')
  mkdirSync(place, { recursive: true })
  return { name: 'Xandrel Manga', home: place, root: place, installed: {}, verified: {}, ...over }
}

test('a first run has every default, and its first save writes all keys in order', () => {
  const store = new Store(home)
  store.save()
  expect(Object.keys(saved()).join(' ')).toBe(
    'mode active textMode activeText route modelsDir installed keepLoadedMinutes compute speed notified verified own lastUsed betterSeen',
  )
  expect(readFileSync(store.file, 'utf8')).toMatch(/^\{\n "mode": "cloud",[\s\S]*\}$/)
  expect(readdirSync(home)).toEqual(['state.json'])
})

test('a state file is read by its rules, whatever it holds', () => {
  mkdirSync(home)
  const odd = {
    mode: 5,
    route: 'key',
    modelsDir: `${home}/`,
    keepLoadedMinutes: 15,
    compute: 'gpu:',
    installed: { constructor: null, a: { version: 'x', kind: 'text' } },
    verified: [],
    own: { files: ['/a/../b', 'c', '/b', 4], dirs: null, cache: { '/b': { size: 'x', info: {} }, '/c': { info: 4 } } },
    lastUsed: { a: '12', b: null, ['x'.repeat(80)]: 1 },
    extra: 1,
  }
  writeFileSync(join(home, 'state.json'), JSON.stringify(odd))
  const { state } = new Store(home)
  expect(state).toMatchObject({ mode: 'cloud', route: 'plan', modelsDir: '', keepLoadedMinutes: 10, compute: 'auto' })
  expect(state.installed).toEqual({
    constructor: { version: 1, at: 0, kind: 'art' },
    a: { version: 1, at: 0, kind: 'text' },
  })
  expect(state.own).toEqual({
    files: ['/b'],
    dirs: [],
    hidden: [],
    cache: { '/b': { v: 0, size: 0, mtimeMs: 0, info: {} } },
  })
  expect(state.lastUsed).toEqual({ a: 12 })
  expect(new Store(home, { storeBuild: true }).state.own.files).toEqual([])
})

test.each([
  ['cut short', '{"mode":"local","installed":{"qwen3-8b"'],
  ['not a record', '[]'],
  ['empty', ''],
])('a state file that is %s costs no model and is set aside, not written over', (_, content) => {
  install(new Store(home), 'qwen3-8b', 'tansymix-v10')
  put(Z3)
  writeFileSync(join(home, 'state.json'), content)

  const store = new Store(home)
  store.noteUsed('qwen3-8b')
  const aside = readdirSync(home).find(name => name.endsWith('.unread.json'))!
  expect(readFileSync(join(home, aside), 'utf8')).toBe(content)

  // The suite ends here, before it looked at its models: the next run still does.
  const next = new Store(home)
  expect(next.sweep(catalog)).toBe(catalog.files[Z3].size)
  expect(next.installedOfKind('text')).toEqual(['qwen3-8b'])
  expect(next.state).toMatchObject({ active: 'tansymix-v10', activeText: 'qwen3-8b' })
  expect(existsSync(next.filePath(paths('qwen3-8b')[0]!))).toBe(true)
  expect(new Store(home).state.installed).toHaveProperty('tansymix-v10')
  expect(
    readdirSync(home)
      .filter(name => name.endsWith('.json'))
      .sort(),
  ).toEqual([aside.replace('unread', 'broken'), 'state.json'])
})

test('removing a model frees only what no other model, older app or download needs', () => {
  const store = new Store(home)
  install(store, 'z-image-turbo-compact', 'z-image-turbo-balanced')
  expect(store.remove(catalog, 'z-image-turbo-compact')).toBe(catalog.files[Z3].size)
  expect(store.state.active).toBe('z-image-turbo-balanced')

  // The encoder was ticked off by another model's download, which is still under way.
  const encoder = { path: ENCODER, ...catalog.files[ENCODER] }
  store.downloads = new Map([['qwen3-4b', { files: [encoder] }]])
  store.state.mode = 'local'
  store.state.textMode = 'local'
  store.remove(catalog, 'z-image-turbo-balanced')
  expect(existsSync(join(home, ENCODER))).toBe(true)
  expect(existsSync(join(home, 'vae/ae.safetensors'))).toBe(false)
  expect(store.state).toMatchObject({ active: '', mode: 'cloud', textMode: 'local' })
})

test('a model is complete only with every file at its size and no other checksum', () => {
  const store = new Store(home)
  install(store, 'qwen3-8b')
  const [path] = paths('qwen3-8b') as [string]
  expect(store.isComplete(catalog, model('qwen3-8b'))).toBe(true)
  store.markVerified(path, 'f'.repeat(64))
  expect(store.isComplete(catalog, model('qwen3-8b'))).toBe(false)
  store.markVerified(path, catalog.files[path].sha256)
  put(path, home, 1000)
  expect(store.isComplete(catalog, model('qwen3-8b'))).toBe(false)
})

test('the person’s own split model counts by all its pieces', () => {
  const pieces = [1, 2].map(n => put(`big-0000${n}-of-00002.gguf`, dir, 10 * n))
  const store = new Store(home)
  store.ownPaths = new Map([['own/own-1', pieces[0]]])
  const own: Catalog = { models: [], files: { 'own/own-1': { url: '', size: 30, sha256: '', own: true } } }
  const entry = { components: { text_model: 'own/own-1' } }
  expect(store.isComplete(own, entry)).toBe(true)
  rmSync(pieces[1])
  expect(store.isComplete(own, entry)).toBe(false)
  rmSync(pieces[0])
  expect(store.filePath('own/own-1')).toBe(join(home, 'own-missing/own-1'))
})

test('a sweep takes unused downloads and leaves everything else', () => {
  const store = new Store(home, { sibling: () => older() })
  install(store, 'qwen3-8b')
  store.setModelsDir(join(dir, 'chosen'))
  mkdirSync(join(dir, 'chosen'))
  const unused = put(Z3)
  const stranger = join(home, 'llm/mine.gguf')
  writeFileSync(stranger, 'mine')
  const yesterday = `${put(ENCODER)}.part`
  writeFileSync(yesterday, 'half')
  const old = `${unused}.part`
  writeFileSync(old, 'half')
  utimesSync(old, 1, 1)
  symlinkSync(stranger, join(home, 'llm/Qwen3-14B-Q4_K_M.gguf'))
  const theirs = put('vae/ae.safetensors', join(dir, 'older'))
  store.sweep(catalog)
  expect([unused, old, join(home, ENCODER)].filter(existsSync)).toEqual([])
  const kept = [
    stranger,
    yesterday,
    theirs,
    join(home, 'llm/Qwen3-14B-Q4_K_M.gguf'),
    store.filePath(paths('qwen3-8b')[0]!),
  ]
  expect(kept.filter(existsSync)).toEqual(kept)
})

test('what an older app keeps in the folder that both share is its own, whatever it is for', () => {
  const theirs = older()
  const store = new Store(home, { sibling: () => theirs })
  expect(store.root).toBe(theirs.root)
  const [kept, ours] = [put(Z3, theirs.root), put(Z3)]
  store.sweep(catalog)
  expect([existsSync(kept), existsSync(ours)]).toEqual([true, false])
})

test('models of an older app are used where they are, once each and only whole', () => {
  const theirs = older({
    installed: { 'qwen3-8b': { version: 3 }, 'tansymix-v10': {}, 'own-1': {}, constructor: {} },
    verified: { [paths('qwen3-8b')[0]!]: catalog.files[paths('qwen3-8b')[0]!].sha256 },
  })
  put(paths('qwen3-8b')[0]!, theirs.root)
  put(paths('tansymix-v10')[0]!, theirs.root, 1)
  const store = new Store(home, { sibling: () => theirs, now: () => 7 })
  expect(store.adoptFromSibling(catalog)).toEqual(['qwen3-8b'])
  expect(store.adoptFromSibling(catalog)).toEqual([])
  expect(store.state.installed['qwen3-8b']).toEqual({ version: 1, at: 7, kind: 'text', from: 'Xandrel Manga' })
  expect(Object.keys(store.state.verified)).toHaveLength(1)
  expect([store.root, store.sharedWith]).toEqual([theirs.root, 'Xandrel Manga'])
  // It is still theirs: removing it here frees nothing.
  expect(store.remove(catalog, 'qwen3-8b')).toBe(0)
  expect(new Store(home, { sibling: () => ({ ...theirs, root: home }) }).sib).toBeNull()
})

test('a chosen folder that is away keeps its place, and files are looked for at home', () => {
  const store = new Store(home)
  const chosen = join(dir, 'drive')
  expect(store.setModelsDir(chosen)).toBe(chosen)
  expect([store.folderAvailable(), store.filePath(Z3), store.root]).toEqual([false, join(home, Z3), chosen])
  mkdirSync(chosen)
  const copy = put(Z3)
  expect([store.filePath(Z3), store.writePath(Z3)]).toEqual([copy, join(chosen, Z3)])
  expect(store.setModelsDir(`${home}/`)).toBe(home)
})

test('a folder that can’t be looked into fails nothing', () => {
  mkdirSync(home)
  for (const folder of ['llm', 'vae']) symlinkSync(join(home, folder), join(home, folder))
  const store = new Store(home)
  const [path] = paths('qwen3-8b') as [string]
  expect([store.filePath(path), store.isComplete(catalog, model('qwen3-8b'))]).toEqual([join(home, path), false])
  expect([store.sweep(catalog), store.usedBytes()]).toEqual([0, 0])
})

test('speeds settle slowly, and uses are written at most once a minute', () => {
  let now = 1000
  const store = new Store(home, { now: () => now })
  const speeds = [10, 20, 20, 0].map(seconds => {
    store.noteSpeed('a', seconds)
    return store.state.speed.a.seconds
  })
  expect(speeds).toEqual([10, 14, 16.4, 16.4])
  store.noteUsed('a')
  now += 30_000
  store.noteUsed('a')
  expect([saved().lastUsed.a, store.state.lastUsed.a]).toEqual([1000, 31_000])
})
