import { expect, test, vi } from 'vitest'
import type { RunTool } from '../run-tool.ts'
import type { MemoryReading } from '../types.ts'
import { GB } from '../units.ts'
import { enoughFor, floorGB, preflight, type TripReading, threads, tight, watch } from './guard.ts'
import { commitReader, type MemorySource, memory } from './memory-reading.ts'

const reading = (totalGB: number, availableGB: number, more: Partial<MemoryReading> = {}): MemoryReading => ({
  totalGB,
  availableGB,
  pressure: 'ok',
  freePct: null,
  ...more,
})

test('what always stays free', () => {
  expect([7.7, 16, 32, 64].map(total => floorGB(total, 'linux'))).toEqual([1.4, 1.8, 2.6, 4.2])
  expect([7.7, 16, 32, 64].map(total => floorGB(total, 'win32'))).toEqual([1.4, 1.8, 2, 2])
})

test('a model starts only with room above the floor', async () => {
  const linux = { platform: 'linux', memory: reading(16, 5) }
  expect(await preflight(3.4, linux)).toEqual({ ok: true, availableGB: 5, needGB: 3.4 })
  const windows = (commitGB: number | null) =>
    preflight(2.7, { platform: 'win32', memory: reading(14, 3.2), commit: () => commitGB })
  expect(await windows(4.4)).toEqual({ ok: true, availableGB: 3.2, needGB: 2.7, nearMiss: true })
  expect(await windows(4.3)).toMatchObject({ ok: false, roomGB: 1.5, lowMemory: true })
  expect(await windows(null)).toMatchObject({ ok: false })
  const commit = vi.fn(() => 99)
  const critical = reading(14, 13, { pressure: 'critical' })
  expect(await preflight(1, { platform: 'win32', memory: critical, commit })).toMatchObject({ ok: false })
  expect(commit).not.toHaveBeenCalled()
  expect(enoughFor(critical, 1, 'win32')).toBe(false)
  expect(await preflight(3, { kind: 'text', platform: 'linux', memory: reading(16, 1) })).toMatchObject({
    roomGB: 0,
    userMessage:
      'Not enough free memory to load this writing model right now: it needs about 3 GB. 1 GB is free, but about 1.8 GB is kept for the system so the computer stays responsive, which leaves 0 GB. Free up memory shows what is using it, or choose a smaller model in Local AI.',
  })
})

/** Plays a series of readings to a watch; gives how many were taken before the engine was killed, or null. */
async function play(platform: string, series: MemoryReading[], commitGB: number | null = null) {
  const trips: TripReading[] = []
  let read = 0
  let over = () => {}
  const done = new Promise<void>(resolve => {
    over = resolve
  })
  const proc = { exitCode: null, signalCode: null, kill: vi.fn(() => true) }
  const end = watch(proc, {
    platform,
    everyMs: 1,
    commit: () => commitGB,
    read: () => {
      if (read === series.length) over()
      return series[Math.min(read++, series.length - 1)]!
    },
    onTrip: trip => {
      trips.push(trip)
      over()
    },
  })
  await done
  end()
  expect(proc.kill).toHaveBeenCalledTimes(trips.length)
  return trips.length ? read : null
}

test('the watchdog stops an engine in time', async () => {
  const gb = (...available: number[]) => available.map(one => reading(16, one))
  const critical = (freePct: number) => reading(16, 6, { pressure: 'critical', freePct })
  const stalled = (available: number) => reading(16, available, { pressure: 'critical' })
  const warned = reading(16, 1, { pressure: 'warn', freePct: 10 })
  // The floor is 1.8 GB.
  const cases = [
    ['linux', gb(9, 1.7, 1.6, 1.5), null, 3],
    ['linux', gb(1.7, 1.9, 1.7, 1.9), null, null],
    ['linux', gb(4, 0.8), null, 2],
    ['linux', [stalled(4), stalled(4), stalled(3.6)], null, null],
    ['linux', [stalled(3), stalled(3)], null, 2],
    ['linux', [stalled(1.7)], null, 1],
    ['win32', gb(1.7, 1.6, 1.5, 1.4, 1.3, 1.2), null, 5],
    ['win32', gb(1, 1, 1, 1, 1, 1, 1), 3, null],
    ['win32', gb(1, 1, 1, 1, 1), 2.6, 5],
    ['win32', gb(1, 0.8), 30, 2],
    ['darwin', [critical(10), critical(10), critical(10)], null, 3],
    ['darwin', [critical(10), critical(10), warned, critical(10), critical(10), warned], null, null],
    ['darwin', [warned, critical(2)], null, 2],
  ] as const
  for (const [platform, series, commitGB, stopsAt] of cases)
    expect([platform, series, await play(platform, [...series], commitGB)]).toEqual([platform, series, stopsAt])
})

