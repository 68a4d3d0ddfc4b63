import { chmodSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { writerFolder } from '../../../stand-ins/engines/llama-server.ts'
import { insideEngines } from '../../../stand-ins/engines/llama-server-inside.ts'
import { stopped } from '../../common/errors.ts'
import { hooks, TRIP_MESSAGE } from '../computer/guard.ts'
import { type SpawnEngine, spawnEngine } from '../programs/engine-run.ts'
import { LocalAiError } from '../service/failures.ts'
import type { MemoryReading } from '../types.ts'
import { socketFetch } from './engine-http.ts'
import { serve } from './serve.ts'
import { checkWriting, stillHolds } from './text-check.ts'
import { TextEngine } from './text-engine.ts'
import type { TextEngineOptions } from './text-types.ts'

const plenty: MemoryReading = { totalGB: 32, availableGB: 28, pressure: 'ok', freePct: null }
const scarce: MemoryReading = { ...plenty, availableGB: 1 }

let folder: ReturnType<typeof writerFolder>
let inside: ReturnType<typeof insideEngines>
let engine: TextEngine
/** What the engine's driver told, in order. */
let told: string[]

/** With engines inside this process, or as the child processes that they really are. */
function driver(options: Partial<TextEngineOptions> = {}) {
  const made = new TextEngine({ platform: 'linux', arch: 'x64', ...folder, spawn: inside.spawn, ...options })
  told = []
  made.on('state', ({ state }) => told.push(state))
  made.on('fallback', ({ how, why, layers }) => told.push(['fallback', how, layers, why].filter(Boolean).join(' ')))
  made.on('guard', trouble => told.push('refused' in trouble ? 'refused' : 'tripped'))
  made.on('gpu-failed', ({ detail }) => told.push(`gpu-failed ${detail}`))
  made.on('crashed', ({ gpu }) => told.push(`crashed ${gpu}`))
  return made
}

beforeEach(() => {
  hooks.reader = () => plenty
  folder = writerFolder()
  inside = insideEngines()
  engine = driver()
})

afterEach(async () => {
  await engine.stop()
  hooks.reader = null
  folder.remove()
  vi.unstubAllEnvs()
})

const ask = (content: string, more = {}) => ({ messages: [{ role: 'user', content }], ...more })
const runs = () => [...inside.runs, ...folder.runs()]
const launches = () =>
  runs().map(({ variant, args }) =>
    `${variant.split('-').at(-1)} ${args.slice(args.indexOf('-lv') + 2, -2).join(' ')}`.trim(),
  )

/** Resolves once so many engines have begun to load. */
const begun = (count: number) => vi.waitFor(() => expect(runs()).toHaveLength(count), { timeout: 20_000 })

/** Resolves once the engine is in this state. */
const until = (state: string) =>
  new Promise<void>(resolve => {
    const look = (now: { state: string }) => {
      if (now.state !== state) return
      engine.off('state', look)
      resolve()
    }
    engine.on('state', look)
  })

test('two requests share one load, and the writer answers', async () => {
  engine = driver({ spawn: undefined })
  const writer = folder.writer('a', { ms: 50 })
  await Promise.all([engine.ensure(writer), engine.ensure(writer)])
  expect(launches()).toEqual(['vulkan --fit on'])
  expect(engine.status()).toEqual({ state: 'ready', model: 'a', variant: 'linux-x64-vulkan' })
  expect(await engine.chat(writer, ask('say <think>plan</think>Hello'))).toMatchObject({ text: 'Hello', tokens: 1 })
  expect((await engine.chat(writer, ask('say <|channel>thought\nhm<channel|> Hi <THINK>x</THINK>'))).text).toBe('Hi')
  expect(engine.state).toBe('ready')
  await engine.ensure(writer)
  expect(runs()).toHaveLength(1)
})

test('the engine gets its key in its environment alone, and nothing else of the suite', async () => {
  engine = driver({ spawn: undefined })
  vi.stubEnv('QUILLANE_SECRET', 'do not tell')
  const writer = folder.writer('a')
  await engine.ensure(writer)
  const [{ env, args }] = runs() as [ReturnType<typeof runs>[0]]
  const key = env.LLAMA_API_KEY!
  expect(key).toMatch(/^[0-9a-f]{48}$/)
  expect(JSON.stringify(env)).not.toContain('do not tell')
  const files = readdirSync(folder.modelsDir, { recursive: true, encoding: 'utf8' })
    .filter(name => name.includes('.'))
    .map(name => readFileSync(join(folder.modelsDir, name), 'utf8'))
  expect([...args, ...engine.log, ...files, JSON.stringify(engine)].join('\n')).not.toContain(key)
  const path = '/v1/chat/completions'
  expect((await socketFetch(engine.socketPath, path, { method: 'POST', body: '{}' })).status).toBe(401)
  await engine.stop()
  await engine.ensure(writer)
  expect(runs()[1]!.env.LLAMA_API_KEY).not.toBe(key)
})

test('a newer writer takes the place of one that still loads', async () => {
  const first = engine.ensure(folder.writer('a', { ms: 60_000 }))
  const lost = expect(first).rejects.toMatchObject({
    code: 'stopped',
    cancelled: true,
    message: 'The writing model was stopped while it loaded. Try again.',
  })
  await begun(1)
  const b = folder.writer('b')
  const second = engine.ensure(b)
  expect(engine.ensure(b)).toBe(second)
  await Promise.all([lost, second])
  expect(engine.status()).toMatchObject({ state: 'ready', model: 'b' })
  expect(runs().map(run => run.beside)).toEqual([0, 0])
})

test('a picture reader is loaded when a picture is to be read, and serves plain requests too', async () => {
  const plain = folder.writer('a', { ms: 500 })
  const seeing = { ...plain, _mmproj: 'llm/a.gguf' }
  const first = engine.ensure(plain)
  const lost = expect(first).rejects.toMatchObject({ cancelled: true })
  await begun(1)
  const load = engine.ensure(seeing)
  expect(engine.ensure(plain)).toBe(load)
  await Promise.all([lost, load])
  await engine.ensure(plain)
  expect(launches()).toEqual(['vulkan --fit on', 'vulkan --fit on --mmproj llm/a.gguf'])
})

test('a port that another program was quicker to take is no failure of the card', async () => {
  engine.on('state', () => told.length === 3 && folder.writer('a'))
  await engine.ensure(folder.writer('a', { says: ['couldn’t bind HTTP server socket'], exit: 1 }))
  expect(launches()).toEqual(['vulkan --fit on', 'vulkan --fit on'])
  expect(told).toEqual(['stopped', 'starting', 'stopped', 'stopped', 'starting', 'ready'])
})

test('a full card takes half the writer, then none of it', async () => {
  const full = { says: ['ggml_vulkan: ErrorOutOfDeviceMemory', 'a', 'b', 'c', 'd', 'e'], exit: 1 }
  await engine.ensure(folder.writer('a', { card: full }, { memoryGB: 6.5 }))
  expect(launches()).toEqual(['vulkan --fit on', 'vulkan -ngl 20'])
  expect(told).toEqual(['stopped', 'starting', 'stopped', 'fallback layers 20', 'stopped', 'starting', 'ready'])
  await engine.ensure(folder.writer('b', { card: full, half: full }))
  expect(launches().slice(2)).toEqual(['vulkan --fit on', 'vulkan -ngl 12', 'cpu'])
  expect(told).not.toContain('gpu-failed')
  await expect(engine.ensure(folder.writer('c', full))).rejects.toMatchObject({
    code: 'load',
    message: 'There is not enough memory to load this writing model. Close other apps, or choose a smaller model.',
  })
  expect(engine.state).toBe('error')
})

test('a card that fails leaves the writer to the processor', async () => {
  await engine.ensure(folder.writer('a', { card: { exit: 134 } }))
  expect(told.slice(3)).toEqual([
    'fallback cpu gpu-error',
    'stopped',
    'starting',
    'ready',
    'gpu-failed crash (exit 134)',
  ])
  vi.stubEnv('XANDREL_MANGA_SIMULATE_GPU', 'gpu-crash')
  await engine.ensure(folder.writer('b'))
  expect(told).toContain('gpu-failed error (exit 1)')
  expect(engine.onGpu).toBe(false)
  const other = writerFolder(['linux-x64-vulkan'])
  try {
    const alone = driver({ ...other })
    await alone.ensure(other.writer('a'))
    await alone.stop()
    const { args, env } = inside.runs.at(-1)!
    expect(args.join(' ')).toContain('-lv 4 --device none -t')
    expect(env.GGML_VK_VISIBLE_DEVICES).toBe('-1')
  } finally {
    other.remove()
  }
})

test('a broken model file is told as that, and the card is not blamed', async () => {
  await expect(engine.ensure(folder.writer('a', { broken: true }))).rejects.toMatchObject({
    message: 'This writer’s file is damaged. Remove the writer in AI set-up, then download it again.',
    diag: expect.stringMatching(/^error loading model: .* corrupted or incomplete$/),
  })
  expect(launches()).toEqual(['vulkan --fit on', 'cpu'])
  expect(told.filter(word => word.startsWith('gpu-failed'))).toEqual([])
})

const CRASH = { exit: 'SIGSEGV' }
/** Room for a writer on the card, not for one on the processor. */
const LITTLE = { ...plenty, availableGB: 8 }

test('when the card fails and the processor has no room, the card is told; a broken file is told as that', async () => {
  hooks.reader = () => LITTLE
  const large = { memoryGB: 10 }
  await expect(engine.ensure(folder.writer('a', { card: CRASH }, large))).rejects.toMatchObject({ code: 'memory' })
  expect(told.splice(0).slice(-3)).toEqual(['gpu-failed crash (exit SIGSEGV)', 'refused', 'error'])
  await expect(engine.ensure(folder.writer('b', { broken: true }, large))).rejects.toThrow(/file is damaged/)
  expect(told.filter(word => /gpu-failed|refused/.test(word))).toEqual([])
})

test('a load that the system ended for want of memory is told as that, and the card is not blamed', async () => {
  const killed = expect(engine.ensure(folder.writer('a', { card: { exit: 'SIGKILL' } }))).rejects
  await killed.toMatchObject({ code: 'memory', message: expect.stringMatching(/^The system ended the writing engine/) })
  expect([launches(), told.filter(word => /gpu-failed|fallback/.test(word))]).toEqual([['vulkan --fit on'], []])
})

test('an answer is lost with its engine, whatever still holds the connection', async () => {
  // Without this variable a copy of the crashed engine keeps everything open for seconds.
  const spawn: SpawnEngine = (program, args, { cwd, env }) =>
    spawnEngine(program, args, { cwd, env: { ...env, GGML_NO_BACKTRACE: '' } })
  engine = driver({ spawn })
  const writer = folder.writer('a')
  await engine.ensure(writer)
  const began = performance.now()
  await expect(engine.chat(writer, ask('end SIGABRT'))).rejects.toThrow('The writing engine closed the connection.')
  expect(performance.now() - began).toBeLessThan(5_000)
  expect(runs()).toHaveLength(2)
})

test('the engine keeps no past prompts, and holds the writer to JSON when that is asked for', async () => {
  const writer = folder.writer('a')
  await engine.ensure(writer)
  expect(engine.log.join('\n')).toMatch(/prompt cache is disabled[\s\S]*context checkpoints are enabled, at most 1$/m)
  expect(JSON.parse((await engine.chat(writer, ask('A question.', { json: true }))).text)).toEqual({})
})

test.each([
  ['version: 12999 (5f2b0c11)', true],
  ['version: 0.9.1 (build 9120, commit 5f2b0c11)', true],
  ['version: 13000 (5f2b0c11)', false],
  ['version: 0 (unknown)', false],
])('an engine that says “%s” is older than needed: %s', async (detail, older) => {
  const machine = { platform: 'linux', arch: 'x64', resourcesDir: folder.resourcesDir }
  const { check } = await checkWriting(machine, true, async () => ({ works: true, detail, timedOut: false }))
  expect([check.works, 'older' in check]).toEqual([true, older])
})

test('a writer that can’t be loaded is told in words', async () => {
  engine = driver({ spawn: undefined })
  engine.useCompute({ mode: 'cpu', env: {} })
  const broken = folder.writer('a', { says: ['error: no such thing', 'exiting'], exit: 1 })
  await expect(engine.ensure(broken)).rejects.toMatchObject({
    code: 'load',
    message: 'The writing model could not be loaded. Details are in Help › Show Log Folder.',
    diag: 'error: no such thing exiting',
  })
  expect(launches()).toEqual(['cpu'])
  const exe = engine.chosen!.exe
  chmodSync(exe, 0o644)
  await expect(engine.ensure(broken)).rejects.toMatchObject({
    code: 'spawn',
    message: expect.stringMatching(/^The writing engine could not be started \(EACCES\)\./),
  })
  rmSync(exe)
  await expect(engine.ensure(broken)).rejects.toMatchObject({
    code: 'spawn',
    message: expect.stringContaining('ENOENT'),
  })
  const none = driver({ resourcesDir: null, platform: 'linux', arch: 's390x' })
  await expect(none.ensure(broken)).rejects.toMatchObject({ code: 'engine', diag: 'no engine build found' })
})

test('too little memory starts nothing, and running out of it ends the engine', async () => {
  const writer = folder.writer('a')
  hooks.reader = () => scarce
  await expect(engine.ensure(writer)).rejects.toMatchObject({
    code: 'memory',
    message: expect.stringMatching(
      /^Not enough free memory to load this writing model right now: it needs about 2 GB\./,
    ),
  })
  expect(told).toEqual(['stopped', 'refused', 'error'])
  expect(runs()).toEqual([])

  hooks.reader = () => plenty
  await engine.ensure(writer)
  const answer = engine.chat(writer, ask('wait 60000'))
  hooks.reader = () => scarce
  await expect(answer).rejects.toMatchObject({ code: 'memory', message: TRIP_MESSAGE })
  if (engine.state !== 'error') await until('error')
  expect(told.filter(word => word !== 'ready').slice(-2)).toEqual(['tripped', 'error'])

  hooks.reader = () => plenty
  const load = engine.ensure(folder.writer('b', { ms: 60_000 }))
  const lost = expect(load).rejects.toMatchObject({ code: 'memory', message: TRIP_MESSAGE })
  await until('starting')
  hooks.reader = () => scarce
  await lost
  expect(told.filter(word => word.startsWith('fallback'))).toEqual([])
  expect(engine.tripped).toEqual({ availableGB: 1, pressure: 'ok' })
})

test('every stop waits until the engine is gone, also one that ignores it', async () => {
  engine = driver({ spawn: undefined })
  await engine.ensure(folder.writer('a', { ignoresStop: true }))
  const { pid } = engine.proc!
  void engine.stop()
  expect(engine.proc).toBe(null)
  const alive = () => existsSync(`/proc/${pid}/cmdline`) && readFileSync(`/proc/${pid}/cmdline`, 'utf8') !== ''
  hooks.reader = () => {
    // The memory is judged only when the old engine has given back its own.
    expect(alive()).toBe(false)
    return plenty
  }
  await engine.ensure(folder.writer('b'))
  expect(runs().map(run => run.beside)).toEqual([0, 0])
})

test('a load whose engine died does not disturb a newer one', async () => {
  const first = engine.ensure(folder.writer('a', { card: { ms: 50, exit: 134 } }))
  const lost = expect(first).rejects.toMatchObject({ cancelled: true })
  await until('starting')
  const { proc } = engine
  await new Promise(resolve => proc!.once('exit', resolve))
  await Promise.all([lost, engine.ensure(folder.writer('b'))])
  expect(runs().map(run => run.args.find(arg => arg.endsWith('.gguf')))).toEqual(['llm/a.gguf', 'llm/b.gguf'])
  expect(told.filter(word => word.startsWith('gpu-failed'))).toEqual([])
})

test('a crash on the card costs no answer, however many were being written', async () => {
  const writer = folder.writer('a')
  await engine.ensure(writer)
  const answers = [1, 2, 3].map(() => engine.chat(writer, ask('say once more')))
  const waiting = Promise.allSettled([1, 2].map(() => engine.chat(writer, ask('wait 60000'))))
  await Promise.all(answers)
  engine.proc!.kill('SIGSEGV')
  await until('starting')
  await until('busy')
  expect(launches()).toEqual(['vulkan --fit on', 'cpu'])
  expect(told).toContain('gpu-failed crash (exit SIGSEGV)')
  expect(engine.cancel()).toBe(true)
  const stopped = { reason: { cancelled: true, message: 'Stopped.' } }
  expect(await waiting).toMatchObject([stopped, stopped])
  expect(engine.cancel()).toBe(false)
  // One that ends the engine each time is asked twice.
  await expect(engine.chat(writer, ask('end 139'))).rejects.toMatchObject({ code: 'chat' })
  expect(told.filter(word => word === 'crashed false')).toHaveLength(1)
})

test('a question that ends the engine each time costs those behind it no answer', async () => {
  const writer = folder.writer('a')
  await engine.ensure(writer)
  const answers = ['end 139', 'end 139', 'say yes', 'say no'].map(order => engine.chat(writer, ask(order)))
  expect(await Promise.allSettled(answers)).toMatchObject([
    { reason: { code: 'chat' } },
    { reason: { code: 'chat' } },
    { value: { text: 'yes' } },
    { value: { text: 'no' } },
  ])
})

test('an engine that the system ended for want of memory is no fault of the card', async () => {
  const writer = folder.writer('a')
  await engine.ensure(writer)
  const answer = engine.chat(writer, ask('wait 60000'))
  engine.proc!.kill('SIGKILL')
  await until('starting')
  await until('busy')
  expect(launches()).toEqual(['vulkan --fit on', 'vulkan --fit on'])
  expect(told.filter(word => word.startsWith('gpu-failed'))).toEqual([])
  engine.cancel()
  await expect(answer).rejects.toMatchObject({ cancelled: true })
})

const REFUSED =
  'The writing model couldn’t take this request. Ask again; if it happens each time, choose another writer in AI set-up.'

test('answers of any form end in words', async () => {
  const writer = folder.writer('a')
  await engine.ensure(writer)
  const choice = (more: object) => `raw 200 ${JSON.stringify({ choices: [more] })}`
  const cases: [string, object][] = [
    [
      'raw 400 {"error":{"message":"Conversation roles must alternate"}}',
      { code: 'chat', refused: true, message: REFUSED, diag: 'Conversation roles must alternate' },
    ],
    // Asked twice.
    ['raw 500 <html>', { code: 'chat', message: REFUSED }],
    ['あ'.repeat(9_000), { refused: true, message: 'This request is longer than this writer can read at once.' }],
    [choice({ finish_reason: 'length', message: { content: ' ' } }), { code: 'empty' }],
    [choice({ message: { content: '', reasoning_content: 'hm' } }), { code: 'empty' }],
    ['drop', { code: 'chat', message: 'The writing engine closed the connection.' }],
  ]
  for (const [order, error] of cases) await expect(engine.chat(writer, ask(order))).rejects.toMatchObject(error)
  for (const body of ['nonsense', 'null', '[]', '{"choices":7}', '{"choices":[null]}', '{"choices":[{"message":[]}]}'])
    expect(await engine.chat(writer, ask(`raw 200 ${body}`))).toMatchObject({ text: '', tokens: 0 })
  expect(await engine.chat(writer, ask(choice({ message: { content: '<think>only</think>' } })))).toMatchObject({
    text: '',
  })
  // A broken character is gone the second time.
  expect(await engine.chat(writer, ask('break Yes.'))).toMatchObject({ text: 'Yes.' })
  expect(runs()).toHaveLength(1)
  expect(engine.status()).toMatchObject({ state: 'ready' })
  await engine.stop()
  await expect(engine.chat(writer, ask('say hi'))).rejects.toMatchObject({ code: 'chat' })
  expect(engine.state).toBe('stopped')
})

const untilAborted = (signal: AbortSignal) =>
  new Promise((_, reject) => signal.addEventListener('abort', () => reject(stopped())))

test('whole answers are cancelled, a stream goes on until its own Stop or the engine’s end', async () => {
  const writer = folder.writer('a')
  await engine.ensure(writer)
  const streamed = serve(engine, writer, signal => untilAborted(signal))
  const whole = engine.chat(writer, ask('say hi'))
  expect(engine.cancel()).toBe(true)
  await expect(whole).rejects.toMatchObject({ cancelled: true })
  expect([engine.busy, engine.cancel()]).toEqual([1, false])
  const end = expect(streamed).rejects.toMatchObject({ cancelled: true })
  await engine.stop()
  await end
})

test('an answer that takes too long is stopped, the engine is not', async () => {
  engine = driver({ spawn: undefined })
  const writer = folder.writer('a')
  await engine.ensure(writer)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    const slow = expect(engine.chat(writer, ask('wait 60000'))).rejects.toMatchObject({
      code: 'timeout',
      timedOut: true,
    })
    vi.advanceTimersByTime(5 * 60_000)
    await slow
    expect(engine.state).toBe('ready')
    vi.advanceTimersByTime(engine.keepMinutes * 60_000 - 1)
    expect(engine.proc).not.toBe(null)
    vi.advanceTimersByTime(1)
    expect(engine.proc).toBe(null)
  } finally {
    vi.useRealTimers()
  }
  await until('stopped')
})

