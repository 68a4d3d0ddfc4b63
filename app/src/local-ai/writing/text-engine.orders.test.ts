import { readdirSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Script, writerFolder } from '../../../stand-ins/engines/llama-server.ts'
import { insideEngines } from '../../../stand-ins/engines/llama-server-inside.ts'
import { PersonError } from '../../common/errors.ts'
import { hooks } from '../computer/guard.ts'
import { TextEngine } from './text-engine.ts'

/** Hundreds with engines inside this process, some with child processes. */
const RUNS = [
  { what: 'engines of this process', orders: 200, atOnce: 50, real: false },
  { what: 'child processes', orders: 12, atOnce: 4, real: true },
]
const STEPS = 7

beforeAll(() => {
  hooks.reader = () => ({ totalGB: 32, availableGB: 28, pressure: 'ok', freePct: null })
})
afterAll(() => {
  hooks.reader = null
})

/** The same numbers from 0 to 1 for the same seed. */
function numbers(seed: number) {
  let state = seed
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return state / 2 ** 32
  }
}

const SCRIPTS: Script[] = [
  { ms: 30 },
  { ms: 200, card: { exit: 139 } },
  { card: { says: ['out of memory'], exit: 1 } },
  { exit: 1 },
]

const isRunning = (pid: number) => {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

/** Plays one order of calls, each while the ones before it may still be under way; gives what went wrong. */
async function play(seed: number, real: boolean) {
  const random = numbers(seed)
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)]!
  const folder = writerFolder()
  const inside = insideEngines()
  const engine = new TextEngine({ platform: 'linux', arch: 'x64', ...folder, spawn: real ? undefined : inside.spawn })
  const writers = SCRIPTS.map((script, n) => folder.writer(`w${n}`, script))
  const said = (content: string) => ({ messages: [{ role: 'user', content }] })
  const ask = async (content: string) => {
    const writer = pick(writers)
    await engine.ensure(writer)
    return engine.chat(writer, said(content))
  }
  const calls = {
    load: () => engine.ensure(pick(writers)),
    ask: () => ask('say yes'),
    askLong: () => ask('wait 300'),
    askAndCrash: () => ask('end 134'),
    crash: () => engine.proc?.kill('SIGSEGV'),
    toProcessor: () => engine.startModel(pick(writers), true, 'cpu'),
    unload: () => engine.stop(),
    cancel: () => engine.cancel(),
    decide: () => engine.useCompute({ mode: pick(['gpu', 'cpu']), env: {} }),
  }
  const names = Object.keys(calls) as (keyof typeof calls)[]
  const order: string[] = []
  const answers: Promise<unknown>[] = []
  for (let step = 0; step < STEPS; step++) {
    const name = pick(names)
    order.push(name)
    answers.push(Promise.resolve(calls[name]()).catch(error => error))
    await pause(random() < 0.4 ? 0 : random() * 500)
  }
  const last = engine.stop()
  const outcomes = await Promise.race([Promise.all(answers), pause(60_000, null, { ref: false })])
  await last
  const runs = real ? folder.runs() : inside.runs
  const running = real ? runs.filter(({ pid }) => isRunning(pid)).length : inside.running()
  const wrong = [
    outcomes === null && 'a caller was not answered',
    outcomes?.some(outcome => outcome instanceof Error && !(outcome instanceof PersonError)) &&
      'a failure without words',
    runs.some(run => run.beside > 0) && 'two engines at once',
    running > 0 && 'an engine was left',
    readdirSync(folder.modelsDir).length > 1 && 'a file was left',
    engine.busy && 'still counted as answering',
    !['stopped', 'error'].includes(engine.state) && `state ${engine.state}`,
  ].filter(Boolean)
  folder.remove()
  return wrong.length ? [{ seed, order: order.join(' '), wrong }] : []
}

test.each(RUNS)(
  'whatever the order of calls, one engine at most, nothing left over, every caller answered: $what',
  async ({ orders, atOnce, real }) => {
    const seeds = Array.from({ length: orders }, (_, n) => n + 1)
    const wrong: Awaited<ReturnType<typeof play>> = []
    const player = async () => {
      for (let seed = seeds.shift(); seed; seed = seeds.shift()) wrong.push(...(await play(seed, real)))
    }
    await Promise.all(Array.from({ length: atOnce }, player))
    expect(wrong).toEqual([])
  },
  180_000,
)
