import { AsyncLocalStorage } from 'node:async_hooks'
import { readdirSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, expect, test } from 'vitest'
import { insideEngines } from '../../../stand-ins/engines/llama-server-inside.ts'
import { isCancelled, PersonError } from '../../common/errors.ts'
import { inTime } from '../../common/time.ts'
import { hooks } from '../computer/guard.ts'
import type { MemoryReading } from '../types.ts'
import { asking, localAiForTest, PAINTER, testWriter } from './local-ai.fixture.ts'

/** More with writing engines inside this process, some with child processes. Pictures are always drawn by a child. */
const RUNS = [
  { what: 'writers of this process', seeds: { from: 1, count: 48 }, atOnce: 24, real: false },
  { what: 'child processes', seeds: { from: 1_001, count: 8 }, atOnce: 4, real: true },
]
const STEPS = 9
/** An order may ask one after another on a busy computer. */
const PATIENCE_MS = 150_000
const WRITERS = [testWriter('large', { memoryGB: 6 }), testWriter('small')]
const WORDS = 'one two three four five six seven eight nine ten'

/** Each order has a computer of its own, and so its own memory. */
const computer = new AsyncLocalStorage<MemoryReading>()
const ownMemory = () => ({ ...computer.getStore()! })

afterAll(() => {
  hooks.reader = null
})

/** The same numbers from 0 to 1 for the same seed. */
function numbers(seed: number) {
  let state = Math.imul(seed, 2_654_435_761)
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return state / 2 ** 32
  }
}

function send(pid: number | undefined, signal: NodeJS.Signals | 0) {
  try {
    return pid !== undefined && process.kill(pid, signal)
  } catch {
    return false
  }
}

/** Plays one order of calls, each while those before it may still be under way; gives what went wrong. */
async function play(seed: number, real: boolean, memory: MemoryReading) {
  const random = numbers(seed)
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)]
  const inside = insideEngines()
  const spawn = real ? undefined : inside.spawn
  const made = localAiForTest({ card: seed % 2 === 0, installed: [...WRITERS, PAINTER], spawn })
  hooks.reader = ownMemory
  const { ai } = made
  for (const writer of WRITERS) made.script(writer, { ms: 30, wordMs: 80 })
  made.script(PAINTER, { ms: 60 })

  const wrong: unknown[] = []
  const stops: AbortController[] = []
  const answers: Promise<unknown>[] = []
  /** Something other than a caller's own Stop may end a request as one. */
  let interrupted = false
  function call(work: (signal: AbortSignal) => Promise<boolean>) {
    const stop = new AbortController()
    stops.push(stop)
    const judge = (error: unknown) => {
      if (!(error instanceof PersonError)) wrong.push(`a failure without words: ${error}`)
      if (isCancelled(error) && !stop.signal.aborted && !interrupted) wrong.push('a Stop that nobody pressed')
    }
    answers.push(work(stop.signal).then(whole => whole || wrong.push('half an answer'), judge))
  }
  const ask = () => call(async signal => (await ai.complete(asking(`say ${WORDS}`), { signal })).content === WORDS)
  const quit = () => {
    interrupted = true
    answers.push(ai.shutdown())
  }
  /** The manga studio's road: this very writer, which may have to see. */
  const chat = () =>
    call(async signal => {
      const writer = { ...ai.model(pick(WRITERS).id)!, ...(random() < 0.3 && { _mmproj: 'llm/eye.gguf' }) }
      const { text } = await ai.chat(writer, { messages: [{ role: 'user', content: `say ${WORDS}` }] }, { signal })
      return text === WORDS
    })
  const calls = {
    ask,
    askAgain: ask,
    chat,
    chatAgain: chat,
    draw: () => call(async signal => (await ai.draw({ prompt: 'hills' }, { signal })).pngBase64 !== ''),
    stop: () => pick(stops)?.abort(),
    choose: () => ai.choose(pick(WRITERS).id),
    shortage: () => Object.assign(memory, { availableGB: pick([1, 1, 3, 4.5]) }),
    room: () => Object.assign(memory, { availableGB: 28 }),
    crash: () => (real ? send(ai.text.proc?.pid, 'SIGKILL') : ai.text.proc?.kill('SIGSEGV')),
    crashPicture: () => send(ai.art.proc?.pid, 'SIGKILL'),
    quit: () => random() < 0.3 && quit(),
  }
  const order: (keyof typeof calls)[] = ['ask']
  while (order.length < STEPS) order.push(pick(Object.keys(calls) as typeof order))
  for (const name of order) {
    calls[name]()
    await pause(random() < 0.3 ? 0 : random() * 600)
  }

  // Half of the orders end with the quit; in the others every request has to come to its own end.
  if (seed % 4 < 2) quit()
  calls.room()
  const answered = await inTime(Promise.all(answers), PATIENCE_MS)
  await ai.shutdown()
  const writers = real ? made.writerRuns() : inside.runs
  const children = [...(real ? writers : []), ...made.drawingRuns()]
  wrong.push(
    !answered && 'a caller was not answered',
    writers.some(run => run.beside > 0) && 'two writers at once',
    (inside.running() > 0 || children.some(({ pid }) => send(pid, 0))) && 'an engine was left',
    readdirSync(made.home).some(name => name.endsWith('.pid')) && 'a pid file was left',
    (ai.writing || ai.drawing || ai.isWriterLent() || ai.memWait) && 'still counted as working',
  )
  await made.end()
  return wrong.some(Boolean) ? [{ seed, order: order.join(' '), wrong: wrong.filter(Boolean) }] : []
}

test.each(RUNS)(
  'whatever the order of ask, draw, stop, shortage, crash and quit, every caller is answered and no engine left: $what',
  async ({ seeds: { from, count }, atOnce, real }) => {
    const seeds = Array.from({ length: count }, (_, n) => from + n)
    const wrong: Awaited<ReturnType<typeof play>> = []
    const player = async () => {
      for (let seed = seeds.shift(); seed; seed = seeds.shift()) {
        const memory: MemoryReading = { totalGB: 32, availableGB: 28, pressure: 'ok', freePct: null }
        wrong.push(...(await computer.run(memory, play, seed, real, memory)))
      }
    }
    await Promise.all(Array.from({ length: atOnce }, player))
    expect(wrong).toEqual([])
  },
  400_000,
)