test('an idle writer is read less often, until a reading is bad', async () => {
  vi.useFakeTimers()
  try {
    const proc = { exitCode: null, signalCode: null, kill: () => true }
    const series = [9, 9, 1.7, 9, 9]
    const times: number[] = []
    const began = performance.now()
    const end = watch(proc, {
      platform: 'linux',
      idle: () => true,
      read: () => {
        times.push(Math.round((performance.now() - began) / 1000))
        return reading(16, series.shift() ?? 9)
      },
    })
    await vi.advanceTimersByTimeAsync(18_500)
    end()
    expect(times).toEqual([1, 6, 11, 12, 17])
  } finally {
    vi.useRealTimers()
  }
})

test('threads and tiles leave room for the rest of the computer', () => {
  expect([1, 2, 4, 8, 16].map(cores => threads(cores))).toEqual([1, 1, 3, 6, 14])
  if (process.platform !== 'win32') expect([tight(10, 3, 16), tight(8.7, 3, 16)]).toEqual([false, true])
})

const VM_STAT = `Mach Virtual Memory Statistics: (page size of 16384 bytes)
Pages free:                               65536.
Pages active:                            400000.
Pages inactive:                          131072.
Pages speculative:                        16384.
Pages purgeable:                          49152.
`

/** A computer of 16 GB with 2 GB free, that answers as recorded. */
const computer = (tools: Record<string, string>, files: Record<string, string> = {}): MemorySource => ({
  run: async program => ({ stdout: tools[program] ?? '', stderr: '', failure: null }),
  read: file => {
    if (files[file] === undefined) throw new Error('ENOENT')
    return files[file]
  },
  totalBytes: () => 16 * GB,
  freeBytes: () => 2 * GB,
})

test('memory as each system tells it', async () => {
  const mac = (level: string, pages = VM_STAT) => memory('darwin', computer({ vm_stat: pages, sysctl: level }))
  expect(await mac('50\n1\n')).toEqual({ totalGB: 16, availableGB: 8, pressure: 'ok', freePct: 50 })
  expect(await mac('10\n2\n')).toMatchObject({ availableGB: 4, pressure: 'warn', freePct: 10 })
  expect(await mac('0\n4\n')).toMatchObject({ availableGB: 4, pressure: 'critical', freePct: null })
  expect(await mac('101 3', '')).toMatchObject({ availableGB: 2, pressure: 'ok', freePct: null })

  const linux = (full?: string) =>
    memory(
      'linux',
      computer(
        {},
        {
          '/proc/meminfo': 'MemTotal: 16777216 kB\nMemAvailable:    5242880 kB\n',
          ...(full && {
            '/proc/pressure/memory': `some avg10=90.00 avg60=1.00\nfull avg10=${full} avg60=0.00 total=1\n`,
          }),
        },
      ),
    )
  expect(await linux()).toEqual({ totalGB: 16, availableGB: 5, pressure: 'ok', freePct: null })
  expect([(await linux('4.99')).pressure, (await linux('5.00')).pressure, (await linux('20.10')).pressure]).toEqual([
    'ok',
    'warn',
    'critical',
  ])
  expect(await memory('win32', computer({}))).toMatchObject({ availableGB: 2, pressure: 'ok' })
  const here = await memory()
  expect(here.availableGB).toBeGreaterThan(0)
  expect(here.availableGB).toBeLessThanOrEqual(here.totalGB)
})

test('Windows is asked for its free commit at most every three seconds', async () => {
  let now = 10_000
  const run = vi.fn<RunTool>(async () => ({ stdout: ' 4194304\r\n', stderr: '', failure: null }))
  const free = commitReader({ run, now: () => now })
  expect(await free()).toBe(4)
  now += 2_999
  expect(await free()).toBe(4)
  expect(run).toHaveBeenCalledTimes(1)
  now += 1
  run.mockResolvedValueOnce({ stdout: 'nothing', stderr: '', failure: null })
  expect(await free()).toBe(null)
})
