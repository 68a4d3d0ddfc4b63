// A book and a chapter as the page gets them.

import { join } from 'node:path'
import { chosenTake } from '../../book/project/line-sound.ts'
import type { Chapter, Line, Settings } from '../../book/project/records.ts'
import { standingOf } from '../../book/project/to-record.ts'
import { type Segment, segmentsOf } from '../../book/speech/segment.ts'
import { lastRender } from '../../render/assemble/index.ts'
import type { StudioCore } from '../core.ts'
import type { BookSummary, ChapterView, LineView } from '../types.ts'
import { ROLES } from '../voices/defaults.ts'
import { paceFactors } from '../voices/pace.ts'
import type { Book } from './book.ts'
import { sumOfStats } from './digest.ts'
import { wholeBook } from './shelf.ts'

/** The role voices and the cast's own, each once. */
export function voicesOf({ voices }: Settings, cast: Book['data']['cast']) {
  const all = [...ROLES.map(role => voices[role]), ...cast.map(({ voice }) => voice)]
  return new Set(all.flatMap(voice => voice || []))
}

function voiceLabels({ voices }: StudioCore, { data }: Book) {
  const used = [...voicesOf(data.settings, data.cast)]
  // The library reads every card of the person's voices for each question.
  const own = used.some(id => id.startsWith('my:')) ? voices.mine() : []
  return Object.fromEntries(used.map(id => [id, own.find(voice => voice.id === id)?.label || voices.label(id)]))
}

export function summaryOf(studio: StudioCore, book: Book): BookSummary {
  const pace = paceFactors(book)
  const chapters = book.data.chapters.map(({ id, title, words }) => {
    const secs = book.renderedSecs(id)
    return { id, title, words, stats: book.statsAt(id, pace), rendered: secs !== null, renderedSecs: secs ?? 0 }
  })
  const stats = sumOfStats(chapters.map(chapter => chapter.stats))
  try {
    book.noteProgress(stats)
  } catch {
    // Only the Library's card is behind then.
  }
  const { id, dir, coverFile } = book
  return {
    id,
    data: structuredClone(book.data),
    chapters,
    stats,
    dir,
    coverFile,
    voiceLabels: voiceLabels(studio, book),
  }
}

export const summary = async (studio: StudioCore, pid: unknown) => summaryOf(studio, await wholeBook(studio, pid))

/** Gives the first quote that a line of this chapter reads, or null. */
export function quoteFinder({ paragraphs }: Chapter) {
  const cut = new Map<number, Segment[]>()
  return ({ refs }: Line) => {
    for (const { para, seg } of refs) {
      const segments = cut.get(para) ?? segmentsOf(paragraphs[para])
      cut.set(para, segments)
      if (segments[seg]?.kind === 'quote') return { pi: para, q: segments[seg].q }
    }
    return null
  }
}

function takesOf(line: Line, folder: string): Pick<LineView, 'take' | 'takes'> {
  const takes = line.takes.map(({ n, secs = 0, fp, flag = [], file }, i) => ({
    i,
    n,
    secs,
    current: i === line.take,
    stale: fp !== line.fp,
    flag,
    file: join(folder, String(file)),
  }))
  const chosen = chosenTake(line)
  if (!chosen) return { take: null, takes }
  const { n, secs, flag, file } = takes[line.take]
  const { okayed = false, m, mark = null, listened } = chosen
  return { take: { n, secs, file, flag, okayed, heard: m?.heard, mark, listened }, takes }
}

export function chapterViewOf(book: Book, cid: unknown): ChapterView {
  const chapter = book.chapter(cid)
  book.refreshFingerprints(chapter)
  const { id, title, paragraphs, scenes = [], attribution } = chapter
  const unsure = new Set(chapter.unsure)
  const quoteOf = quoteFinder(chapter)
  const folder = book.audioDir(id)
  const lines = chapter.lines.map((line): LineView => {
    const { refs, voice, text, spoken, textOverride, kind, status = 'new', style, locked, notes, refused } = line
    const quote = quoteOf(line)
    return {
      id: line.id,
      refs,
      voice,
      text,
      ...(spoken !== text && { spoken }),
      ...(textOverride && { say: textOverride }),
      kind,
      status,
      style: { ...style },
      locked,
      notes,
      quote: quote && { ...quote, unsure: unsure.has(`${quote.pi}:${quote.q}`) },
      standing: standingOf(line),
      ...(refused?.fp === line.fp && { refused: refused?.why }),
      ...takesOf(line, folder),
    }
  })
  return {
    id,
    title,
    paragraphs: [...paragraphs],
    scenes: [...scenes],
    attribution: { ...attribution },
    render: lastRender(book, id),
    stats: book.statsAt(id, paceFactors(book)),
    lines,
  }
}

export const chapter = async (studio: StudioCore, pid: unknown, cid: unknown) =>
  chapterViewOf(await wholeBook(studio, pid), cid)

/** Makes a change inside a chapter, in one go, and answers the chapter as it is then. */
export async function inChapter(
  studio: StudioCore,
  pid: unknown,
  cid: unknown,
  change: (book: Book, chapter: Chapter) => void,
) {
  const book = await wholeBook(studio, pid)
  change(book, book.chapter(cid))
  return chapterViewOf(book, cid)
}

/** The same for a change of the book, which may take its time. */
export async function inBook(studio: StudioCore, pid: unknown, change: (book: Book) => unknown) {
  const book = await wholeBook(studio, pid)
  await change(book)
  return summaryOf(studio, await book.readAll())
}
