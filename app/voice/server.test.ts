import { execFileSync, spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, expect, test, vi } from 'vitest'
import { wavInfo } from '../src/audio/sound/wav-blocks.ts'
import { VoiceEngine, type WireMessage } from '../src/audio/voice/engine.ts'

const here = (name: string) => fileURLToPath(new URL(name, import.meta.url))
/** The real server with tones for voices. */
const TONES = here('tests/tones.py')

const home = mkdtempSync(join(tmpdir(), 'server-'))
const log: string[] = []
const started: VoiceEngine[] = []

function engineOf(script?: string) {
  const logger = { log: (_level: string, _source: string, message: string) => void log.push(message) }
  const engine = new VoiceEngine({ python: 'python3', script, models: join(home, 'models'), logger })
  started.push(engine)
  return engine
}

afterAll(() => {
  for (const engine of started) engine.proc?.kill()
  rmSync(home, { recursive: true, force: true })
})

const file = (name: string) => join(home, `${name}.wav`)
const line = (id: string, text: string, voice: object = {}) => ({ id, text, voice, seed: 1, out: file(id) })
const speak = (items: object[], batch = 1) => ({ cmd: 'speak', engine: 'qwen', variant: 'base-1.7b', batch, items })

test('sound, passages and files come out right', () => {
  const output = execFileSync('python3', [here('tests/test_narrator.py')], { encoding: 'utf8', stdio: 'pipe' })
  // It tells of a part that this computer can't test.
  if (output) console.log(output.trim())
})

test('without models it says so, and goes on answering', async () => {
  const engine = engineOf()
  const [have, spoken, heard] = await Promise.allSettled([
    engine.request({ cmd: 'have', repos: ['hexgrad/Kokoro-82M'] }),
    engine.request({ cmd: 'speak', engine: 'kokoro', items: [line('none', 'Hello.', { name: 'af_heart' })] }),
    engine.request({ cmd: 'check', whisper: 'small', items: [] }),
  ])
  expect(have).toMatchObject({ value: { have: { 'hexgrad/Kokoro-82M': false } } })
  expect(spoken).toMatchObject({
    reason: { message: 'This voice’s model isn’t on this computer. Set it up in AI set-up › Voices, then try again.' },
  })
  expect(heard).toMatchObject({
    reason: { message: expect.stringMatching(/^The listening check’s model isn’t on/), code: 'no_model' },
  })
  expect(await engine.request({ cmd: 'unload', what: 'all' })).toMatchObject({ ok: true })
  const { proc } = engine
  engine.stop()
  await vi.waitFor(() => expect(proc?.exitCode).toBe(0), 10_000)
})

test('a batch that does not fit the card is spoken in smaller ones', async () => {
  const engine = engineOf(TONES)
  const events: WireMessage[] = []
  const voice = { fits: 2 }
  const items = ['One.', 'Two words.', 'Now three words.', 'Four words are here.', 'And these are five.']
  await engine.request(
    speak(
      items.map((text, n) => line(`b${n}`, text, voice)),
      8,
    ),
    event => events.push(event),
  )
  expect(events.filter(({ event }) => event === 'tight').map(({ fit, gpu }) => [fit, gpu])).toEqual([[2, null]])
  const pieces = events.filter(({ event }) => event === 'piece')
  expect(pieces.map(({ done }) => done)).toEqual([1, 2, 3, 4, 5])
  for (const { piece, secs } of pieces) expect(wavInfo(file(String(piece))).secs).toBeCloseTo(Number(secs), 2)
  expect(log).toContain('Batch of 5 did not fit')

  const alone = engine.request(speak([line('full', 'One.', { fits: 0 })]))
  await expect(alone).rejects.toMatchObject({ message: 'The graphics card ran out of memory.', memory: true })
})

