import { spawn } from 'node:child_process'
import { rmSync } from 'node:fs'
import { clamp } from '../../../common/values.ts'
import { intoPlace } from '../../sound/files.ts'
import { wavInfo } from '../../sound/wav-blocks.ts'
import { ffmpegPath, ownTurn, reading, reportOf, run } from './ffmpeg.ts'

/** What a sound file is, as the converter describes it. */
export interface Probe {
  secs: number
  /** 0 when the file doesn't say. */
  kbps: number
  rate: number
  /** The layout: "mono", "stereo" … */
  channels: string
  codec: string
  /** Whether it carries a picture. */
  cover: boolean
}

export async function probe(file: string): Promise<Probe | null> {
  const said = await reportOf(['-i', file])
  if (said === null) return null
  const [, hours, minutes, seconds] = /Duration: (\d+):(\d+):(\d+(?:\.\d+)?)/.exec(said) ?? []
  const audio = /Stream #\S+: Audio: (\w+)[^\n]*?, (\d+) Hz, ([^,\s]+)([^\n]*)/.exec(said)
  return {
    secs: Number(hours ?? 0) * 3600 + Number(minutes ?? 0) * 60 + Number(seconds ?? 0),
    kbps: Number(/, (\d+) kb\/s\s*$/.exec(audio?.[4] ?? '')?.[1] ?? 0),
    rate: Number(audio?.[2] ?? 0),
    channels: audio?.[3] ?? '',
    codec: audio?.[1] ?? '',
    cover: /Stream #\S+: Video:/.test(said),
  }
}

/** Levels in dB, -Infinity for digital silence; `floor` is the quietest half second. */
export interface Scan {
  rms: number
  floor: number
  /** Seconds of quiet at the start and at the end. */
  head: number
  tail: number
  secs: number
}

const SCAN_RATE = 22_050
/** 50 ms. */
const WINDOW = 1103
const HALF_SECOND = 10
const QUIET_DB = -60

const db = (meanSquare: number) => 10 * Math.log10(meanSquare)
const hundredths = (samples: number) => Math.round((samples / SCAN_RATE) * 100) / 100

/** Measures samples as they arrive, keeping only the last half second. */
function scanner() {
  const recent: number[] = []
  let total = 0
  let sumOfAll = 0
  let sum = 0
  let filled = 0
  let lowest = Number.NaN
  let head = 0
  let loudEnd = 0

  function closeWindow() {
    const start = total - filled
    if (db(sum / filled) >= QUIET_DB) {
      if (!loudEnd) head = start
      loudEnd = total
    }
    recent.push(sum)
    if (recent.length > HALF_SECOND) recent.shift()
    if (recent.length === HALF_SECOND) {
      const level = recent.reduce((all, each) => all + each, 0) / (HALF_SECOND * WINDOW)
      if (!(level >= lowest)) lowest = level
    }
    sumOfAll += sum
    sum = 0
    filled = 0
  }

  return {
    add(samples: Float32Array) {
      for (const sample of samples) {
        sum += sample * sample
        total++
        if (++filled === WINDOW) closeWindow()
      }
    },
    result(): Scan | null {
      if (filled) closeWindow()
      if (!total) return null
      const quiet = !loudEnd
      return {
        rms: db(sumOfAll / total),
        floor: db(lowest),
        head: hundredths(quiet ? total : head),
        tail: hundredths(total - loudEnd),
        secs: total / SCAN_RATE,
      }
    },
  }
}

/** Measures a file's quiet and loud; null when it holds no sound, or the converter can't be started or is stopped. */
export async function scan(file: string, signal?: AbortSignal) {
  await ownTurn()
  return new Promise<Scan | null>(resolve => {
    const to = ['-ac', '1', '-ar', String(SCAN_RATE), '-f', 'f32le', '-']
    const child = spawn(ffmpegPath(), ['-hide_banner', '-nostdin', '-v', 'error', ...reading(['-i', file]), ...to], {
      stdio: ['ignore', 'pipe', 'ignore'],
      windowsHide: true,
      signal,
    })
    const heard = scanner()
    let rest = Buffer.alloc(0)
    child.stdout.on('data', (piece: Buffer) => {
      const bytes = rest.length ? Buffer.concat([rest, piece]) : piece
      const whole = bytes.length - (bytes.length % 4)
      // A copy, for floats can only be read from a place divisible by four.
      heard.add(new Float32Array(new Uint8Array(bytes.subarray(0, whole)).buffer))
      rest = Buffer.from(bytes.subarray(whole))
    })
    child.on('error', () => resolve(null))
    child.on('close', () => resolve(heard.result()))
  })
}

/** Loudness by EBU R128. A number is NaN where the sound is too quiet or too short for it. */
export interface Loudness {
  lufs: number
  /** dBTP. */
  truePeak: number
  lra: number
  threshold: number
}

/** What the measure tells of sound that is too quiet or too short. */
const SILENT = -70

/** Takes a file, or the converter's own input arguments. A whole book is heard for minutes; null when it is stopped. */
export async function measure(input: string | string[], signal?: AbortSignal): Promise<Loudness | null> {
  const from = typeof input === 'string' ? ['-i', input] : input
  // It tells its figures each tenth of a second too, unless they are meant for who asks for more words.
  const said = await reportOf(
    [...from, '-af', 'aresample=48000,ebur128=peak=true:framelog=verbose', '-f', 'null', '-'],
    signal,
  )
  const [, summary] = /.*Summary:(.*)/s.exec(said ?? '') ?? []
  if (!summary) return null
  const figure = (name: string) => Number(new RegExp(`${name}: +(\\S+)`).exec(summary)?.[1])
  const lufs = figure('I')
  return {
    lufs: lufs > SILENT ? lufs : Number.NaN,
    truePeak: figure('Peak'),
    lra: figure('LRA'),
    threshold: figure('Threshold'),
  }
}

/** Changes a WAV file's speed, from half to double, without changing its pitch; gives its new length in seconds. */
export async function tempo(file: string, factor: number) {
  const changed = `${file}.tempo.wav`
  const speed = clamp(factor, 0.5, 2).toFixed(3)
  try {
    await run(['-i', file, '-filter:a', `atempo=${speed}`, '-c:a', 'pcm_f32le', changed])
    intoPlace(changed, file)
  } catch (error) {
    rmSync(changed, { force: true })
    throw error
  }
  return wavInfo(file).secs
}
