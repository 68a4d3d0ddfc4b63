import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { fadeEnds, peak, readWav, resample, speechLevel, trim, writeWav } from './wav.ts'
import { blockReader } from './wav-blocks.ts'

const dir = mkdtempSync(join(tmpdir(), 'wav-'))
const file = join(dir, 'a.wav')
afterAll(() => rmSync(dir, { recursive: true }))

const u16 = (...values: number[]) => Buffer.from(new Uint16Array(values).buffer)
const u32 = (value: number) => Buffer.from(new Uint32Array([value]).buffer)
const chunk = (id: string, body: Buffer, length = body.length) =>
  Buffer.concat([Buffer.from(id), u32(length), body, Buffer.alloc(body.length % 2)])
const riff = (...chunks: Buffer[]) => Buffer.concat([Buffer.from('RIFF\0\0\0\0WAVE'), ...chunks])
const fmt = (code: number, channels: number, bits: number, rate = 24000, more = Buffer.alloc(0)) =>
  chunk('fmt ', Buffer.concat([u16(code, channels), u32(rate), u32(0), u16(0, bits), more]))
const floats = Buffer.from(new Float32Array([0.25, Number.NaN, -0.5]).buffer)
/** Names the real format in the first bytes of its sub-format. */
const extension = Buffer.concat([u16(22, 32), u32(4), u16(3), Buffer.alloc(14)])

test.each([
  ['the mean of two channels', riff(fmt(1, 2, 16), chunk('data', u16(8192, 16384))), [0.375]],
  ['24 bits below zero', riff(fmt(1, 1, 24), chunk('data', Buffer.from([0, 0, 0xc0]))), [-0.5]],
  ['8 bits', riff(fmt(1, 1, 8), chunk('data', Buffer.from([192, 64]))), [0.5, -0.5]],
  ['32 bits', riff(fmt(1, 1, 32), chunk('data', u32(0xc0000000))), [-0.5]],
  [
    'floats under an extensible header',
    riff(fmt(0xfffe, 1, 32, 24000, extension), chunk('data', floats)),
    [0.25, 0, -0.5],
  ],
  ['a file cut short', riff(fmt(1, 1, 16), chunk('data', u16(16384), 9999)), [0.5]],
  ['a chunk of odd length', riff(fmt(1, 1, 16), chunk('LIST', Buffer.from('odd')), chunk('data', u16(16384))), [0.5]],
])('reads %s', (_, bytes, samples) => {
  writeFileSync(file, bytes)
  expect(readWav(file)).toEqual({ samples: new Float32Array(samples), rate: 24000 })
})

test.each([
  ['Not a WAV file: ', Buffer.from('ID3')],
  ['Broken WAV file: ', riff(fmt(1, 1, 16))],
  ['Broken WAV file: ', riff(chunk('data', u16(1)))],
  ['Broken WAV file: ', riff(fmt(1, 0, 16), chunk('data', u16(1)))],
  ['Broken WAV file: ', riff(fmt(1, 1, 0), chunk('data', u16(1)))],
  ['Broken WAV file: ', riff(fmt(1, 1, 16, 0), chunk('data', u16(1)))],
  // Packed telephone sound, which would be loud noise.
  ['Broken WAV file: ', riff(fmt(7, 1, 8), chunk('data', u16(1)))],
])('refuses with "%s"', (sentence, bytes) => {
  writeFileSync(file, bytes)
  expect(() => readWav(file)).toThrow(sentence + file)
})

test('a header that tells of thousands of channels takes no memory for them', () => {
  writeFileSync(file, riff(fmt(1, 65_535, 32), chunk('data', u16(1, 2))))
  expect(blockReader()(file, () => () => {}).frames).toBe(0)
})

test('writes samples held to full scale, whole or not at all', () => {
  const samples = new Float32Array([1.5, -1.5, 0.5])
  writeWav(file, samples, 22050)
  expect(new Int16Array(new Uint8Array(readFileSync(file).subarray(44)).buffer)).toEqual(
    new Int16Array([32767, -32767, 16384]),
  )
  writeWav(file, samples, 22050, { float: true })
  expect(readWav(file)).toEqual({ samples: new Float32Array([1, -1, 0.5]), rate: 22050 })
  const taken = join(dir, 'folder.wav')
  mkdirSync(taken)
  expect(() => writeWav(taken, samples, 22050)).toThrow()
  expect(existsSync(`${taken}.part`)).toBe(false)
})

test('cuts dead air, resamples, fades and measures', () => {
  const tone = (from: number, to: number, secs: number, level = 0.5) =>
    Float32Array.from({ length: secs * 24000 }, (_, n) => (n >= from * 24000 && n < to * 24000 ? level : 0))
  const take = tone(1, 2, 3)
  const kept = trim(take, 24000)
  expect([kept.length, kept.byteOffset / 4]).toEqual([27_840, 22_080])
  expect(trim(tone(0, 1, 1, 0.001), 24000)).toHaveLength(0)
  expect(resample(new Float32Array(100), 48000, 24000)).toHaveLength(50)
  expect(resample(new Float32Array(100).fill(1), 22050, 24000)).toHaveLength(109)
  expect(resample(new Float32Array([0, 1]), 1, 2)).toEqual(new Float32Array([0, 0.5, 1, 0.5]))
  expect(Array.from(fadeEnds(new Float32Array(10).fill(1), 24000), each => Number(each.toFixed(1)))).toEqual([
    0, 0.2, 0.4, 0.6, 0.8, 0.8, 0.6, 0.4, 0.2, 0,
  ])
  expect(speechLevel(take, 24000)).toBeCloseTo(-6.02, 2)
  expect([speechLevel(new Float32Array(9000), 24000), peak(new Float32Array([0.1, -0.7]))]).toEqual([
    -99,
    Math.fround(0.7),
  ])
})
