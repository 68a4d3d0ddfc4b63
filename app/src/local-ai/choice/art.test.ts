import { expect, test } from 'vitest'
import { mac, pc } from '../../../test/computers.ts'
import { BUNDLED } from '../catalog/catalog.ts'
import type { Hardware } from '../types.ts'
import { artIn, cleanRequest, pictureWords, rateAll, recommend } from './art.ts'

const YES = { ok: true, reasons: [] }
const ids = (list: readonly { id: string }[]) => list.map(({ id }) => id)

test('covers are drawn with models that read sentences', () => {
  expect(artIn(BUNDLED).filter(({ promptStyle, retired }) => promptStyle === 'tags' || retired)).toEqual([])
  expect(ids(artIn(BUNDLED, id => id === 'flux1-schnell')).indexOf('flux1-schnell')).toBe(2)
  expect(
    ids(rateAll(BUNDLED, { hw: mac(), overall: YES }, { installed: id => id === 'flux1-schnell' })).slice(0, 5),
  ).toEqual(['hidream-o1-image', 'qwen-image-hq', 'flux1-schnell', 'hidream-o1-image-compact', 'qwen-image'])
  expect(artIn(null)).toEqual([])
})

test.each<[string, Hardware, string | undefined]>([
  ['a 16 GB Mac', mac(16), 'z-image-turbo-balanced'],
  ['a PC with a 12 GB card', pc(32, { gpuBudgetGB: 11.5 }), 'z-image-turbo-balanced'],
  ['a PC without a card', pc(32, { cpu: { model: '', cores: 16 } }), undefined],
])('%s', (_, hw, id) => {
  const info = { hw, overall: YES }
  const rows = rateAll(BUNDLED, info)
  expect(recommend(rows, info)?.id).toBe(id)
  expect(rows.filter(({ note }) => /panel/.test(note))).toEqual([])
  expect(rows.filter(({ onCpu }) => onCpu)).toHaveLength(id ? 0 : 8)
})

test('where the computer can’t draw, every model says why', () => {
  const info = { hw: mac(64), overall: { ok: false, reasons: ['About a minute a panel, per panel.'] } }
  const rows = rateAll(BUNDLED, info)
  expect(new Set(rows.map(({ fit, note }) => `${fit}: ${note}`))).toEqual(
    new Set(['no: About a minute a picture, per picture.']),
  )
  expect(recommend(rows, info)).toBe(null)
  expect(new Set(rateAll(BUNDLED, null).map(({ fit, note }) => fit + note))).toEqual(new Set(['no']))
  expect(pictureWords('A panel, a panels')).toBe('A panel, a panels')
})

test('a request from a page is cleaned before it reaches the engine', () => {
  expect(cleanRequest()).toEqual({ prompt: '', negative: '', aspect: '2:3' })
  expect(
    cleanRequest({ prompt: ' \t a\u00a0\n red  fox ', negative: 'x'.repeat(2000), adult: true, refs: ['x'] }),
  ).toEqual({
    prompt: 'a red fox',
    negative: 'x'.repeat(1500),
    aspect: '2:3',
  })
  const aspects = ['16:9', '2.35:1', '100:1', '2.345:1', '3:4 ', undefined, { toString: 1 }]
  expect(aspects.map(aspect => cleanRequest({ aspect, purpose: 'illustration' }).aspect)).toEqual([
    '16:9',
    '2.35:1',
    '1:1',
    '1:1',
    '1:1',
    '1:1',
    '1:1',
  ])
  const seeds = [12.9, -7.5, '42', 'abc', '', null, Number.POSITIVE_INFINITY]
  expect(seeds.map(seed => cleanRequest({ seed }).seed)).toEqual([
    12,
    -7,
    42,
    undefined,
    undefined,
    undefined,
    undefined,
  ])
})
