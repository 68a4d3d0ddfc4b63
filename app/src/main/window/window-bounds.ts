// Where the main window opens and how small it may get. A window always comes back on a screen that still exists.

import { clamp, recordOf } from '../../common/values.ts'
import type { Rect, Size } from '../../desktop/types.ts'

export const MIN: Size = { width: 900, height: 600 }
export const DEFAULT: Size = { width: 1440, height: 920 }

export interface Screens {
  /** Work area of the main screen. */
  primary: Rect
  /** Work area of the screen nearest a rectangle. */
  matching?: (rect: Rect) => Rect | null | undefined
}

export function minSize(area: Size): Size {
  if (!(area.width > 0 && area.height > 0)) return { ...MIN }
  return { width: Math.min(MIN.width, area.width), height: Math.min(MIN.height, area.height) }
}

/** Less than a title bar's worth would show: that screen is gone. */
function isSeen(rect: Rect, area: Rect) {
  const width = Math.min(rect.x + rect.width, area.x + area.width) - Math.max(rect.x, area.x)
  const height = Math.min(rect.y + rect.height, area.y + area.height) - Math.max(rect.y, area.y)
  return width >= 120 && height >= 80
}

function nearest(rect: Rect, { primary, matching }: Screens) {
  try {
    return matching?.(rect) || primary
  } catch {
    return primary
  }
}

const numberIn = (saved: unknown, field: string) => {
  const value = recordOf(saved)[field]
  return typeof value === 'number' && Number.isFinite(value) ? value : null
}

/** `saved` is whatever the file held. Without x and y the desktop places the window. */
export function fitBounds(saved: unknown, screens: Screens): Size & { x?: number; y?: number } {
  const width = numberIn(saved, 'width')
  const height = numberIn(saved, 'height')
  const counts = width !== null && height !== null && width >= 200 && height >= 150
  const size = counts ? { width: Math.round(width), height: Math.round(height) } : DEFAULT
  const x = numberIn(saved, 'x')
  const y = numberIn(saved, 'y')

  let area = screens.primary
  let placed = false
  if (counts && x !== null && y !== null) {
    const near = nearest({ x, y, ...size }, screens)
    placed = isSeen({ x, y, ...size }, near)
    if (placed) area = near
  }
  const least = minSize(area)
  const fitted = {
    width: clamp(size.width, least.width, area.width),
    height: clamp(size.height, least.height, area.height),
  }
  if (placed)
    return {
      ...fitted,
      x: Math.round(clamp(x!, area.x, area.x + area.width - fitted.width)),
      y: Math.round(clamp(y!, area.y, area.y + area.height - fitted.height)),
    }
  if (!counts || x === null) return fitted
  return {
    ...fitted,
    x: Math.round(area.x + (area.width - fitted.width) / 2),
    y: Math.round(area.y + (area.height - fitted.height) / 2),
  }
}
