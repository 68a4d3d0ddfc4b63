import { expect, test } from 'vitest'
import { parseComputeApps, pickDevice, siblingEngine } from './gpu-measure.ts'
import {
  AFTER_MOVE_MS,
  applies,
  CHECK_MS,
  decide,
  due,
  emptyLoad,
  idle,
  inferLoad,
  type LoadRecord,
  moveWords,
  parseLog,
  partial,
  words,
} from './gpu-move-rules.ts'

const LOAD = `load_tensors: offloaded 8/31 layers to GPU
load_tensors:      Vulkan0 model buffer size =  3200.00 MiB
load_tensors:   CPU_Mapped model buffer size = 10000.00 MiB
llama_kv_cache:    Vulkan0 KV buffer size =   256.00 MiB
llama_kv_cache:        CPU KV buffer size =   768.00 MiB
llama_context:    Vulkan0 compute buffer size =   600.00 MiB
llama_context:    Vulkan0 compute buffer size is 650.00 MiB
llama_context:        CPU compute buffer size =   300.00 MiB
llama_context:    Vulkan0  output buffer size =     2.00 MiB
srv  update_slots: all slots are idle`.split('\n')

const weights = (gpuModelMiB: number, cpuModelMiB: number): LoadRecord => ({
  ...emptyLoad(),
  seen: true,
  gpuModelMiB,
  cpuModelMiB,
})

test('what the engine says it put where', () => {
  const load = parseLog(LOAD)
  expect(load).toMatchObject({
    seen: true,
    layersOn: 8,
    layersAll: 31,
    gpuModelMiB: 3200,
    cpuModelMiB: 10_000,
    kvMiB: 1024,
    gpuOtherMiB: 258,
    compute: new Map([['Vulkan0', 650]]),
  })
  expect(words(load)).toBe('8/31 layers, 3.1 of 12.9 GB')
  expect(words(weights(3200, 10_000))).toBe('3.1 of 12.9 GB')
  expect(words(parseLog(['nothing']))).toBe('unknown')
  const after = { ...weights(12_480, 720), layersOn: 31, layersAll: 31 }
  expect(moveWords(load, after)).toBe('8/31 -> 31/31 layers (3.1 -> 12.2 of 12.9 GB on the card)')
})

test('a reload has to pay', () => {
  const load = parseLog(LOAD)
  expect(decide(load, 9_000)).toEqual({
    move: true,
    why: 'room',
    modelMiB: 13_200,
    gpuMiB: 3_200,
    fitsMiB: 9_524,
    gainMiB: 6_324,
    needMiB: 3_072,
  })
  expect(decide(load, 4_000)).toMatchObject({ move: false, why: 'little-gain', fitsMiB: 4_524, gainMiB: 1_324 })
  expect(decide(load, 2_000)).toMatchObject({ move: false, gainMiB: -676 })
  expect([null, undefined, Number.NaN, -1].map(free => decide(load, free).why)).toEqual(Array(4).fill('no-measure'))
  expect(decide(null, 9_000)).toMatchObject({ why: 'unknown', modelMiB: 0 })
  expect(decide(weights(7_000, 500), 9_000).why).toBe('on-card')
  expect([3_000, 8_000, 20_000].map(model => decide(weights(0, model), 9_000).needMiB)).toEqual([768, 2_000, 3_072])
  expect([partial(weights(6_400, 600)), partial(weights(5_500, 1_500))]).toEqual([false, true])
})

test('a load known only by what its process holds', () => {
  const load = inferLoad(5_000, 8_000)
  expect(load).toMatchObject({
    inferred: true,
    gpuModelMiB: 3_976,
    cpuModelMiB: 4_024,
    compute: new Map([['card', 1_024]]),
  })
  expect(inferLoad(600, 8_000)).toMatchObject({ gpuModelMiB: 0, compute: new Map([['card', 600]]) })
  expect([inferLoad(-1, 8_000).seen, inferLoad(5_000, 0).seen]).toEqual([false, false])
})

test('when a look may be taken', () => {
  const facts = { state: 'ready', busy: 0, starting: false, writing: 1, drawing: 0, memWait: false, relayBusy: true }
  expect(idle({ ...facts, own: 1 })).toBe(true)
  expect(idle(facts)).toBe(false)
  expect(idle({ ...facts, writing: 0 })).toBe(false)
  expect(idle({ ...facts, writing: 0, relayBusy: false })).toBe(true)
  expect(idle({ ...facts, own: 1, drawing: 1 })).toBe(false)
  const moved = { checkedAt: 1_000_000, holdUntil: 1_000_000 + AFTER_MOVE_MS }
  expect([due(moved, 1_000_000 + CHECK_MS), due(moved, 1_000_000 + AFTER_MOVE_MS)]).toEqual([false, true])
  const here = {
    platform: 'linux',
    unified: false,
    computeMode: 'gpu',
    gpuBroken: false,
    vulkan: true,
    onGpu: false,
    cpuForRoom: true,
  }
  expect(applies(here)).toBe(true)
  for (const not of [
    { platform: 'darwin' },
    { unified: true },
    { computeMode: 'cpu' },
    { gpuBroken: true },
    { vulkan: false },
    { cpuForRoom: false },
  ])
    expect(applies({ ...here, ...not })).toBe(false)
})

test('the card, what a process holds on it, and engines of sibling apps', () => {
  const [a, b, twin] = [
    { index: 0, name: 'A' },
    { index: 1, name: 'B' },
    { index: 2, name: 'B' },
  ] as const
  expect(pickDevice([a, b], { index: 5, name: 'A' })).toBe(a)
  expect(pickDevice([b, twin], { index: 2, name: 'B' })).toBe(twin)
  expect(pickDevice([b, twin], { index: 5, name: 'B' })).toBe(null)
  expect([pickDevice([a]), pickDevice([a, b]), pickDevice([])]).toEqual([a, null, null])
  expect(parseComputeApps('pid, used\r\n42, 3000\r\n 42 , 500 \r\n7, 8, 9\r\n')).toEqual(new Map([[42, 3500]]))
  const own = ['/opt/suite/', '']
  const cases: [string, boolean][] = [
    ['/opt/suite/vendor/sd-engine/linux-x64-cpu/sd-cli --model x', false],
    ['/opt/other/sd-cli --model x', true],
    ['"C:\\Programs\\Other\\SD-SERVER.EXE" --port 1', true],
    ['vim notes-sd-cli.txt', false],
    ['/opt/Xandrel Manga/llama-server -m x', true],
    ['/home/me/xm/vendor/llama-engine/llama-server', true],
    ['/usr/bin/llama-server -m x', false],
    ['', false],
  ]
  for (const [line, sibling] of cases) expect([line, siblingEngine([line], own)]).toEqual([line, sibling])
})
