import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { writerFolder } from '../../../stand-ins/engines/llama-server.ts'
import { insideEngines } from '../../../stand-ins/engines/llama-server-inside.ts'
import { hooks } from '../computer/guard.ts'
import { GpuMover, type MoverHost, type MoverOptions } from './gpu-move.ts'
import { AFTER_MOVE_MS, CHECK_MS, NO_GAIN_MS } from './gpu-move-rules.ts'
import { TextEngine } from './text-engine.ts'
import type { Writer } from './text-launch.ts'

let folder: ReturnType<typeof writerFolder>
let text: TextEngine
let writer: Writer
let logged: string[]
let moves: object[]
let host: { -readonly [K in keyof MoverHost]: MoverHost[K] }
let now: number
let free: number | null

beforeEach(() => {
  hooks.reader = () => ({ totalGB: 32, availableGB: 28, pressure: 'ok', freePct: null })
  folder = writerFolder()
  text = new TextEngine({ platform: 'linux', arch: 'x64', ...folder, spawn: insideEngines().spawn })
  // 3,200 of its 12,400 MiB are on the card.
  writer = folder.writer('a', { fits: 8 })
  logged = []
  moves = []
  now = 10_000_000
  free = 9_000
  host = {
    text,
    writing: 0,
    drawing: 0,
    memWait: null,
    relayBusy: null,
    gpuBroken: '',
    gpuChoice: null,
    logger: { log: (level, _source, message) => logged.push(`${level} ${message}`) },
    store: { filePath: rel => `${folder.modelsDir}/${rel}` },
    active: () => writer,
    needGB: () => 4,
    emit: (_event, move) => moves.push(move),
  }
})

afterEach(async () => {
  await text.stop()
  hooks.reader = null
  folder.remove()
})

const measure = vi.fn(() => free)
function moverOf(options: MoverOptions = {}) {
  measure.mockClear()
  return new GpuMover(host, {
    platform: 'linux',
    now: () => now,
    measure,
    vramOf: () => null,
    siblingBusy: () => false,
    settleMs: 0,
    ...options,
  })
}
/** The next load puts so many layers on the card. */
const nowFits = (fits: number) => folder.writer('a', { fits })

test('an idle writer moves onto a card that has room again', async () => {
  const mover = moverOf()
  await text.ensure(writer)
  nowFits(31)
  expect(await mover.check()).toBe(true)
  expect(text.state).toBe('ready')
  expect(moves).toEqual([{ moved: true, before: 8, after: 31 }])
  expect(logged).toEqual([
    'info The graphics card has room for more of the writer now: reloading it while it is idle (8/31 layers, 3.1 of 12.1 GB on the card, about 10 GB fits now).',
    'info Moved the writer onto the graphics card: 8/31 -> 31/31 layers (3.1 -> 12.1 of 12.1 GB on the card).',
  ])
  now += AFTER_MOVE_MS
  expect(await mover.check()).toBe(false)
  expect(measure).toHaveBeenCalledTimes(1)
})

test('a request’s own look unloads the writer, which the request then loads', async () => {
  const mover = moverOf()
  await text.ensure(writer)
  Object.assign(host, { writing: 1, relayBusy: () => true })
  expect(await mover.check(0)).toBe(false)
  nowFits(9)
  expect(await mover.check(1)).toBe(true)
  expect(text.proc).toBe(null)
  await text.ensure(writer)
  expect(moves).toEqual([{ moved: false, before: 8, after: 9 }])
  expect(logged.at(-1)).toBe(
    'info Reloaded the writer, but the graphics card took no more of it (9/31 layers, 3.5 of 12.1 GB). Not trying again for 30 minutes.',
  )
  now += NO_GAIN_MS - 1
  expect(await mover.check(1)).toBe(false)
  now += 1
  expect(await mover.check(1)).toBe(true)
  // The request was for another writer after all.
  await text.ensure(folder.writer('b', { fits: 31 }))
  expect([moves.length, mover.pending]).toEqual([1, null])
})

test('a writer that is asked for while the old one ends is not thrown out again', async () => {
  const mover = moverOf()
  writer = folder.writer('a', { fits: 8, ignoresStop: true })
  await text.ensure(writer)
  const moving = mover.check(0)
  await vi.waitUntil(() => text.proc === null, 10_000)
  const next = text.ensure(folder.writer('b'))
  await Promise.all([moving, next])
  expect([text.state, text.modelId, moves]).toEqual(['ready', 'b', []])
}, 15_000)

test('what keeps a writer where it is', async () => {
  let sibling = true
  let room = true
  const mover = moverOf({ siblingBusy: () => sibling, memoryOk: () => room })
  await text.ensure(writer)
  const look = async () => {
    now += CHECK_MS
    return mover.check()
  }
  const seen = (part: string) => logged.filter(line => line.includes(part)).length
  expect([await look(), await look(), seen('Another Xandrel app is using')]).toEqual([false, false, 1])
  expect(await mover.check()).toBe(false)
  expect(measure).toHaveBeenCalledTimes(2)
  sibling = false
  room = false
  expect([await look(), logged.length]).toEqual([false, 1])
  free = null
  expect([await look(), await look(), seen('Could not read the graphics card’s free memory')]).toEqual([
    false,
    false,
    1,
  ])
  free = 4_000
  room = true
  expect(await look()).toBe(false)
  free = 9_000
  measure.mockImplementationOnce(() => {
    host.drawing = 1
    return free
  })
  expect(await look()).toBe(false)
  host.drawing = 0
  measure.mockImplementationOnce(() => {
    throw new Error('no tool')
  })
  expect([await look(), logged.at(-1)]).toEqual([
    false,
    'warn Could not check whether the writer fits the graphics card better now: no tool',
  ])
  expect(moverOf({ platform: 'darwin' }).on).toBe(false)
  expect(text.proc).not.toBe(null)
})

test('a writer that went to the processor for want of room comes back; one whose reload fails is left unloaded', async () => {
  const full = { says: ['ErrorOutOfDeviceMemory'], exit: 1 }
  const mover = moverOf()
  folder.writer('a', { card: full, half: full })
  await text.ensure(writer)
  expect(mover.load).toMatchObject({ cpuForRoom: true, layersOn: 0 })
  folder.writer('a', { exit: 1 })
  expect(await mover.check()).toBe(true)
  expect(logged.at(-1)).toBe(
    'info The writer could not be loaded onto the graphics card just now; the next request loads it as usual.',
  )
  expect([mover.pending, text.proc]).toEqual([null, null])
})
