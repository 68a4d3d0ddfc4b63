import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { inTime, sleep } from '../../../common/time.ts'
import { LocalAiError } from '../../../local-ai/service/failures.ts'
import type { ArtSummary, Drawn, LocalAi, WriterSummary, Written } from '../../../local-ai/service/types.ts'
import type { SiteReply } from '../../account/account-site.ts'
import type { Json } from '../../core/service-calls.ts'
import { readFailure } from './failure.ts'
import { Relay } from './relay.ts'
import type { Served } from './serve.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)
const reply = (json: Json | null = {}, status = 200): SiteReply => ({ status, json })
const WRITTEN = {
  content: 'The end.',
  finish_reason: 'stop',
  usage: { prompt_tokens: 9, completion_tokens: 2 },
} as Written
const DRAWN = { ok: true, pngBase64: 'iVBOR', width: 2, height: 3 } as Drawn

/** A word every 0.7 s for a minute. */
const writesSlowly: LocalAi['complete'] = async (_request, { onText, signal } = {}) => {
  for (let words = 1; words < 85; words++) {
    await sleep(700, signal)
    onText?.('word '.repeat(words))
  }
  return WRITTEN
}

type Action = 'next' | 'progress' | 'answer' | 'give_up' | 'hello' | 'picture'

/** A running relay on the route 'local', with a scripted site and Local AI. Its first check-in is half a second away. */
function started(...requests: Json[]) {
  const began = performance.now()
  const calls: { action: string; body: Json; at: number }[] = []
  const site: Partial<Record<Action, () => SiteReply | Promise<SiteReply>>> = {
    next: () => reply({ request: requests.shift() }),
  }
  const has = {
    writer: { id: 'wren', label: 'Wren', ctx: 8192 } as WriterSummary | null,
    art: null as ArtSummary | null,
    recording: false,
    sharing: true,
  }
  const localAi = {
    activeSummary: () => has.writer,
    artSummary: () => has.art,
    complete: vi.fn<LocalAi['complete']>(async () => WRITTEN),
    draw: vi.fn<LocalAi['draw']>(async () => DRAWN),
  }
  const relay = new Relay({
    async api(path, { body, timeoutMs = 30_000 }) {
      const action = (path.includes('art.php?action=answer') ? 'picture' : path.split('=')[1]) as Action
      const { app_id, ...rest } = body as Json
      expect(app_id).toBe('mine')
      calls.push({ action, body: rest, at: (performance.now() - began) / 1000 })
      return inTime(site[action]?.() ?? reply(), timeoutMs, () => reply(null, 0))
    },
    ...{ localAi, appId: 'mine', version: '1.0.10', build: 'linux', logger: { log() {} } },
    gpuBusy: () => has.recording,
    sharesProblems: () => has.sharing,
  })
  const served: Served[] = []
  relay.on('served', record => served.push(record))
  relay.route = 'local'
  relay.start()
  const of = (action: Action) => calls.filter(call => call.action === action)
  const times = (action: Action) => of(action).map(({ at }) => at)
  const gaps = (action: Action) => times(action).flatMap((at, n, all) => (n ? +(at - all[n - 1]).toFixed(2) : []))
  return {
    relay,
    site,
    has,
    localAi,
    served,
    times,
    gaps,
    bodies: (action: Action) => of(action).map(({ body }) => body),
  }
}

const CHAPTER = { id: 7, job_type: 'chapter', payload: { messages: [] } }

test('a chapter: the text so far at most every 2.5 s, the answer, and the next check-in at once', async () => {
  const { localAi, bodies, gaps, times, served } = started(CHAPTER)
  localAi.complete.mockImplementation(writesSlowly)
  await pass(60)
  expect(bodies('progress').slice(0, 2)).toEqual([
    { id: 7, text: 'word ' },
    { id: 7, text: 'word '.repeat(5) },
  ])
  expect(Math.min(...gaps('progress'))).toBeGreaterThanOrEqual(2.5)
  expect(bodies('answer')).toEqual([{ id: 7, ...WRITTEN }])
  expect(times('next')[1]).toBeCloseTo(times('answer')[0] + 0.05)
  expect(served).toMatchObject([{ jobType: 'chapter', tokens: 2, promptTokens: 9, seconds: 59, why: '' }])
})

test('before the first words the site hears how far the writer is, and a heartbeat in silence', async () => {
  const { localAi, bodies, times } = started(CHAPTER)
  localAi.complete.mockImplementation(async (_request, { onReading } = {}) => {
    for (const reading of [{ loading: true as const }, { processed: 1, total: 3 }, { processed: 2, total: 3 }]) {
      onReading?.(reading)
      await sleep(6000)
    }
    await sleep(10_000)
    return WRITTEN
  })
  await pass(30)
  expect(times('progress')).toEqual([0.5, 12.5, 20.5])
  const reading = { id: 7, reading: 66, phase: 'reading' }
  expect(bodies('progress')).toEqual([{ id: 7, reading: 0, phase: 'loading' }, reading, reading])
})

