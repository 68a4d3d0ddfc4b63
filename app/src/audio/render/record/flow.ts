import type { Line, LineStyle } from '../../book/project/records.ts'
import { speakable } from '../../book/speech/segment.ts'

type FlowLine = Pick<Line, 'id' | 'refs' | 'kind' | 'voice' | 'text' | 'spoken'>

/** What decides whether two lines are read in one breath. */
export interface FlowSpec {
  spoken: string
  voice?: string | null
  speed?: number
  style?: Pick<LineStyle, 'instruct' | 'steady'>
}

export interface FlowItem {
  line: FlowLine
  spec: FlowSpec
}

/** A sentence spoken along only for its intonation, then dropped. */
export interface Context {
  line: FlowLine
  spec: FlowSpec
  /** Another voice's line, which the window answers. */
  reply?: true
}

export interface Window<Item extends FlowItem = FlowItem> {
  items: Item[]
  before: Context | null
  after: Context | null
}

export interface Part {
  id: string | null
  text: string
  /** Null for what is dropped. */
  out: string | null
}

export interface FlowOptions {
  /** Needed for any context. */
  specOf?: (line: FlowLine) => FlowSpec
  maxChars?: number
  maxLines?: number
  context?: boolean
  after?: boolean
  reply?: boolean
}

/** How much an engine reads well in one go. An engine that is not listed reads every line alone. */
export const LIMITS: Readonly<Partial<Record<string, { maxChars: number; maxLines: number }>>> = {
  // Below the length at which it splits a text by itself.
  kokoro: { maxChars: 380, maxLines: 4 },
  edge: { maxChars: 600, maxLines: 5 },
  // Long passages degrade its reading.
  qwen: { maxChars: 300, maxLines: 3 },
}

/** A longer sentence is never spoken again only for its tone. */
export const CONTEXT_MAX = 220

/** Lines are only spoken together when their keys are equal. */
export const keyOf = ({ voice, speed, style }: FlowSpec) =>
  JSON.stringify([voice ?? null, Math.round((speed ?? 1) * 100), style?.instruct || '', !!style?.steady])

const firstPara = (line: FlowLine) => line.refs?.[0]?.para
const lastPara = (line: FlowLine) => line.refs?.at(-1)?.para

const follows = (a: FlowLine, b: FlowLine) => lastPara(a) !== undefined && lastPara(a) === firstPara(b)

/** Whether line b answers line a. */
export function dialogue(a: FlowLine | undefined, b: FlowLine | undefined) {
  if (!a || !b || a.voice === b.voice || (a.kind !== 'quote' && b.kind !== 'quote')) return false
  const from = lastPara(a)
  const to = firstPara(b)
  return from !== undefined && to !== undefined && (to === from || to === from + 1)
}

const saidOf = (line: FlowLine) => line.spoken || line.text

/** Puts neighbouring lines that one voice reads alike into windows, each spoken as one passage. */
export function groups<Item extends FlowItem>(
  lines: readonly FlowLine[],
  items: readonly Item[],
  { specOf, maxChars = 380, maxLines = 4, context = true, after = true, reply = false }: FlowOptions = {},
) {
  const place = new Map(lines.map((line, n) => [line.id, n]))
  const at = (line: FlowLine) => place.get(line.id) ?? -1
  const sorted = items.toSorted((a, b) => at(a.line) - at(b.line))
  const windows: Window<Item>[] = []
  let chars = 0
  for (const item of sorted) {
    const open = windows.at(-1)
    const last = open?.items.at(-1)
    const length = item.spec.spoken.length
    const joins =
      open &&
      last &&
      at(last.line) + 1 === at(item.line) &&
      follows(last.line, item.line) &&
      keyOf(last.spec) === keyOf(item.spec) &&
      open.items.length < maxLines &&
      chars + length + 1 <= maxChars
    if (joins) {
      open.items.push(item)
      chars += length + 1
    } else {
      windows.push({ items: [item], before: null, after: null })
      chars = length
    }
  }
  if (!context || !specOf) return windows

  const recorded = new Set(items.map(item => item.line.id))
  /** The line as context, when it is read like the window and short enough. */
  const alike = (line: FlowLine, key: string): Context | null => {
    if (!speakable(saidOf(line))) return null
    const spec = specOf(line)
    return keyOf(spec) === key && spec.spoken.length <= CONTEXT_MAX ? { line, spec } : null
  }
  for (const window of windows) {
    const first = window.items[0]
    const last = window.items.at(-1)!.line
    const key = keyOf(first.spec)
    const previous = lines[at(first.line) - 1]
    const next = lines[at(last) + 1]
    if (previous && follows(previous, first.line)) window.before = alike(previous, key)
    if (!window.before && reply && dialogue(previous, first.line)) {
      const spoken = saidOf(previous)
      if (speakable(spoken) && spoken.length <= CONTEXT_MAX)
        window.before = { line: previous, spec: { spoken }, reply: true }
    }
    // A next line that is recorded too opens a window of its own, with this one's last line before it.
    if (after && next && !recorded.has(next.id) && follows(last, next)) window.after = alike(next, key)
  }
  return windows
}

/** What is spoken for a window, in order. */
export function partsOf<Item extends FlowItem>({ items, before, after }: Window<Item>, outOf: (item: Item) => string) {
  const dropped = (context: Context | null): Part[] =>
    context ? [{ id: null, text: context.spec.spoken, out: null }] : []
  const kept = items.map((item): Part => ({ id: item.line.id, text: item.spec.spoken, out: outOf(item) }))
  return [...dropped(before), ...kept, ...dropped(after)]
}

/** Whether a window is worth speaking as one passage. */
export const flows = ({ items, before, after }: Window) => items.length > 1 || !!before || !!after

/** Whether a window answers another voice, which calls for calmer sampling. */
export const steadyReply = ({ before }: Window) => before?.reply === true
