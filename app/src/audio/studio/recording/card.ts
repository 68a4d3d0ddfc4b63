import type { StudioCore } from '../core.ts'
import { openBook } from '../projects/shelf.ts'
import { serviceOf } from '../voices/speak.ts'

/**
 * Whether a recording needs the graphics card now, so that a writer would have to wait. Not in a pause, nor while an
 * online voice speaks; its takes are listened back here.
 */
export function holdsCard(studio: StudioCore) {
  const { running, speaking } = studio.recorder
  if (!running || !speaking) return false
  if (running.phase === 'checking' || running.phase === 'fixing') return true
  try {
    const { engine } = openBook(studio, running.pid).data.settings
    return engine !== 'edge' && !serviceOf(engine)
  } catch {
    return true
  }
}