test('no late progress overtakes the answer', async () => {
  const { localAi, site, times } = started(CHAPTER)
  site.progress = () => sleep(5000).then(() => reply())
  localAi.complete.mockImplementation(async (_request, { onText } = {}) => {
    onText?.('The')
    return WRITTEN
  })
  await pass(6)
  expect(times('answer')).toEqual([5.5])
})

test.each<[string, (suite: ReturnType<typeof started>) => unknown, number, string]>([
  ['the site', ({ site }) => (site.progress = () => reply({ wanted: false })), 0, 'site'],
  ['the page', ({ relay }) => relay.stopCurrent(), 1, 'author'],
  ['a sign-out', ({ relay }) => relay.stop(), 1, 'author'],
  ['the page and a quit', ({ relay }) => [relay.stopCurrent(), relay.stop(), relay.stop()], 1, 'author'],
])('stopped by %s: no failure, and never two give-ups', async (_who, stop, giveUps, why) => {
  const suite = started(CHAPTER)
  const busy = vi.fn()
  suite.relay.on('busy', busy)
  suite.localAi.complete.mockImplementation(writesSlowly)
  await pass(5)
  stop(suite)
  await pass(5)
  expect([suite.bodies('give_up').length, suite.bodies('answer'), suite.relay.current]).toEqual([giveUps, [], null])
  expect(suite.served).toMatchObject([{ stopped: true, failed: false, why }])
  expect(busy.mock.calls).toEqual([[{ id: 7, jobType: 'chapter' }], [null]])
})

test('a request that arrives after the stop is handed back unserved', async () => {
  const { relay, site, localAi, bodies } = started()
  site.next = () => sleep(1000).then(() => reply({ request: CHAPTER }))
  await pass(1)
  await relay.stop()
  await pass(600)
  expect([bodies('give_up'), bodies('next').length, localAi.complete.mock.calls]).toEqual([[{ id: 7 }], 1, []])
})

const DROPPED = 'Local AI wrote an answer, but the connection dropped before it reached the site. Ask again.'

test.each([
  [[503, 0, 200], [2, 5], ''],
  [[408, 429, 200], [2, 5], ''],
  [[404], [0], DROPPED],
  [Array(7).fill(503), [2, 5, 10, 20, 30, 45, 0], DROPPED],
])('an answer that meets %j', async (statuses, waits, error) => {
  const { site, bodies, gaps, served } = started(CHAPTER)
  const left = [...statuses]
  site.answer = () => reply(null, left.shift() ?? 200)
  await pass(200)
  expect([gaps('answer'), bodies('answer').at(-1)?.error ?? '']).toEqual([waits, error])
  expect(served).toMatchObject([{ notDelivered: !!error, why: error && 'not_sent' }])
})

test('a failure reaches the site as its sentence, with nothing of the person in it', async () => {
  const { relay, localAi, bodies, served } = started({ id: 'a', payload: { kind: 'image' } })
  const sentence = 'There still isn’t enough free memory to draw this picture.'
  const stops: unknown[] = []
  relay.on('memory-stop', stop => {
    stops.push(stop)
    throw new Error('A listener that fails.')
  })
  localAi.draw.mockRejectedValue(new LocalAiError('cannot draw', sentence, { diag: '/home/ada/x '.repeat(50) }))
  await pass(1)
  expect(bodies('answer')).toEqual([{ id: 'a', error: sentence, diag: '/home/[user]/x '.repeat(50).slice(0, 400) }])
  expect([stops, served[0].why]).toEqual([[{ message: sentence, art: true }], 'memory'])
})

test('whoever shares no problems has only the sentence sent', async () => {
  const { has, localAi, bodies } = started(CHAPTER)
  has.sharing = false
  localAi.complete.mockRejectedValue(new LocalAiError('empty', 'It said nothing.', { diag: 'max 90 tokens' }))
  await pass(1)
  expect(bodies('answer')).toEqual([{ id: 7, error: 'It said nothing.' }])
})

test.each([
  [new LocalAiError('too long', 'It is long.'), 'too_long'],
  [new LocalAiError('empty', 'The engine said nothing.'), 'refused'],
  [Object.assign(new Error('read failed'), { code: 'ECONNRESET' }), 'engine'],
  [null, 'other'],
])('%s counts as %s', (error, kind) => expect(readFailure(error).kind).toBe(kind))

