import { join } from 'node:path'
import { writeFileAtomic } from '../../../common/files/atomic-file.ts'
import { readJson } from '../../../common/files/json-file.ts'
import type { Rect } from '../../basic-types.ts'
import { readRect } from './read.ts'

/** Browsers without a screen make one up. */
const LEAST = 320
const USUAL: Rect = { x: 0, y: 0, width: 1440, height: 900 }

/**
 * Only a browser knows the person's screen, and the suite places its window before one is open: it goes by the
 * screen of the last time.
 */
export function personScreen(userDataPath: () => string) {
  let known: Rect | null = null
  const file = () => join(userDataPath(), 'screen.json')
  const read = () => {
    try {
      return readRect(readJson(file()))
    } catch {
      return USUAL
    }
  }
  const primary = () => ({ ...(known ??= read()) })
  return {
    screen: { primary, nearest: primary },
    see(screen: Rect) {
      if (screen.width < LEAST || screen.height < LEAST || JSON.stringify(primary()) === JSON.stringify(screen)) return
      known = screen
      try {
        writeFileAtomic(file(), JSON.stringify(screen))
      } catch (error) {
        console.error('The size of the screen could not be kept:', error)
      }
    },
  }
}
