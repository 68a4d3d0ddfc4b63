import { describe, expect, test } from 'vitest'
import { cleanError } from './failure.ts'
import { ago, fmtDur, fmtTime, GB, gb, voiceColor } from './format.ts'

test('times and sizes at their edges', () => {
  expect([undefined, -4, 75, 59.6, 3725].map(fmtTime)).toEqual(['0:00', '0:00', '1:15', '1:00', '1:02:05'])
  expect([59, 89, 150, 3599, 5400].map(fmtDur)).toEqual(['59 s', '1 min', '3 min', '1 h 0 min', '1 h 30 min'])
  expect([1.5, 10, 12].map(size => gb(size * GB))).toEqual(['1.5 GB', '10.0 GB', '12 GB'])
  expect([30, 3599, 7200].map(seconds => ago(1e12 - seconds * 1000, 1e12))).toEqual([
    'just now',
    '60 min ago',
    '2 h ago',
  ])
  expect(ago(Number.NaN)).toBe('')
})

test('the colours of a cast repeat after twelve, and the narrator has none', () => {
  const cast = Array.from({ length: 14 }, (_, place) => ({ key: `voice-${place}` }))
  const colors = ['voice-12', 'stranger', 'voice-13', 'narrator'].map(key => voiceColor(key, cast))
  expect(colors).toEqual(['#d97706', '#d97706', '#2563eb', 'transparent'])
})

describe('a failed request', () => {
  test('gives its sentence, and the chapters that are not ready apart', () => {
    const error = cleanError(
      new Error(`Error invoking remote method 'xa:call': Error: Not yet. {"notReady":[{"cid":"a"}]}`),
    )
    expect([error.message, error.notReady]).toEqual(['Not yet.', [{ cid: 'a' }]])
    expect(cleanError('Not yet. {"notReady":[{').message).toBe('Not yet. {"notReady":[{')
  })

  test.each([
    ['Stopped.', true],
    [' stopped ', true],
    ['Export stopped.', true],
    ['Translation stopped.', true],
    ['The writing engine stopped answering. Ask again.', false],
    ['The upload stopped. Try again.', false],
  ])('“%s” is a Stop: %s', (sentence, isStop) => expect(cleanError(new Error(sentence)).cancelled).toBe(isStop))
})