test('a passage becomes a file for each sentence that is kept', async () => {
  const engine = engineOf(TONES)
  const parts = [
    { id: null, text: 'What came before is dropped.', out: null },
    { id: 'p1', text: 'She waited, and listened.', out: file('p1') },
    { id: 'p2', text: 'Nobody answered her from below.', out: file('p2') },
  ]
  const passage = { id: 'gp1', text: parts.map(({ text }) => text).join(' '), parts, voice: {}, seed: 1 }
  const pieces: unknown[] = []
  await engine.request(speak([passage]), ({ event, piece, flow, done }) => {
    if (event === 'piece') pieces.push([piece, flow, done])
  })
  expect(pieces).toEqual([
    ['p1', true, 1],
    ['p2', true, 2],
  ])
  const [first, second] = ['p1', 'p2'].map(id => wavInfo(file(id)).secs)
  expect(first).toBeCloseTo(1.7, 1)
  expect(second).toBeCloseTo(1.9, 1)

  // Nothing tells these apart, so each is spoken by itself.
  const joined = ['q1', 'q2'].map(id => ({ id, text: 'no stop here', out: file(id) }))
  pieces.length = 0
  await engine.request(speak([{ ...passage, text: 'no stop here no stop here', parts: joined }]), event => {
    if (event.event === 'piece') pieces.push([event.piece, event.flow, event.done])
  })
  expect(pieces).toEqual([
    ['q1', undefined, 1],
    ['q2', undefined, 2],
  ])
})

test('a cancel ends the command at work, and only that', async () => {
  const engine = engineOf(TONES)
  const slow = { secs: 0.2 }
  const lines = Array.from({ length: 50 }, (_, n) => line(`c${n}`, 'Slow.', slow))
  const first = engine.request(speak(lines), ({ done }) => {
    // Only once: a cancel names no command, so a late one would end the next.
    if (done === 1) engine.cancel()
  })
  const second = engine.request(speak([line('after', 'Next.')]))
  await expect(first).rejects.toMatchObject({ message: 'Stopped.', cancelled: true })
  await second
  expect(existsSync(file('after'))).toBe(true)
  const broken = engine.request(speak([line('x', 'Broken.', { fails: 'CUDA error: an illegal memory access' })]))
  await expect(broken).rejects.toThrow('The voice engine stopped unexpectedly. The graphics card ran out of memory.')
})

test('a cancel that names its command ends that one, wherever it stands, and lets the others finish', async () => {
  const engine = engineOf(TONES)
  const first = speak([line('n1', 'First.', { secs: 0.3 }), line('n2', 'Second.')])
  const [waits, unsent] = ['n3', 'n4'].map(id => speak([line(id, 'Never said.')]))
  const answers = Promise.allSettled([first, waits, unsent].map(order => engine.request(order)))
  engine.cancel(unsent)
  await engine.start()
  await new Promise(resolve => setTimeout(resolve, 50))
  engine.cancel(waits)
  expect(await answers).toMatchObject([
    { status: 'fulfilled' },
    { reason: { cancelled: true } },
    { reason: { cancelled: true } },
  ])
  expect(['n1', 'n2', 'n3', 'n4'].map(id => existsSync(file(id)))).toEqual([true, true, false, false])
})

test('a server whose suite is gone leaves, and its unfinished take with it', async () => {
  const server = spawn('python3', ['-u', TONES, '--models', join(home, 'models')], { stdio: 'pipe' })
  const gone = new Promise(resolve => server.on('exit', resolve))
  const said: string[] = []
  server.stdout.setEncoding('utf8').on('data', (text: string) => said.push(text))
  server.stdin.write(`not JSON\n${JSON.stringify({ ...speak([line('orphan', 'Late.', { secs: 60 })]), id: 1 })}\n`)
  await vi.waitFor(() => expect(said.join('')).toContain('"status"'), 20_000)
  server.stdin.end()
  expect(await gone).toBe(0)
  expect(readdirSync(home).filter(name => name.startsWith('orphan'))).toEqual([])
})
