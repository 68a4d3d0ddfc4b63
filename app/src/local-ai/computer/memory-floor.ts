import { totalmem } from 'node:os'
import type { MemoryReading } from '../types.ts'
import { GB, oneDecimal } from '../units.ts'

/**
 * Memory that always stays free for the system, in GB with one decimal. `totalGB` left out or 0 means this computer's.
 * Windows pages long before it runs out, so 5 % of a large computer would be far more than it needs.
 */
export function floorGB(totalGB = 0, platform: string = process.platform) {
  const floor = 1 + 0.05 * (totalGB || totalmem() / GB)
  return oneDecimal(platform === 'win32' ? Math.min(2, floor) : floor)
}

/**
 * The share of a model's need that must be free above the floor to start it. Less than the whole: the system drops
 * cached pages as a model loads, and macOS and Windows compress memory and page to disk.
 */
export function startShare(platform: string = process.platform, pressure: MemoryReading['pressure'] = 'ok') {
  if (platform === 'darwin') return pressure === 'ok' ? 0.5 : 0.6
  return platform === 'win32' ? 0.6 : 0.85
}
