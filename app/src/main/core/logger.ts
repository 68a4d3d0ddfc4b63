// What happened, so that a problem can be explained: one file a day, seven days long, scrubbed before a line is
// written or kept. Logging is best effort and never fails its caller.

import { appendFileSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { scrubber } from './scrub.ts'

export type Level = 'info' | 'warn' | 'error'

export interface LastError {
  /** ISO time. */
  at: string
  source: string
  message: string
  detail: string
}

const KEPT_LINES = 400
const EARLIER_LINES = 60
const LINE_LENGTH = 2_000
const DAYS_KEPT = 7
const FILE_NAME = /^app-\d{4}-\d{2}-\d{2}\.log$/

let folder = ''
let recent: string[] = []
let lastError: LastError | null = null
const listeners: ((source: string) => void)[] = []

/** The text without keys, tokens, passwords, cookies, e-mail addresses and user names. */
export const scrub = scrubber()

const oneLine = (text: string) => text.replace(/\s+/g, ' ')

function attempt(work: () => void) {
  try {
    work()
  } catch {}
}

function earlierLines() {
  const oldest = Date.now() - DAYS_KEPT * 86_400_000
  const files = readdirSync(folder).filter(name => FILE_NAME.test(name))
  const kept = files.filter(name => {
    const file = join(folder, name)
    if (statSync(file).mtimeMs >= oldest) return true
    attempt(() => rmSync(file))
    return false
  })
  const newest = kept.sort().at(-1)
  if (!newest) return []
  return readFileSync(join(folder, newest), 'utf8').split('\n').filter(Boolean).slice(-EARLIER_LINES).map(scrub)
}

/** Opens the log in a profile folder. Lines logged before stay in memory. */
export function init(userData: string) {
  folder = join(userData, 'logs')
  attempt(() => mkdirSync(folder, { recursive: true }))
  attempt(() => {
    const earlier = earlierLines()
    if (earlier.length) recent = ['--- earlier session ---', ...earlier, '--- this session ---', ...recent]
  })
}

function detailText(extra: unknown) {
  if (extra === undefined || extra === null || extra === '') return ''
  if (typeof extra === 'string') return extra
  try {
    return JSON.stringify(extra) ?? '[detail not readable]'
  } catch {
    return '[detail not readable]'
  }
}

export function log(level: Level, source: string, message: unknown, extra?: unknown) {
  const at = new Date().toISOString()
  const from = source || 'app'
  const text = scrub(message)
  const detail = scrub(detailText(extra))
  const head = `${at} ${(level || 'info').toUpperCase().padEnd(5)} ${from.padEnd(9)} `
  const line = (head + oneLine(text).trim() + (detail && ` ${oneLine(detail)}`)).slice(0, LINE_LENGTH)
  recent.push(line)
  if (recent.length > KEPT_LINES) recent = recent.slice(-KEPT_LINES)

  if (level === 'error') {
    lastError = { at, source: from, message: text.slice(0, 600), detail: detail.slice(0, 1_500) }
    for (const listener of listeners) attempt(() => listener(from))
  }
  if (folder) attempt(() => appendFileSync(join(folder, `app-${at.slice(0, 10)}.log`), `${line}\n`))
}

/** The last lines, for a details view or a problem report. */
export const tail = (count?: number) => recent.slice(-(count || 80)).join('\n')

export const last = () => lastError

/** Hears the source of every error line. */
export function onError(listener: (source: string) => void) {
  if (typeof listener === 'function') listeners.push(listener)
}

/** The log folder; '' before `init`. */
export const dir = () => folder
