import { existsSync } from 'node:fs'
import { clamp } from '../../../common/values.ts'
import type { Pauses } from '../../book/project/records.ts'
import { isHeading } from '../../book/speech/segment.ts'
import { fadeInPlace, resample, speechLevel, trim } from '../../sound/sound.ts'
import { blockReader } from '../../sound/wav-blocks.ts'
import { isTag, shapeDb, TAG_DB } from './levels.ts'
import { type Placed, writeMix } from './mix.ts'
import { naturalGap, opensQuote, type Spoken, turnGap, wordCount } from './pauses.ts'
import { roomFor } from './room-tone.ts'
import { concat, keptPieces } from './tighten.ts'

export const RATE = 24_000

export interface PlannedLine {
  id: string
  text: string
  kind: string
  voice: string
  /** The paragraphs of its first and its last piece. */
  first: number
  last: number
  before: number
  after: number
  file: string | null
}

/** All that a chapter's joining needs, as plain data that can go to a thread. */
export interface ChapterPlan {
  out: string
  title: string | null
  lines: PlannedLine[]
  scenes: number[]
  /** `comma` is the shortest pause kept at a mark. */
  pauses: Pauses & { comma?: number }
  natural: boolean
  roomTone: boolean
  tail: number
}

/** Where a line stands in the recording, in seconds; `lineId` is "title" for the spoken chapter title. */
export interface MapEntry {
  lineId: string
  t0: number
  t1: number
  missing?: true
}

interface Take {
  samples: Float32Array
  level: number
}

/** Reads recordings free of dead air. What it gives holds until the next: all pass through the same memory. */
function cleanReader() {
  const read = blockReader()
  let whole = new Float32Array(10 * RATE)
  return (file: string) => {
    let length = 0
    const { rate } = read(file, ({ frames }) => {
      if (whole.length < frames) whole = new Float32Array(frames)
      return block => {
        whole.set(block, length)
        length += block.length
      }
    })
    return trim(resample(whole.subarray(0, length), rate, RATE), RATE)
  }
}

/** A line's take, ready to be placed; null when there is none that can be used. */
function takeOf({ file, text }: PlannedLine, { natural, pauses }: ChapterPlan, read: (file: string) => Float32Array) {
  if (!file) return null
  try {
    const cut = read(file)
    const samples = concat(natural ? keptPieces(cut, text, RATE, pauses.comma, pauses.commaMax) : [cut])
    return samples.length ? { samples, level: speechLevel(samples, RATE) } : null
  } catch {
    return null
  }
}

function chapterLevel(takes: (Take | null)[]) {
  const heard = takes.flatMap(take => (take && take.level > -60 ? take.level : [])).sort((a, b) => a - b)
  return heard[Math.floor(heard.length / 2)] ?? -20
}

const isQuote = ({ kind, text }: PlannedLine) => kind === 'quote' || opensQuote(text)

interface Paragraph {
  words: number
  speech: boolean
  lines: number
  placed: number
}

function paragraphsOf(lines: PlannedLine[]) {
  const all = new Map<number, Paragraph>()
  for (const line of lines) {
    const paragraph = all.get(line.first) ?? { words: 0, speech: false, lines: 0, placed: 0 }
    all.set(line.first, paragraph)
    paragraph.words += wordCount(line.text)
    paragraph.speech ||= isQuote(line)
    paragraph.lines++
  }
  return all
}

/** How far a take is brought to the chapter's level, in dB; a narrator's takes may stay 2 dB apart. */
function fitDb(chapter: number, take: number, natural: boolean) {
  const fit = clamp(chapter - take, -9, 9)
  if (!natural) return Math.abs(fit) > 1 ? fit : 0
  return Math.sign(fit) * Math.max(0, Math.abs(fit) - 2)
}

/** Joins a chapter's takes into one recording and writes it; gives its length and where each line stands. */
export function joinChapter(plan: ChapterPlan) {
  const { lines, pauses, natural } = plan
  const read = cleanReader()
  const title = plan.title && existsSync(plan.title) ? read(plan.title).slice() : null
  const takes = lines.map(line => takeOf(line, plan, read))
  const level = chapterLevel(takes)
  const paragraphs = paragraphsOf(lines)
  const scenes = new Set(plan.scenes)
  const map: MapEntry[] = []
  const pieces: Placed[] = []
  let clock = 0

  const now = () => Math.round((clock / RATE) * 1000) / 1000
  const pause = (secs: number) => {
    if (secs > 0) clock += Math.round(secs * RATE)
  }
  const place = (lineId: string, samples: Float32Array, gain = 1) => {
    const t0 = now()
    if (gain !== 1) for (let n = 0; n < samples.length; n++) samples[n] *= gain
    pieces.push({ at: clock, samples: fadeInPlace(samples, RATE) })
    clock += samples.length
    map.push({ lineId, t0, t1: now() })
  }
  const spoken = ({ first, ...line }: PlannedLine): Spoken => {
    const { words, speech } = paragraphs.get(first)!
    return { ...line, paraWords: words, speech }
  }

  function pauseBetween(a: PlannedLine, b: PlannedLine) {
    if (a.last === b.first) return naturalGap(spoken(a), spoken(b), turnGap(a, b, pauses.line), 'line', natural)
    if (scenes.has(b.first) || isHeading(b.text)) return pauses.scene
    if (isHeading(a.text)) return Math.max(pauses.paragraph, 0.85 * (pauses.chapterTitle || 1.4))
    const inList = /[;,]\s*$/.test(a.text) && /^\s*\p{Ll}/u.test(b.text)
    if (inList) return Math.min(pauses.paragraph, 1.4 * pauses.line)
    return naturalGap(spoken(a), spoken(b), pauses.paragraph, 'paragraph', natural)
  }

  function gainOf(n: number, take: Take) {
    const line = lines[n]
    const paragraph = paragraphs.get(line.first)!
    let db = fitDb(level, take.level, natural)
    if (natural) {
      const besideQuote = [lines[n - 1], lines[n + 1]].some(other => other?.first === line.first && isQuote(other))
      if (besideQuote && isTag(line)) db += TAG_DB
      db += shapeDb(line.text, paragraph.placed, paragraph.lines)
    }
    paragraph.placed++
    return Math.abs(db) > 0.05 ? 10 ** (db / 20) : 1
  }

  if (title) {
    place('title', title)
    pause(pauses.chapterTitle)
  }
  let previous: PlannedLine | null = null
  for (const [n, line] of lines.entries()) {
    const take = takes[n]
    if (!take) {
      map.push({ lineId: line.id, t0: now(), t1: now(), missing: true })
      continue
    }
    if (previous) pause(pauseBetween(previous, line))
    pause(line.before)
    place(line.id, take.samples, gainOf(n, take))
    pause(line.after)
    previous = line
  }
  pause(plan.tail)

  const room = natural && plan.roomTone ? roomFor(clock, level, RATE) : null
  writeMix(plan.out, { pieces, length: clock, room }, RATE)
  return { secs: Math.round((clock / RATE) * 100) / 100, map }
}
