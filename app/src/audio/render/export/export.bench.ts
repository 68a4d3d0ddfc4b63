import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { readWav, writeWav } from '../../sound/wav.ts'
import { sayAt24k } from '../spoken-book.fixture.ts'
import { exportBook, joinRaw, run } from './index.ts'

const RATE = 24_000
const SECS = 120
const root = mkdtempSync(join(tmpdir(), 'bench-'))
const at = (name: string) => join(root, name)
const sentence = at('sentence.wav')
await sayAt24k('The boats had gone out long before dawn, and nobody in the town had seen them leave.', sentence)
const spoken = readWav(sentence).samples
const samples = Float32Array.from({ length: SECS * RATE }, (_, n) => spoken[n % spoken.length])
writeWav(at('part.wav'), samples, RATE)
const book = { title: 'Book', author: '', narrator: '' }
const part = { title: 'One', wav: at('part.wav') }

async function time(work: () => Promise<unknown>) {
  const start = performance.now()
  await work()
  return (performance.now() - start) / 1000
}

/** The best of two turns each, taken in turn: other work on the machine meets both alike. */
async function compare(format: 'm4b' | 'mp3', codec: string[]) {
  const level = 'volume=1dB,aresample=44100,alimiter=limit=0.56:attack=1:release=60:level=false'
  const args = ['-i', part.wav, '-af', level, '-ar', '44100', '-ac', '1', ...codec, at(`bare.${codec.at(-1)}`)]
  const bare: number[] = []
  const whole: number[] = []
  for (let turn = 0; turn < 2; turn++) {
    bare.push(await time(() => run(args)))
    whole.push(await time(() => exportBook([part], book, { format, outDir: at(format) })))
  }
  const [a, b] = [Math.min(...bare), Math.min(...whole)]
  console.log(
    `${format} of ${SECS / 60} minutes: ${b.toFixed(2)} s, the bare encode ${a.toFixed(2)} s, ${(b / a).toFixed(2)} times`,
  )
}

await compare('m4b', ['-c:a', 'aac', '-b:a', '96k', '-movflags', '+faststart', '-f', 'mp4'])
await compare('mp3', ['-c:a', 'libmp3lame', '-b:a', '192k', '-f', 'mp3'])

/** The most memory taken while a book is joined and measured, in MB. */
async function memoryFor(parts: number) {
  let most = 0
  const timer = setInterval(() => {
    most = Math.max(most, process.memoryUsage.rss())
  }, 10)
  await joinRaw(Array(parts).fill(part.wav), at('raw'))
  clearInterval(timer)
  return most / 2 ** 20
}
await memoryFor(1)
for (const parts of [5, 30])
  console.log(`memory, joining ${((parts * SECS) / 60).toFixed(0)} minutes: ${(await memoryFor(parts)).toFixed(0)} MB`)
rmSync(root, { recursive: true })
