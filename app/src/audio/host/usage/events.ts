// All that the usage counts may say: a name, a label from its list, and up to four whole numbers. The site holds the
// same list.

import { clamp, stringOf } from '../../../common/values.ts'

export const EVENTS = {
  app_open: [],
  session: [],
  book_new: ['paste', 'file', 'web', 'text_app', 'library', 'other'],
  cast: [],
  voice: ['starter', 'cloned', 'designed', 'other'],
  recorded: ['qwen', 'kokoro', 'other'],
  check: [],
  translate: [],
  export: ['mp3', 'm4b', 'wav', 'zip', 'other'],
  library: ['save', 'get', 'share', 'audio'],
  signin: ['browser', 'code', 'skipped', 'out'],
  download: ['voices', 'engine', 'listener', 'other'],
  hardware: ['cpu', 'cuda', 'metal', 'other'],
  memory_low: ['refused', 'stepped_down', 'stopped'],
  update: ['checked', 'available', 'downloaded', 'installed'],
  app_error: ['main', 'renderer', 'engine', 'export', 'download', 'other'],
  page_crash: ['crashed', 'oom', 'killed', 'other'],
  feedback: ['idea', 'problem', 'praise', 'other'],
  usage_off: [],
} as const

export type EventName = keyof typeof EVENTS

/** A number that is 0 is left out. */
export type UsageEvent = { e: EventName; l?: string } & Partial<Record<'n1' | 'n2' | 'n3' | 'n4', number>>

export const MAX_NUMBER = 1_000_000

const isEvent = (name: string): name is EventName => Object.hasOwn(EVENTS, name)

const among = (labels: readonly string[], label: string) => (labels.includes(label) ? label : 'other')

function wholeNumber(value: unknown) {
  const number = Number(value)
  return Number.isFinite(number) ? clamp(Math.round(number), 0, MAX_NUMBER) : 0
}

/** Null for what the list doesn't hold. */
export function cleanEvent(name: string, label?: unknown, ...numbers: unknown[]): UsageEvent | null {
  if (!isEvent(name)) return null
  const labels: readonly string[] = EVENTS[name]
  const l = among(labels, stringOf(label).trim().toLowerCase())
  if (labels.length && !labels.includes(l)) return null
  const counts = numbers.slice(0, 4).map((value, n) => [`n${n + 1}`, wholeNumber(value)])
  return { e: name, ...(labels.length > 0 && { l }), ...Object.fromEntries(counts.filter(([, count]) => count)) }
}

const SOURCES = new Map([
  ['paste', 'paste'],
  ['file', 'file'],
  ['url', 'web'],
  ['text-book', 'text_app'],
  ['library', 'library'],
])

export const sourceLabel = (kind: unknown) => SOURCES.get(stringOf(kind)) ?? 'other'

export const engineLabel = (id: unknown) => ['qwen', 'kokoro'].find(name => stringOf(id).includes(name)) ?? 'other'

export const formatLabel = (format: unknown) => among(EVENTS.export, stringOf(format).toLowerCase() || 'm4b')

export const problemKind = (kind: string) => among(EVENTS.app_error, kind)

const LOG_SOURCES: readonly (readonly [RegExp, string])[] = [
  [/^(app|main|account)$/, 'main'],
  [/^(page|renderer)$/, 'renderer'],
  [/^(download|pack)$/, 'download'],
  [/^export$/, 'export'],
  [/local-ai|engine|voice|recorder|gpu/, 'engine'],
]

/** The kind of an error, by the source of its line in the log. */
export const errorKind = (source: string) => LOG_SOURCES.find(([names]) => names.test(source))?.[1] ?? 'other'

/** Null for a page that ended as it should. */
export const crashReason = (reason: string) => (reason === 'clean-exit' ? null : among(EVENTS.page_crash, reason))
