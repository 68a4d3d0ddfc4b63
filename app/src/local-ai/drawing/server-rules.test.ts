import { mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { HttpFetch } from '../types.ts'
import { compileRules, load, minorHit, refresh, setCacheDir, sexualHit, URL } from './server-rules.ts'

let dir: string
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'rules-'))
  setCacheDir(dir)
})
afterEach(() => {
  setCacheDir('')
  rmSync(dir, { recursive: true, force: true })
})

test.each([
  [
    'sexual',
    sexualHit,
    ['NUDE', 'exposed chest', 'skinny-dipping', 'a еротика poster', '全裸'],
    ['nude-colour lipstick', 'Essex'],
  ],
  [
    'minor',
    minorHit,
    [
      ...['Mia (15)', 'Mia: 15, Anna', 'Anna Lee, fifteen and', 'Schoolkids', 'under the age of 18', 'twelve-year-old'],
      ...['16jährige', 'quinze ans', '15 anos', 'sedici anni', 'vijftien jaar oud', '15-letnia', '15 лет', 'школьница'],
      ...['14歳', '고등학생', 'turned sixteen.', 'aged 15', 'high-school student'],
    ],
    [
      ...[
        'mia (15)',
        'CHAPTER 1 (12)',
        'Chapter: 12, the end',
        'twenty-one years',
        'il y a 15 ans',
        'age 17 %',
        'call me baby',
      ],
      ...['15 лет назад', 'hace 15 años', '21 year old', '15 anni fa'],
    ],
  ],
] as const)('the site’s %s patterns find what its list names', (_, hit, yes, no) => {
  expect(yes.filter(text => !hit(text))).toEqual([])
  expect(no.filter(text => hit(text))).toEqual([])
})

test('reads a list from outside within its limits', () => {
  expect(compileRules('nonsense')).toEqual({ sexual: [], minor: [] })
  expect(compileRules({ safety: { sexual: 'x', minor: [null, '', '(', 7, 'a'.repeat(20_001), 'ok'] } })).toEqual({
    sexual: [],
    minor: [/ok/iu],
  })
  expect(compileRules({ safety: { sexual: Array.from({ length: 25 }, () => 'x') } }).sexual).toHaveLength(20)
  expect(sexualHit(`${' '.repeat(20_000)}nude`)).toBe(false)
})

const answering = (text: string, status = 200) => {
  const asked: string[] = []
  const fetchFn: HttpFetch = async (url, options) => {
    asked.push(`${url} ${options?.cache} ${options?.headers?.Accept}`)
    return { status, ok: status < 300, headers: new Headers(), body: null, text: async () => text }
  }
  return { fetchFn, asked }
}

test('a newer list adds to the one that came with the suite, and is fetched once a day', async () => {
  const own = load().minor.length
  const text = '{"safety": {"minor": ["sprogling"]}}\n'
  const site = answering(text)
  expect(await refresh(site.fetchFn)).toBe(true)
  expect(readFileSync(join(dir, 'server-rules.json'), 'utf8')).toBe(text)
  expect([minorHit('a Sprogling'), minorHit('a child'), load().minor.length]).toEqual([true, true, own + 1])

  const hoursOld = (hours: number) => {
    const then = Date.now() / 1000 - hours * 3600
    utimesSync(join(dir, 'server-rules.json'), then, then)
  }
  hoursOld(23)
  expect(await refresh(site.fetchFn)).toBe(false)
  hoursOld(25)
  expect(await refresh(site.fetchFn)).toBe(true)
  expect(site.asked).toEqual(Array(2).fill(`${URL} no-store application/json`))
  setCacheDir('')
  expect([await refresh(site.fetchFn, true), minorHit('a sprogling')]).toEqual([false, false])
})

test.each([
  ['no list', '<html>'],
  ['an empty list', '{"safety": {"sexual": [], "minor": []}}'],
  ['nothing usable', '{"safety": {"sexual": ["("]}}'],
  ['too much', JSON.stringify({ safety: { sexual: ['x'] }, more: ' '.repeat(200_000) })],
  ['a refusal', '{"safety": {"sexual": ["x"]}}', 503],
])('%s never replaces the copy that is there', async (_, text, status?: number) => {
  const kept = '{"safety": {"sexual": ["flurble"]}}'
  writeFileSync(join(dir, 'server-rules.json'), kept)
  expect(await refresh(answering(text, status).fetchFn, true)).toBe(false)
  expect(await refresh(() => Promise.reject(new Error('offline')), true)).toBe(false)
  expect(readFileSync(join(dir, 'server-rules.json'), 'utf8')).toBe(kept)
  expect(sexualHit('a FLURBLE')).toBe(true)
})

test('a pattern of the site’s that takes for ever holds nothing up, and costs none of the others', () => {
  const sexual = ['^(a+)+$', 'flurble', '(b*)*c']
  writeFileSync(join(dir, 'server-rules.json'), JSON.stringify({ safety: { sexual } }))
  const began = performance.now()
  const letters = 'a'.repeat(60)
  expect([sexualHit(`${letters}!`), sexualHit(`${letters} flurble`), sexualHit(`${letters} nude`)]).toEqual([
    false,
    true,
    true,
  ])
  expect(performance.now() - began).toBeLessThan(2_000)
})
