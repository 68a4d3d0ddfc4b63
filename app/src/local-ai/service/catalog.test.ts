import { existsSync, linkSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { signedList } from '../../../stand-ins/site/model-list.ts'
import { gguf, writeModel } from '../../../test/model-files.ts'
import { BUNDLED } from '../catalog/catalog.ts'
import { edition } from '../drawing/engine-safety.ts'
import { MIB } from '../units.ts'
import {
  answering,
  LIST_URL,
  listOf,
  modelFile,
  pathOf,
  put,
  type TestLocalAi,
  testWriter,
  WRITER,
} from './local-ai.fixture.ts'
import { createLocalAi } from './local-ai.ts'
import { measuredSpeed, noteSpeed } from './ratings.ts'
import type { State } from './service-parts.ts'
import { heard, skip, start } from './tests.fixture.ts'

const HOUR = 60 * 60_000
const NEW = testWriter('new-writer')

/** A site whose list and signature the test sets. */
function site(list: object = listOf([WRITER, NEW])) {
  const signed = signedList(list)
  const serves = { list: () => new Response(signed.text), signature: () => new Response(signed.signature) }
  const asked: string[] = []
  const fetch = answering(url => {
    asked.push(url)
    return url === LIST_URL ? serves.list() : serves.signature()
  })
  return { serves, asked, fetch, signed }
}

test('the published list adds models and retires some, and changes nothing else', async () => {
  const known = BUNDLED.models.find(model => model.kind === 'text' && !model.retired)!
  const path = known.components.text_model!
  const sharing = testWriter('sharing', { components: known.components })
  const { fetch, asked } = site(listOf([testWriter(known.id, { version: 9, retired: true }), sharing, NEW, NEW]))
  const { ai } = start({ fetch })
  const changes = heard(ai, 'change')
  expect([await ai.refreshOnline(), asked]).toEqual([false, []])
  skip(7 * HOUR)
  expect([await ai.refreshOnline(), await ai.refreshOnline(true), changes.length]).toEqual([true, false, 1])
  expect(ai.model(known.id)).toEqual({ ...known, retired: true })
  expect(ai.catalog.files[path]).toEqual(BUNDLED.files[path])
  expect(ai.catalog.models.slice(-2).map(({ id }) => id)).toEqual(['sharing', NEW.id])
})

const endless = () => new Response(new ReadableStream({ pull: out => out.enqueue(new Uint8Array(65_536)) }))
const cutOff = () => new Response(new ReadableStream({ pull: out => out.error(new Error('cut off')) }))
const missing = () => new Response('', { status: 404 })

test('a list that is not the maker’s, whole and sound, changes nothing', async () => {
  const { fetch, serves, signed } = site()
  const good = { ...serves }
  const { ai, home, logged } = start({ fetch })
  const kept = () => ['catalog-v2.json', 'catalog-v2.json.sig'].map(name => readFileSync(join(home, name), 'utf8'))
  const [before, catalog] = [kept(), ai.catalog]
  const signedAs = (list: object) => site(list).serves
  const elsewhere = { [pathOf(NEW)]: { url: 'https://evil.test/a.gguf', size: 1, sha256: 'a'.repeat(64) } }
  const troubles: [Partial<typeof serves>, boolean][] = [
    [{ list: missing }, false],
    [{ list: endless }, false],
    [{ list: cutOff }, false],
    [{ list: () => new Response(signed.text.slice(0, -1)) }, true],
    [{ signature: missing }, true],
    [{ signature: endless }, true],
    [{ signature: signedAs(listOf([])).signature }, true],
    [signedAs([]), true],
    [signedAs({ files: elsewhere, models: [NEW] }), true],
    [signedAs({ files: {}, models: [null] }), true],
  ]
  for (const [trouble, warns] of troubles) {
    Object.assign(serves, good, trouble)
    expect(await ai.refreshOnline(true)).toBe(false)
    const warning = 'warn: The published model list is not signed correctly; it was ignored.'
    expect(logged.splice(0)).toEqual(warns ? [warning] : [])
  }
  expect(kept()).toEqual(before)
  expect(ai.catalog).toBe(catalog)
})

test('a kept list whose signature was not written is ignored, until the next fetch mends it', async () => {
  const { fetch, signed } = site()
  const { home, options } = start({ fetch })
  put(join(home, 'catalog-v2.json'), signed.text)
  put(join(home, 'downloads.json'), JSON.stringify({ downloads: [{ id: NEW.id }] }))
  const next = createLocalAi(options)
  expect([next.model(NEW.id), next.dl.list()]).toEqual([null, []])
  expect([await next.refreshOnline(true), next.model(NEW.id)?.id]).toEqual([true, NEW.id])
  expect(next.dl.list()).toMatchObject([{ id: NEW.id, state: 'paused' }])
  await next.shutdown()
})

test('making it fetches nothing and starts no program; the lists follow later', async () => {
  vi.useFakeTimers({ now: Date.now() + 7 * HOUR })
  const { fetch, asked } = site()
  const run = vi.fn()
  const { ai, home } = start({ fetch, computer: { run } })
  const state = readFileSync(join(home, 'state.json'), 'utf8')
  await vi.advanceTimersByTimeAsync(14_000)
  expect([asked, run.mock.calls, ai.hw, ai.text.probed, ai.art.probed]).toEqual([[], [], null, null, null])
  expect(state).not.toContain('compute')
  await vi.advanceTimersByTimeAsync(15_000)
  expect(asked).toEqual([expect.stringContaining('studio-rules')])
  await vi.advanceTimersByTimeAsync(1_000)
  expect(asked[1]).toBe(LIST_URL)
  await vi.advanceTimersByTimeAsync(6 * HOUR)
  expect(asked.filter(url => url === LIST_URL)).toHaveLength(2)
})

test('the Mac App Store build has only the suite’s own lists, without anything for adults', async () => {
  onTestFinished(() => void Object.assign(edition, { macAppStore: false }))
  const { fetch, asked } = site()
  const made = start({ fetch, storeBuild: true })
  const { ai } = made
  expect([await ai.refreshOnline(true), asked, ai.model(WRITER.id)]).toEqual([false, [], null])
  expect(ai.catalog.models.filter(({ id, content }) => content || id.includes('uncensored'))).toEqual([])
  expect([ai.addOwn([ownWriter(made, 'mine.gguf')]).added, ai.view().own]).toEqual([[], { available: false }])
  await expect(ai.draw({ prompt: 'a nude woman' })).rejects.toThrow('does not draw sexual or nude scenes')
})

test('a writer’s speed counts from its third long answer on, and outlasts the suite', async () => {
  const { ai, home, options } = start()
  put(join(home, 'speed.json'), '{"constructor":{"tps":"x"},"old":{"tps":5,"n":20,"at":1}}')
  await ai.info()
  const changes = heard(ai, 'change')
  const note = (completion_tokens: number, seconds: number, id: string = WRITER.id) => {
    noteSpeed(ai as State & typeof ai, id, { usage: { prompt_tokens: 0, completion_tokens }, seconds })
    return measuredSpeed(ai as State & typeof ai, id)
  }
  expect([note(599, 9), note(900, 4.9), note(600, 100), note(900, 100), note(1_500, 100)]).toEqual([0, 0, 0, 0, 10])
  expect([note(2_500, 100, 'old'), changes.length]).toEqual([6, 1])
  const next = createLocalAi(options)
  const row = (await next.info()).writers.find(({ id }) => id === WRITER.id)
  expect(row).toMatchObject({ measured: true, chapterMinutes: 53 })
  await next.shutdown()
})

const HEAD = { 'general.architecture': 'llama', 'general.name': 'My writer', 'llama.context_length': 32_768 }
const ownWriter = ({ folder }: TestLocalAi, name: string, keys = HEAD) =>
  writeModel(join(folder, 'mine', name), gguf(keys), 50 * MIB)

test('own files are listed, used, and taken off the list without being touched', async () => {
  const made = start({ installed: [] })
  const { ai, folder } = made
  const [picked, found] = [ownWriter(made, 'picked.gguf'), ownWriter(made, 'many/found.gguf')]
  const many = join(folder, 'mine', 'many')
  const own = () => ai.catalog.models.filter(model => model.own).map(model => model.ownFile)
  const { added, folders } = ai.addOwn([picked, many, 'relative.gguf', 7])
  expect([added, folders]).toMatchObject([[{ path: picked, name: 'My writer' }], [{ path: many, found: 1 }]])
  expect([own(), ai.activeId()]).toEqual([[picked, found], added[0].id])
  expect([picked, found, join(folder, 'mine')].map(ai.ownAllowed)).toEqual([true, true, false])
  expect(ai.download(added[0].id)).toEqual({ ok: false, error: 'This is your own file: there is nothing to download.' })

  for (const { id } of ai.catalog.models.filter(model => model.own)) expect(await ai.remove(id)).toBe(0)
  await ai.info(true)
  expect([own(), existsSync(picked), existsSync(found), ai.activeId()]).toEqual([[], true, true, ''])
  ai.addOwn([many, picked])
  expect(await ai.forgetOwnFolder(many)).toEqual({ ok: true, removed: 1 })
  rmSync(picked)
  expect((await ai.info(true)).own).toMatchObject({ dirs: [], missing: [{ file: picked }] })
  ai.forgetOwnFile(picked)
  expect([ai.view().own, { ...ai.store.state.installed }]).toMatchObject([{ files: [], missing: [] }, {}])
})

test('what can’t be added is told with its reason', () => {
  const made = start()
  const { ai, folder, home } = made
  const downloaded = writeModel(join(home, pathOf(WRITER)), gguf(HEAD), 50 * MIB)
  const reader = ownWriter(made, 'mmproj.gguf', { ...HEAD, 'general.architecture': 'clip' })
  const [link, small] = [join(folder, 'link.gguf'), writeModel(join(folder, 'small.gguf'), gguf(HEAD))]
  linkSync(downloaded, link)
  const { added, notUsed } = ai.addOwn([join(folder, 'none'), folder, downloaded, small, reader, link])
  expect(notUsed.map(({ reason }) => reason.slice(0, 34))).toEqual([
    'Not found.',
    'This is where the app keeps the mo',
    'The app downloaded this one: it is',
    'Not a model the app can use.',
    'A picture reader (mmproj). Add the',
    'The app has downloaded this model ',
  ])
  expect([added, ai.store.state.own.files, ai.store.state.own.dirs]).toEqual([[], [], []])
})

test('retired models that were not used for a month are offered for clean-up', async () => {
  const [inUse, unused, used] = ['in-use', 'unused', 'used'].map(id => testWriter(id, { retired: true }))
  const { ai, home } = start({ installed: [inUse, unused, used, NEW] })
  skip(31 * 24 * HOUR)
  ai.store.state.lastUsed[used.id] = Date.now() - 29 * 24 * HOUR
  expect(ai.view().cleanup).toEqual([{ id: 'unused', name: 'unused', kind: 'text', sizeGB: 0 }])
  expect(await ai.cleanup()).toEqual({ ok: true, count: 1, freedGB: 0 })
  expect([inUse, unused, used].map(model => existsSync(join(home, pathOf(model))))).toEqual([true, false, true])
})

test('models of the older app that has the most are used as they appear', async () => {
  onTestFinished(() => void vi.unstubAllEnvs())
  const { folder, options } = start({ installed: [], offered: [WRITER, NEW] })
  const has = (app: string, ...models: (typeof NEW)[]) => {
    const home = join(folder, app, 'local-models')
    for (const model of models) put(join(home, pathOf(model)), modelFile())
    put(join(home, 'state.json'), JSON.stringify({ installed: Object.fromEntries(models.map(({ id }) => [id, {}])) }))
  }
  has('A', WRITER)
  has('B', NEW)
  const siblings = ['A', 'B'].map(label => ({ folders: [label], label }))
  const ai = createLocalAi({ ...options, appData: folder, siblings })
  expect([ai.store.sharedWith, ai.activeId()]).toEqual(['A', WRITER.id])
  await ai.info()
  has('B', NEW, WRITER)
  expect(ai.view().writers.find(({ id }) => id === NEW.id)).toMatchObject({ installed: true, sharedFrom: 'B' })
  vi.stubEnv('XT_NO_SIBLING', '1')
  expect(ai.store.refreshSibling()).toBe(null)
  await ai.shutdown()
})
