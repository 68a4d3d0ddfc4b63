import { readFileSync } from 'node:fs'
import { freemem, totalmem } from 'node:os'
import { askTool, powerShell, type RunTool, runTool } from '../run-tool.ts'
import type { MemoryReading } from '../types.ts'
import { GB, oneDecimal } from '../units.ts'

/** What a reading is made from; tests put in another computer. */
export interface MemorySource {
  run: RunTool
  /** Text of a kernel file; throws when there is none. */
  read: (file: string) => string
  totalBytes: () => number
  freeBytes: () => number
}

const thisComputer: MemorySource = {
  run: runTool,
  read: file => readFileSync(file, 'utf8'),
  totalBytes: totalmem,
  freeBytes: freemem,
}

const TOOL = { timeoutMs: 2_500, maxBytes: 256 * 1024 }
const KB = 1024
const MAC_PAGE = 16_384
const MAC_PAGES = ['free', 'inactive', 'speculative', 'purgeable']

/** The figures that a system gives; what it doesn't tell is left out. */
type Figures = Partial<Omit<MemoryReading, 'totalGB'>>

const numberIn = (text: string, pattern: RegExp) => {
  const found = pattern.exec(text)?.[1]
  return found === undefined ? undefined : Number(found)
}

async function readMac({ run }: MemorySource, totalGB: number): Promise<Figures> {
  const pages = await askTool(run, 'vm_stat', [], TOOL)
  const pageSize = numberIn(pages, /page size of (\d+) bytes/) ?? MAC_PAGE
  const counted = MAC_PAGES.reduce(
    (sum, kind) => sum + (numberIn(pages, new RegExp(`Pages ${kind}:\\s*(\\d+)`)) ?? 0),
    0,
  )
  const pagesGB = pages ? (counted * pageSize) / GB : undefined
  const names = ['-n', 'kern.memorystatus_level', 'kern.memorystatus_vm_pressure_level']
  const [share = Number.NaN, level = Number.NaN] = (await askTool(run, 'sysctl', names, TOOL))
    .trim()
    .split(/\s+/)
    .map(text => Number.parseInt(text, 10))
  const pressure = level >= 4 ? 'critical' : level === 2 ? 'warn' : 'ok'
  if (!(share >= 1 && share <= 100)) return { availableGB: pagesGB, pressure }
  // The pages leave out what the system can win back by compressing memory.
  return { availableGB: Math.max(pagesGB ?? 0, (totalGB * share) / 100), pressure, freePct: share }
}

function readLinux({ read }: MemorySource): Figures {
  const text = (file: string) => {
    try {
      return read(file)
    } catch {
      return ''
    }
  }
  const available = numberIn(text('/proc/meminfo'), /^MemAvailable:\s*(\d+)/m)
  /** Per cent of the last ten seconds in which every task waited for memory. */
  const waiting = numberIn(text('/proc/pressure/memory'), /full avg10=([\d.]+)/) ?? 0
  return {
    availableGB: available ? (available * KB) / GB : undefined,
    pressure: waiting >= 20 ? 'critical' : waiting >= 5 ? 'warn' : 'ok',
  }
}

/** This computer's memory now. Never rejects: a figure that can't be read falls back to the system's free memory. */
export async function memory(
  platform: string = process.platform,
  source: MemorySource = thisComputer,
): Promise<MemoryReading> {
  const totalGB = source.totalBytes() / GB
  const figures: Figures =
    platform === 'darwin' ? await readMac(source, totalGB) : platform === 'linux' ? readLinux(source) : {}
  return {
    totalGB,
    availableGB: oneDecimal(figures.availableGB ?? source.freeBytes() / GB),
    pressure: figures.pressure ?? 'ok',
    freePct: figures.freePct ?? null,
  }
}

const COMMIT_EVERY_MS = 3_000
const COMMIT_QUERY = '(Get-CimInstance Win32_OperatingSystem).FreeVirtualMemory'

/**
 * Reads how much more memory Windows may still give programs (GB, null when unknown): that is what really runs out
 * there. Each reading starts PowerShell, so callers within three seconds get the last answer.
 */
export function commitReader({ run = runTool as RunTool, now = Date.now } = {}) {
  let startedAt = 0
  let freeGB: number | null = null
  return async () => {
    if (now() - startedAt < COMMIT_EVERY_MS) return freeGB
    startedAt = now()
    const kilobytes = Number.parseInt((await askTool(run, 'powershell.exe', powerShell(COMMIT_QUERY), TOOL)).trim(), 10)
    freeGB = kilobytes > 0 ? (kilobytes * KB) / GB : null
    return freeGB
  }
}

export const commitFreeGB = commitReader()