test('the time for an answer begins when those before it are written; a stuck engine is not left to the next', async () => {
  engine = driver({ spawn: undefined })
  const writer = folder.writer('a')
  await engine.ensure(writer)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let fail = (_: unknown) => {}
  const chapter = serve(engine, writer, () => new Promise((_, reject) => (fail = reject)))
  const chat = engine.chat(writer, ask('say yes'))
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  vi.useRealTimers()
  const { proc } = engine
  const failure = new LocalAiError('stalled', 'It stopped answering.')
  fail(failure)
  await expect(chapter).rejects.toBe(failure)
  expect((await chat).text).toBe('yes')
  expect([proc?.signalCode, runs().length]).toEqual(['SIGKILL', 2])
})

test('a new graphics decision stops an idle writer, never one that answers', async () => {
  const writer = folder.writer('a')
  expect(engine.useCompute({ mode: 'gpu', env: { GGML_VK_VISIBLE_DEVICES: '1' } })).toBe(true)
  await engine.ensure(writer)
  expect(runs()[0]!.env.GGML_VK_VISIBLE_DEVICES).toBe('1')
  expect(engine.useCompute({ mode: 'gpu', env: { GGML_VK_VISIBLE_DEVICES: '1' } })).toBe(false)
  const answer = engine.chat(writer, ask('wait 100'))
  expect(engine.useCompute({ mode: 'cpu', env: {} })).toBe(true)
  await answer
  expect(engine.proc).not.toBe(null)
  expect(engine.useCompute(null)).toBe(true)
  expect(engine.proc).toBe(null)
  const check = engine.check(true)
  engine.useCompute({ mode: 'cpu', env: {} })
  expect(await check).toMatchObject({ variant: 'linux-x64-cpu' })
})

