import { createHash } from 'node:crypto'
import { join } from 'node:path'
import type { Line } from '../../book/project/records.ts'

/** The version of the shape step: raising it shapes every take again. */
export const VERSION = 18

export interface ShapeItem {
  /** The line's id. */
  id: string
  wav: string
  out: string
  words: { w: string; t1: number }[]
  srcSecs: number
  text: string
  /** The line's place in its paragraph, and the paragraph's lines. */
  paraPos: number
  paraLen: number
  /** The line it carries on from. */
  prev?: { out: string; wav: string }
}

export interface ShapeOptions {
  /** Where shaped copies are kept. */
  dir: string
  fileOf: (line: Line) => string | null | undefined
  exists: (file: string) => boolean
  /** In milliseconds. */
  mtime: (file: string) => number
}

function heardWords(value: unknown): ShapeItem['words'] {
  return Array.isArray(value) ? value.map(({ w, t1 }: ShapeItem['words'][number]) => ({ w, t1 })) : []
}

/**
 * The takes whose phrases still have to be shaped, and the copies that are ready, by line id. Only the Qwen voices
 * slide every phrase downhill. A copy's name holds all it depends on, the line before included, so a new take gives
 * new names to every line that carries on from it.
 */
export function itemsFor(lines: readonly Line[], { dir, fileOf, exists, mtime }: ShapeOptions) {
  const paragraphs = new Map<number | undefined, Line[]>()
  for (const line of lines) {
    const para = line.refs?.[0]?.para
    const known = paragraphs.get(para)
    if (known) known.push(line)
    else paragraphs.set(para, [line])
  }
  const places = new Map([...paragraphs.values()].flatMap(list => list.map((line, n) => [line, { list, n }] as const)))
  const shapedAs = new Map<Line, string>()
  const todo: ShapeItem[] = []
  const ready = new Map<string, string>()

  const carriesOnFrom = (line: Line, before: Line | undefined) => {
    if (!before || before.voice !== line.voice || (before.kind === 'quote') !== (line.kind === 'quote')) return
    const wav = fileOf(before)
    return wav && exists(wav) ? { out: shapedAs.get(before) ?? '', wav } : undefined
  }

  for (const line of lines) {
    const take = line.takes[line.take]
    if (!take?.engine?.startsWith('qwen')) continue
    const wav = fileOf(line)
    const place = places.get(line)
    if (!wav || !place || !exists(wav)) continue
    const said = { text: line.spoken || line.text || '', paraPos: place.n, paraLen: place.list.length }
    const prev = carriesOnFrom(line, place.list[place.n - 1])
    const before = prev ? prev.out || `${prev.wav}:${mtime(prev.wav)}` : ''
    const key = [wav, mtime(wav), JSON.stringify(said), before, VERSION].join('|')
    const out = join(dir, `${createHash('sha1').update(key).digest('hex').slice(0, 20)}.wav`)
    shapedAs.set(line, out)
    if (exists(out)) ready.set(line.id, out)
    else
      todo.push({
        id: line.id,
        wav,
        out,
        words: heardWords(take.m?.words),
        srcSecs: take.secs ?? take.m?.secs ?? 0,
        ...said,
        ...(prev && { prev }),
      })
  }
  return { todo, ready }
}
