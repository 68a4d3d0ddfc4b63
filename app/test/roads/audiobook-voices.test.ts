// Voices in the real window: heard, designed and recorded, and then given to a book.

import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import type { BookRecord } from '../../src/audio/studio/types.ts'
import { readJson } from '../../src/common/files/json-file.ts'
import { converted } from '../books/index.ts'
import { type WholeSuite, wholeSuite } from '../person.ts'

const ROAD_MS = 90_000
const COMPUTER = { ramGB: 32, gpus: [{ name: 'RTX 4070', vendor: 'NVIDIA', vramGB: 12 }] }

let suite: WholeSuite

beforeAll(async () => {
  suite = await wholeSuite({
    signedIn: true,
    voices: true,
    prefs: { workspace: 'audio' },
    env: { QF_QA_VOICE_HW: JSON.stringify(COMPUTER) },
    microphone: join(import.meta.dirname, '../../resources/voices/everett.wav'),
  })
  suite.world.steerVoices({ tones: true })
}, 120_000)

afterEach(() => expect(suite.troubles()).toEqual([]))

afterAll(() => suite?.end())

const button = (name: string | RegExp) => suite.audio.getByRole('button', { name, exact: true })
const voiceCard = (name: string) => suite.audio.getByRole('region', { name, exact: true })
const inPage = async (script: string) => (await suite.frame('audio')).evaluate(script)

async function hears(press: { click(): Promise<void> }) {
  await inPage('A.stop()')
  await press.click()
  await expect.poll(() => inPage('!A.player.paused && A.player.currentTime > 0'), { timeout: 30_000 }).toBe(true)
}

async function newVoice(way: string) {
  await button('New voice').click()
  await suite.audio.getByRole('menuitem', { name: way }).click()
}

test('a narrator’s sample is heard, and a voice designed', { timeout: ROAD_MS }, async () => {
  const { audio, shell } = suite
  await shell.getByRole('button', { name: 'Voices', exact: true }).click()
  await audio.getByRole('tab', { name: 'Quillane voices' }).click()
  await hears(voiceCard('Everett').getByRole('button', { name: 'Play' }))

  await newVoice('Design a voice by describing it')
  await button('Download').click()
  await button('Old sea captain').click()
  await button('Make three takes').click()
  await hears(button('Take 2'))
  await audio.getByRole('group', { name: 'Take 2' }).getByRole('radio', { name: 'Keep' }).check()
  await audio.getByRole('textbox', { name: 'Name' }).fill('Captain Rourke')
  await button('Keep this voice').click()
  await hears(voiceCard('Captain Rourke').getByRole('button', { name: 'Play' }))
})

test('a voice is made from the microphone, which is let go afterwards', { timeout: ROAD_MS }, async () => {
  const { audio } = suite
  await inPage(`{
    const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async wish => (globalThis.microphone = await ask(wish))
  }`)
  await newVoice('Record my own voice')
  await button('Start recording').click()
  await audio
    .getByRole('timer')
    .getByText(/^([89]|\d\d) s$/)
    .waitFor()
  expect(await inPage('microphone.active')).toBe(true)
  await button('Stop').click()
  await audio.getByText(/^Recorded \d+ s$/).waitFor()
  expect(await inPage('microphone.active')).toBe(false)
  await audio.getByRole('textbox', { name: 'Name' }).fill('Ada')
  await audio.getByRole('checkbox', { name: /^This is my voice/ }).check()
  await button('Make the voice').click()
  await hears(voiceCard('Ada').getByRole('button', { name: 'Play' }))
})

test('a book gets its narrator, its characters and a name to say', { timeout: ROAD_MS }, async () => {
  const { audio, shell } = suite
  const file = join(suite.folder, 'salt.epub')
  writeFileSync(file, converted())
  await shell.getByRole('button', { name: 'Home', exact: true }).click()
  await suite.drop(shell.getByRole('textbox', { name: /^Add a manuscript/ }), file)
  await button(/^Make the audiobook/).click()
  await audio.getByRole('tab', { name: 'Voices' }).click()

  await audio.getByRole('combobox', { name: 'Voice engine' }).selectOption('qwen-1.7b')
  await audio.getByText('This book now reads with Qwen3-TTS.').waitFor()
  await audio.getByRole('combobox', { name: 'Narrator' }).selectOption({ label: 'Captain Rourke' })
  await hears(button('Hear this voice'))
  await button('A full cast').click()
  await audio.getByText(/^\d+ found · all use a group voice for now$/).waitFor()

  await button('Say it right').click()
  await audio.getByRole('textbox', { name: 'Written' }).fill('Osric')
  await audio.getByRole('textbox', { name: 'Said like' }).fill('OZ-rick')
  await suite.window.keyboard.press('Enter')
  await hears(audio.getByRole('group', { name: 'Osric' }).getByRole('button', { name: 'Hear it' }))

  const projects = join(suite.profile, 'audio/projects')
  const book = readJson(join(projects, readdirSync(projects)[0], 'project.json')) as BookRecord
  expect(book).toMatchObject({
    settings: { engine: 'qwen-1.7b', mode: 'cast', voices: { narrator: expect.stringMatching(/^my:/) } },
    pronounce: [{ written: 'Osric', spoken: 'OZ-rick' }],
  })
})
