import { readdirSync, readFileSync } from 'node:fs'
import { parseJson } from '../../common/files/json.ts'
import { isRecord } from '../../common/values.ts'
import { askTool, powerShell, type RunTool } from '../run-tool.ts'
import type { Gpu } from '../types.ts'
import { GB, gb, oneDecimal } from '../units.ts'
import { isBasicDisplay, isBuiltIn } from './gpu-names.ts'

const TOOL_MS = 6_000
const POWERSHELL_MS = 9_000

/** A chip with less memory of its own shares the computer's. */
const SET_ASIDE = 1.5 * GB

const NVIDIA_QUERY = ['--query-gpu=name,memory.total', '--format=csv,noheader,nounits']

async function nvidiaCards(run: RunTool): Promise<Gpu[]> {
  const rows = await askTool(run, 'nvidia-smi', NVIDIA_QUERY, { timeoutMs: TOOL_MS })
  return rows.split(/\r?\n/).flatMap(row => {
    const [, name, mib] = /^(.*),\s*(\d+)\s*$/.exec(row) ?? []
    return name?.trim()
      ? [{ name: name.trim(), vendor: 'NVIDIA' as const, vramGB: oneDecimal(Number(mib) / 1024) }]
      : []
  })
}

/** The display adapters in the driver registry, with the 64-bit memory size that each driver records. */
const ADAPTERS =
  "Get-ItemProperty -Path 'HKLM:\\SYSTEM\\CurrentControlSet\\Control\\Class\\{4d36e968-e325-11ce-bfc1-08002be10318}\\0*' -ErrorAction SilentlyContinue | Select-Object DriverDesc,'HardwareInformation.qwMemorySize' | ConvertTo-Json -Compress"

const adapterVendor = (name: string): Gpu['vendor'] =>
  /nvidia/i.test(name) ? 'NVIDIA' : /amd|radeon/i.test(name) ? 'AMD' : /intel/i.test(name) ? 'Intel' : ''

/** Intel's A- and B-series cards; every other Intel chip is built in. */
const ARC_CARD = /Arc(?:\(TM\))? [AB]\d{3}/i

function windowsChip(name: string, bytes: number): Gpu {
  const vendor = adapterVendor(name)
  const basic = isBasicDisplay(name)
  const integrated =
    basic ||
    isBuiltIn(name) ||
    (vendor === 'Intel' && !ARC_CARD.test(name)) ||
    (vendor === 'AMD' && bytes > 0 && bytes < SET_ASIDE)
  return { name, vendor, vramGB: gb(bytes), integrated, ...(basic && { basic }) }
}

async function windowsChips(run: RunTool, found: readonly Gpu[]) {
  const rows = parseJson(await askTool(run, 'powershell.exe', powerShell(ADAPTERS), { timeoutMs: POWERSHELL_MS }))
  const listed = new Set(found.map(({ name }) => name))
  return [rows]
    .flat()
    .filter(isRecord)
    .flatMap(row => {
      const name = typeof row.DriverDesc === 'string' ? row.DriverDesc.trim() : ''
      if (!name || listed.has(name)) return []
      listed.add(name)
      const bytes = Number(row['HardwareInformation.qwMemorySize'])
      return [windowsChip(name, Number.isFinite(bytes) ? bytes : 0)]
    })
}

/** Makers by the vendor number that a device reports. */
const VENDORS = new Map<number, Exclude<Gpu['vendor'], ''>>([
  [0x10de, 'NVIDIA'],
  [0x1002, 'AMD'],
  [0x1022, 'AMD'],
  [0x8086, 'Intel'],
  [0x106b, 'Apple'],
])

/** Linux' device files; tests put in others. */
export interface DeviceFiles {
  list(dir: string): string[]
  read(file: string): string
}

export const deviceFiles: DeviceFiles = {
  list: dir => readdirSync(dir),
  read: file => readFileSync(file, 'utf8'),
}

const CARDS = '/sys/class/drm'

function linuxChips({ list, read }: DeviceFiles, found: readonly Gpu[]): Gpu[] {
  const number = (file: string, base: number) => {
    try {
      return Number.parseInt(read(file).trim(), base) || 0
    } catch {
      return 0
    }
  }
  let cards: string[] = []
  try {
    cards = list(CARDS).filter(name => /^card\d+$/.test(name))
  } catch {
    // No graphics devices here.
  }
  return cards.flatMap(card => {
    const vendor = VENDORS.get(number(`${CARDS}/${card}/device/vendor`, 16))
    if (!vendor || (vendor === 'NVIDIA' && found.length)) return []
    const bytes = number(`${CARDS}/${card}/device/mem_info_vram_total`, 10)
    return [{ name: `${vendor} graphics`, vendor, vramGB: gb(bytes), integrated: bytes > 0 && bytes < SET_ASIDE }]
  })
}

/** The graphics chips that the system reports; a tool that is missing or fails leaves its chips out. */
export async function graphicsChips(platform: string, run: RunTool, files: DeviceFiles): Promise<Gpu[]> {
  const cards = await nvidiaCards(run)
  if (platform === 'win32') return [...cards, ...(await windowsChips(run, cards))]
  return platform === 'linux' ? [...cards, ...linuxChips(files, cards)] : cards
}
