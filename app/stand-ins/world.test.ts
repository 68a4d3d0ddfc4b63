import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterEach, expect, test, vi } from 'vitest'
import { pc } from '../test/computers.ts'
import { PAINTER, SECOND_WRITER, startWorld, type WorldOptions, WRITER } from './world.ts'

const endings: (() => unknown)[] = []
afterEach(async () => {
  for (const end of endings.splice(0).reverse()) await end()
  vi.unstubAllEnvs()
})

/** A world, and the suite's own code loaded anew with its environment. */
async function inWorld(options?: WorldOptions) {
  const folder = mkdtempSync(join(tmpdir(), 'world-'))
  const profile = join(folder, 'profile')
  const world = await startWorld(profile, options)
  endings.push(() => rmSync(folder, { recursive: true, force: true }), world.close)
  for (const [name, value] of Object.entries(world.env)) vi.stubEnv(name, value)
  vi.resetModules()
  const { CATALOG_URL, validateCatalog, verifyCatalog } = await import('../src/local-ai/catalog/catalog.ts')
  const { Store } = await import('../src/local-ai/store/store.ts')
  const home = join(profile, 'local-models')
  const [text, signature] = ['', '.sig'].map(end => readFileSync(join(home, `catalog-v2.json${end}`), 'utf8'))
  expect([verifyCatalog(text, signature), CATALOG_URL.startsWith(world.services.site)]).toEqual([true, true])
  return { world, profile, home, catalog: validateCatalog(JSON.parse(text))!, store: new Store(home) }
}

test('a small computer without a graphics card is offered the stand-in models, and can download them', async () => {
  const { profile, catalog, store } = await inWorld()
  expect(statSync(profile).mode & 0o777).toBe(0o700)
  const writers = await import('../src/local-ai/choice/writers.ts')
  const art = await import('../src/local-ai/choice/art.ts')
  const info = { hw: pc(8, { platform: 'linux', cpu: { model: '', cores: 4 } }), overall: { ok: true, reasons: [] } }
  const rows = writers.rateAll(catalog, info)
  expect(rows.map(({ id }) => id)).toEqual([WRITER.id, SECOND_WRITER.id])
  expect(writers.recommend(rows, info.hw)).toMatchObject({ id: WRITER.id, fit: 'good', shortContext: false })
  expect(art.recommend(art.rateAll(catalog, info), info)?.id).toBe(PAINTER.id)

  const { Downloader } = await import('../src/local-ai/download/downloader.ts')
  const downloader = new Downloader(store, (url, options) => fetch(url, options))
  const offered = catalog.models.filter(({ retired }) => !retired)
  for (const model of offered) downloader.start(catalog, model)
  await expect.poll(() => Object.keys(store.state.installed)).toEqual(offered.map(({ id }) => id))
})

test('Local AI offers nothing but the stand-ins here, and writes and draws with those it suggests', async () => {
  const { home } = await inWorld()
  const { createLocalAi } = await import('../src/local-ai/service/local-ai.ts')
  const ai = createLocalAi({ home, fetch: (url, options) => fetch(url, options) })
  endings.push(() => ai.shutdown())
  const { writers, recommended, art } = await ai.info()
  expect([...writers, ...art.models].map(({ id }) => id)).toEqual([WRITER.id, SECOND_WRITER.id, PAINTER.id])
  for (const id of [recommended, art.recommended]) ai.download(id)
  await expect.poll(() => [ai.activeId(), ai.activeArtId()]).toEqual([WRITER.id, PAINTER.id])
  const messages = [{ role: 'user', content: 'Anything.' }]
  expect((await ai.complete({ messages, response_format: { type: 'json_object' } })).content).toBe('{}')
  expect(await ai.draw({ prompt: 'a pier' })).toMatchObject({ ok: true, model: PAINTER.id })
})

test('models that are there from the start write and draw', async () => {
  const { world, home, catalog, store } = await inWorld({ models: true })
  const inUse = (id: string) => catalog.models.find(model => model.id === id && store.isComplete(catalog, model))
  const [writer, painter] = [inUse(store.state.activeText), inUse(store.state.active)]
  if (writer?.kind !== 'text' || painter?.kind !== 'art') throw new Error('Not installed.')

  const { TextEngine } = await import('../src/local-ai/writing/text-engine.ts')
  const text = new TextEngine({ modelsDir: home })
  endings.push(() => text.stop())
  await text.ensure(writer)
  const messages = [{ role: 'user', content: 'end the chapter in 200 words' }]
  const whole = await text.chat(writer, { messages })
  expect(whole.tokens).toBeGreaterThanOrEqual(200)
  const body = JSON.stringify({ messages, stream: true, max_tokens: 50, stream_options: { include_usage: true } })
  const streamed = await text.send('/v1/chat/completions', { method: 'POST', headers: text.auth(), body })
  const events = (await streamed.text()).match(/(?<=^data: )\{.*/gm)!.map(line => JSON.parse(line))
  const begun = events.map(event => event.choices[0]?.delta.content ?? '').join('')
  expect(whole.text.startsWith(begun)).toBe(true)
  expect(events.slice(-2)).toMatchObject([
    { choices: [{ finish_reason: 'length' }] },
    { usage: { completion_tokens: 50 } },
  ])
  expect(world.writerAsked()).toHaveLength(2)

  const { Engine } = await import('../src/local-ai/drawing/draw-engine.ts')
  const engine = new Engine({ modelsDir: home })
  const draw = async (prompt: string, seed: number) => (await engine.generate(painter, { prompt, seed })).pngBase64
  const pictures = [await draw('a pier', 1), await draw('a pier', 1), await draw('a pier', 2), await draw('a mill', 1)]
  expect(pictures.map(picture => pictures.indexOf(picture))).toEqual([0, 0, 2, 3])
  expect((await sharp(Buffer.from(pictures[0], 'base64')).stats()).channels[0].stdev).toBeGreaterThan(20)
  world.script(PAINTER, { broken: true })
  await expect(draw('a pier', 1)).rejects.toThrow('file is damaged')
})

test.each([true, false])('the voices speak with no network; set up beforehand: %s', async voices => {
  const { world } = await inWorld({ voices })
  const { VoicePack } = await import('../src/audio/voice/pack/pack.ts')
  const { VoiceEngine } = await import('../src/audio/voice/engine.ts')
  const pack = new VoicePack({ root: world.env.XA_VOICE_PACK, fetch: () => Promise.reject(new Error('No network.')) })
  expect(pack.status().installed).toBe(voices)
  if (!voices) await pack.install('gpu')
  const engine = new VoiceEngine({ python: pack.python, models: world.env.XA_VOICE_MODELS })
  endings.push(() => engine.stop())
  const { have } = await engine.request({ cmd: 'have', repos: ['hexgrad/Kokoro-82M'] })
  expect(have).toEqual({ 'hexgrad/Kokoro-82M': voices })
})
