import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { KOKORO } from '../../src/audio/voice/library.ts'
import { voiceHome, voicesInside } from './index.ts'
import { speakerOf } from './speakers.ts'

const home = voiceHome({})
afterAll(home.remove)

test('the voices can be told apart, and are heard again as what they said', async () => {
  const voices = voicesInside(home.models)
  const text = 'The old road wound through the valley.'
  const items = ['af_heart', 'am_michael', 'bf_emma'].map(name => ({
    id: name,
    text,
    voice: { name },
    out: join(home.home, `${name}.wav`),
  }))
  await voices.request({ cmd: 'speak', engine: 'kokoro', items })
  const heard = await voices.request({ cmd: 'check', items: items.map(({ id, out }) => ({ id, wav: out })) })
  const results = heard.results as { heard: string; pitch: number; secs: number; peak: number }[]
  expect(results.map(result => result.heard)).toEqual([text, text, text])
  const [heart, michael, emma] = results.map(({ pitch }) => pitch)
  expect(michael * 1.3).toBeLessThan(Math.min(heart, emma))
  for (const { secs, peak } of results) expect([secs > 1, secs < 5, peak < 0.9]).toEqual([true, true, true])
  const speakers = KOKORO.map(({ name }) => JSON.stringify(speakerOf({ name })))
  expect(new Set(speakers).size).toBeGreaterThan(20)
})

test('Chinese is spoken, not spelt out letter by letter', async () => {
  const voices = voicesInside(home.models)
  const out = join(home.home, 'chinese.wav')
  const item = { id: 'zh', text: '沒關係，我習慣了。陸承安沒有抬頭。', voice: { name: 'am_michael' }, out }
  await voices.request({ cmd: 'speak', engine: 'kokoro', items: [item] })
  const { results } = await voices.request({ cmd: 'check', items: [{ id: 'zh', wav: out }] })
  expect((results as { secs: number }[])[0].secs).toBeLessThan(7)
})

test('a model that was fetched is there', async () => {
  const voices = voicesInside(home.models)
  const have = () => voices.request({ cmd: 'have', repos: ['a/b'] })
  expect(await have()).toEqual({ have: { 'a/b': false } })
  const got: unknown[] = []
  await voices.request({ cmd: 'download', repo: 'a/b' }, event => got.push(event.got))
  expect(got).toHaveLength(10)
  expect(await have()).toEqual({ have: { 'a/b': true } })
  expect(existsSync(join(home.models, 'hub/models--a--b/snapshots'))).toBe(true)
})