test('a Mac’s engine listens on a socket that is gone afterwards', async () => {
  const mac = writerFolder(['darwin-universal'])
  const socketDir = mkdtempSync(join(tmpdir(), 's-'))
  try {
    engine = driver({ ...mac, platform: 'darwin', arch: 'arm64', socketDir })
    const writer = mac.writer('a', { card: { says: ['Insufficient Memory'], exit: 1 } })
    await engine.ensure(writer)
    expect(readdirSync(socketDir)).toHaveLength(1)
    expect(told).toContain('fallback cpu')
    expect((await engine.chat(writer, ask('say Hi'))).text).toBe('Hi')
    const gone = new AbortController()
    const request = socketFetch(engine.socketPath, '/v1/chat/completions', { method: 'POST', signal: gone.signal })
    gone.abort()
    await expect(request).rejects.toMatchObject({ name: 'AbortError', message: 'The operation was aborted.' })
    await engine.stop()
    expect(readdirSync(socketDir)).toEqual([])
  } finally {
    mac.remove()
    rmSync(socketDir, { recursive: true })
  }
})

test('a build that works is kept; a slow one gets a second, longer try', async () => {
  const limits: (number | undefined)[] = []
  const machine = { platform: 'linux', arch: 'x64', resourcesDir: folder.resourcesDir }
  const { check, build } = await checkWriting(machine, true, async ({ variant }, timeoutMs) => {
    limits.push(timeoutMs)
    return { works: false, detail: `${variant} no`, timedOut: variant.endsWith('vulkan') }
  })
  expect(limits).toEqual([undefined, 60_000, undefined])
  expect([check, build]).toMatchObject([
    {
      found: true,
      works: false,
      variant: 'linux-x64-cpu',
      detail: 'linux-x64-cpu no',
      tried: 'linux-x64-vulkan, linux-x64-cpu',
    },
    null,
  ])
  expect([stillHolds(check, check.at! + 59_999), stillHolds(check, check.at! + 60_000)]).toEqual([true, false])
  expect(await engine.check(false)).toMatchObject({ works: true, variant: 'linux-x64-cpu' })
  expect(await engine.check(true)).toMatchObject({ variant: 'linux-x64-cpu' })
  const nothing = await checkWriting({ ...machine, arch: 'ia32' }, true)
  expect(nothing.check).toEqual({ found: false, works: false, variant: '', detail: '' })
})
