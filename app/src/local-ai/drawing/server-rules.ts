import { mkdirSync, statSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import type RewritePattern from 'regexpu-core'
import { writeFileAtomic } from '../../common/files/atomic-file.ts'
import { ANY } from '../../common/files/form-version.ts'
import { readJson } from '../../common/files/json-file.ts'
import { textUpTo } from '../../common/text-up-to.ts'
import { isRecord } from '../../common/values.ts'
import { STUDIO_SITE } from '../addresses.ts'
import type { HttpFetch } from '../types.ts'
import { matchesInTime } from './patterns-in-time.ts'
import snapshot from './server-rules.json'

/** The patterns with which the studio site checks its panels. */
export const URL = `${STUDIO_SITE}/api/studio-rules.php`
export const MAX_BYTES = 200_000
export const MAX_PATTERN = 20_000
export const DAY = 24 * 60 * 60_000

const FILE = 'server-rules.json'
const MAX_PATTERNS = 20
const MAX_TEXT = 20_000

export interface SafetyPatterns {
  sexual: RegExp[]
  minor: RegExp[]
}

const CASE_SWITCH = /\(\?(?:[ims]+(?:-[ims]*)?|-[ims]+):/

function compile(source: unknown): RegExp[] {
  if (typeof source !== 'string' || !source || source.length > MAX_PATTERN) return []
  try {
    return [new RegExp(source, 'iu')]
  } catch {
    // Engines before 2025 know no groups that switch letter case off.
  }
  if (!CASE_SWITCH.test(source)) return []
  // Its tables are loaded here, not at the suite's start.
  const rewritePattern: typeof RewritePattern = createRequire(import.meta.url)('regexpu-core')
  try {
    // Both cases are written out by now: with the flag, the groups that mind them would no longer do so.
    return [new RegExp(rewritePattern(source, 'iu', { modifiers: 'transform' }), 'u')]
  } catch {
    return []
  }
}

/** The usable patterns of a site's answer, whatever it is. */
export function compileRules(rules: unknown): SafetyPatterns {
  const safety = isRecord(rules) && isRecord(rules.safety) ? rules.safety : {}
  const list = (patterns: unknown) => (Array.isArray(patterns) ? patterns.slice(0, MAX_PATTERNS).flatMap(compile) : [])
  return { sexual: list(safety.sexual), minor: list(safety.minor) }
}

let cacheDir = ''
let loaded: SafetyPatterns | null = null
/** Those of the site's newer list. */
let fetched = new Set<RegExp>()

/** Where the newer copy of the list is kept. */
export function setCacheDir(dir: string | null | undefined) {
  cacheDir = dir ?? ''
  loaded = null
}

const cached = () => (cacheDir ? readJson(join(cacheDir, FILE), null, ANY) : null)

/** The patterns in force: those this copy came with, and the site's newer ones. */
export function load(): SafetyPatterns {
  if (loaded) return loaded
  const [own, newer] = [compileRules(snapshot), compileRules(cached())]
  fetched = new Set([...newer.sexual, ...newer.minor])
  loaded = { sexual: [...own.sexual, ...newer.sexual], minor: [...own.minor, ...newer.minor] }
  return loaded
}

const hits = (patterns: readonly RegExp[], text: string) => {
  const start = text.slice(0, MAX_TEXT)
  const isOwn = (pattern: RegExp) => !fetched.has(pattern)
  return (
    patterns.some(pattern => isOwn(pattern) && pattern.test(start)) ||
    matchesInTime(
      patterns.filter(pattern => !isOwn(pattern)),
      start,
    )
  )
}

export const sexualHit = (text: string | null | undefined) => hits(load().sexual, (text ?? '').toLowerCase())

/** Letter case stays: some patterns look for names. */
export const minorHit = (text: string | null | undefined) => hits(load().minor, text ?? '')

function isFresh(file: string) {
  try {
    const age = Date.now() - statSync(file).mtimeMs
    return age >= 0 && age < DAY
  } catch {
    return false
  }
}

/** Fetches a newer list, at most once a day unless forced; answers whether one was stored. Never rejects. */
export async function refresh(fetchFn: HttpFetch | null | undefined, force = false) {
  const dir = cacheDir
  const file = join(dir, FILE)
  if (!dir || !fetchFn || (!force && isFresh(file))) return false
  try {
    const answer = await fetchFn(URL, { headers: { Accept: 'application/json' }, cache: 'no-store' })
    if (!answer.ok) return false
    const text = await textUpTo(answer, MAX_BYTES)
    if (text === null) return false
    const { sexual, minor } = compileRules(JSON.parse(text))
    if (!sexual.length && !minor.length) return false
    mkdirSync(dir, { recursive: true })
    writeFileAtomic(file, text, { known: ANY })
    loaded = null
    return true
  } catch {
    return false
  }
}
