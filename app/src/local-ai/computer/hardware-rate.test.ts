import { expect, test } from 'vitest'
import { mac, pc } from '../../../test/computers.ts'
import type { Fit, Hardware } from '../types.ts'
import { GB } from '../units.ts'
import { type RatedModel, type RatedRow, rate, rateText, recommendBundle } from './hardware-rate.ts'

const model = (memoryGB: number, more: Partial<RatedModel> = {}): RatedModel => ({
  memoryGB,
  recommendedGB: memoryGB + 2,
  speed: 'fast',
  moe: false,
  ...more,
})
const cores = (n: number) => ({ cpu: { model: '', cores: n } })
const onlyProcessor: Partial<Hardware> = { compute: { mode: 'cpu', device: '', why: 'setting', notice: '' } }

test.each<[string, Hardware, RatedModel, Fit, string]>([
  [
    'with room to spare',
    pc(32, { gpuBudgetGB: 9 }),
    model(7),
    'great',
    'Runs fully on your graphics card with room to spare.',
  ],
  ['exactly', mac(16), model(9.6), 'good', 'Fits on your Mac’s graphics. Close other big apps while drawing.'],
  [
    'partly in system memory',
    pc(31.9, { gpuBudgetGB: 7.5 }),
    model(12),
    'slow',
    'Your graphics card has less memory than it needs, so part of it runs from system memory. Expect about a minute a panel.',
  ],
  [
    'on the processor',
    pc(15.6),
    model(7),
    'slow',
    'No graphics card it can use, so it runs on the processor. Expect 5–15 minutes a panel.',
  ],
  [
    'on a small processor',
    pc(7.8, cores(4)),
    model(2.5),
    'slow',
    'No graphics card it can use, so it runs on the processor. Expect 1–3 minutes a panel.',
  ],
  [
    'on too weak a processor',
    pc(15.6, cores(4)),
    model(7),
    'no',
    'Without a graphics card it can use, this computer (15.6 GB, 4 cores) would take over 20 minutes a panel. Drawing needs a graphics card, or 16 GB and 8 cores for the processor (8 GB and 4 cores for the small TansyMix model).',
  ],
  [
    'no medium model on the processor',
    pc(7.8, cores(4)),
    model(4, { speed: 'medium' }),
    'no',
    'Needs about 4 GB of graphics memory; this computer has no graphics card it can use.',
  ],
  [
    'by choice on the processor',
    pc(32, onlyProcessor),
    model(24),
    'no',
    'Needs about 24 GB of graphics memory, and Local AI is set to the processor in AI set-up. Choose Automatic there to use the graphics card.',
  ],
])('a picture model fits %s', (_, hw, entry, fit, note) => {
  expect(rate(hw, entry, 5 * GB)).toMatchObject({ fit, note, sizeGB: 5, onCpu: / processor\. Expect/.test(note) })
})

const moe = { moe: true }
test.each<[string, Hardware, RatedModel, Fit, RegExp]>([
  ['a Mac with room', mac(16), model(6.5), 'great', /^Runs fully on your Mac’s graphics/],
  [
    'a Mac without',
    mac(16),
    model(18),
    'no',
    /^Needs about 18 GB of memory for writing; this computer has 9\.6 GB to spare for it\.$/,
  ],
  ['a mixture beside a card', pc(31.9, { gpuBudgetGB: 7.5 }), model(16, moe), 'good', /part of it in system memory/],
  [
    'a mixture on built-in graphics',
    pc(31.9, { gpuBudgetGB: 7.5, sharedGpu: true }),
    model(16, moe),
    'slow',
    /a few words/,
  ],
  ['a mixture on the processor', pc(64), model(30, moe), 'good', /^Runs on the processor\. Only part of it/],
  ['a small writer', pc(15.6), model(4), 'good', /Fine for ideas and dialogue/],
  ['a small writer on ARM', pc(15.6, { armEmulated: true }), model(4), 'slow', /x64 emulation/],
  ['a large one', pc(15.6, { gpuBudgetGB: 3.5 }), model(9), 'no', /; this computer has 7\.8 GB\.$/],
])('rates %s', (_, hw, entry, fit, note) => {
  expect(rateText(hw, entry, GB)).toMatchObject({ fit, note: expect.stringMatching(note) })
})

test('a full disk is told, unless the model can’t run anyway', () => {
  const hw = pc(32, { gpuBudgetGB: 9, diskFreeGB: 3.5 })
  expect(rate(hw, model(7), 3 * GB).note).toMatch(/ Free up disk space first: it needs 3 GB and 3\.5 GB is free\.$/)
  expect(rateText(hw, model(60), 3 * GB).note).not.toMatch(/disk/)
  expect(rate({ ...hw, diskFreeGB: 0 }, model(7), 3 * GB).note).not.toMatch(/disk/)
})

const row = (fit: Fit, more: Partial<RatedRow['model']> = {}, onCpu = false): RatedRow => ({
  model: { kind: 'art', suggest: true, content: '', rank: 50, speed: 'fast', memoryGB: 7, ...more },
  fit,
  onCpu,
})
const text = { kind: 'text' } as const

test.each<[string, RatedRow[], object, number | null]>([
  ['nothing where nothing fits', [row('no')], {}, null],
  ['a quick model before a better slow one', [row('great', { speed: 'slow', rank: 1 }), row('good')], {}, 1],
  ['a slow one before none', [row('slow'), row('good', { speed: 'slow' })], {}, 1],
  ['the smallest that runs at all', [row('slow', { memoryGB: 9 }), row('slow', { memoryGB: 8 })], {}, 1],
  ['no long wait on the processor', [row('slow', {}, true), row('slow', { memoryGB: 3 }, true)], {}, 1],
  ['no picture model where drawing is off', [row('great')], { artOk: false }, null],
  ['no uncensored writer', [row('great', { ...text, content: 'uncensored' }), row('slow', text)], {}, 1],
  ['the better writer on a card', [row('good', { ...text, rank: 1 }), row('great', text)], {}, 0],
  [
    'the roomier writer in shared memory',
    [row('good', { ...text, rank: 1 }), row('great', text)],
    { unified: true },
    1,
  ],
])('suggests %s', (_, rows, options, at) => {
  const { art, text: writer } = recommendBundle(rows, options)
  expect(art ?? writer).toBe(at === null ? null : rows[at])
})