test('a picture is delivered on a slow line, and the site’s refusal of it told as a failure', async () => {
  const { site, bodies } = started({ id: 1, job_type: 'image' })
  site.picture = () => sleep(100_000).then(() => reply({ success: false, error: 'x'.repeat(500) }))
  await pass(101)
  expect(bodies('picture')).toEqual([{ id: 1, png_base64: 'iVBOR', width: 2, height: 3 }])
  expect(bodies('answer')).toEqual([{ id: 1, error: 'x'.repeat(300) }])
})

test('while an audiobook records only housekeeping is handed back, for 90 s', async () => {
  const asked = [
    { ...CHAPTER, job_type: 'Consistency_check' },
    { id: 8, job_type: 'index', payload: { kind: 'image' } },
  ]
  const { has, bodies, gaps, served } = started(...asked, CHAPTER)
  has.recording = true
  await pass(91)
  expect([bodies('give_up'), gaps('next')[0]]).toEqual([[{ id: 7 }], 90])
  expect(served.map(({ jobType }) => jobType)).toEqual(['index', 'chapter'])
})

test('check-ins back off while they fail, and go on after anything', async () => {
  const { relay, site, gaps, bodies, localAi } = started()
  const unpaired = vi.fn()
  relay.on('unpaired', unpaired)
  const answers = [0, 500, 401, 403, 0, 0, 404].map(status => reply(null, status))
  answers.push(
    ...[7, [], { job_type: 'chapter' }, { id: 3, job_type: 9, payload: 'x' }].map(request => reply({ request })),
  )
  site.next = () => answers.shift() ?? Promise.reject(new Error('Unforeseen.'))
  localAi.complete.mockRejectedValue('Not even an error.')
  await pass(210)
  expect(gaps('next').slice(0, 12)).toEqual([4, 8, 16, 32, 60, 60, 6, 6, 6, 6, 0.05, 2])
  expect([unpaired.mock.calls.length, bodies('answer')]).toEqual([2, [{ id: 3, error: 'Local AI could not answer.' }]])
})

test.each([
  ['the next one', false, [{ id: 7 }, { id: 7 }]],
  ['that person’s only', true, [{ id: 7 }]],
])(
  'a token refused in the middle of a chapter is told once; the chapter is given up with %s',
  async (_, another, told) => {
    const { relay, site, localAi, bodies } = started(CHAPTER)
    const unpaired = vi.fn()
    relay.on('unpaired', unpaired)
    localAi.complete.mockImplementation(writesSlowly)
    site.progress = () => reply(null, 401)
    site.give_up = site.progress
    await pass(30)
    expect(unpaired).toHaveBeenCalledTimes(1)
    await relay.stop()
    if (another) relay.forgetPerson()
    relay.start()
    relay.stop()
    relay.start()
    expect(bodies('give_up')).toEqual(told)
  },
)

test('what is written when another person comes goes nowhere', async () => {
  const { relay, localAi, bodies } = started(CHAPTER)
  localAi.complete.mockImplementation(writesSlowly)
  await pass(10)
  const told = () => (['progress', 'answer', 'give_up'] as const).map(action => bodies(action).length)
  const before = told()
  relay.forgetPerson()
  await pass(200)
  expect([before[0] > 0, told()]).toEqual([true, before])
})

test('the pace and the offer follow the route that the site names', async () => {
  const { relay, site, has, gaps, bodies } = started()
  const routes = vi.fn()
  relay.on('route', routes)
  has.writer = null
  site.next = () => reply({ route: 'xandrel' })
  await pass(100)
  has.art = { model: 'heron', label: '' }
  await pass(111)
  expect([gaps('next'), routes.mock.calls]).toEqual([[180, 30], [['xandrel']]])
  expect(bodies('next').slice(0, 2)).toMatchObject([
    { ready: true, model: '', label: '', ctx: 0, art: '' },
    { ready: false, art: 'heron' },
  ])
})

test('a press brings one check-in forward, never a second beside one that is out, and quickens them for 45 s', async () => {
  const { relay, site, times, gaps } = started()
  await pass(1)
  relay.poke()
  await pass(5)
  relay.poke()
  await pass(60)
  expect(times('next').slice(0, 5)).toEqual([0.5, 1.2, 3.2, 5.2, 7.2])
  expect(gaps('next').slice(-4)).toEqual([2, 6, 6, 6])

  site.next = () => sleep(20_000).then(() => reply())
  await pass(6)
  const before = times('next').length
  relay.poke()
  await pass(10)
  expect(times('next')).toHaveLength(before)
})

test('the art hello: at the start, every five minutes, at once for a new model, a minute after one not taken', async () => {
  const { relay, site, has, times, bodies } = started()
  await pass(310)
  has.art = { model: 'heron', label: '' }
  site.hello = () => reply(null, 503)
  relay.artChanged()
  await pass(70)
  expect(times('hello')).toEqual([0, 300.5, 310, 372.5])
  expect(bodies('hello').slice(1, 3)).toEqual([{ art: null }, { art: { model: 'heron', label: 'heron' } }])
})
