import { keyOf } from '../../../../common/pages/shortcuts.ts'
import { QF } from '../../../lib.ts'
import { keyOnLine } from '../classic/lines.ts'
import { nudgeArtwork } from './framing.ts'
import { nudgeOf } from './pointer.ts'
import type { Editor } from './types.ts'

const TYPED_IN = 'input:not([type="range"]), textarea, select'
/** These have a use of their own for the arrow keys. */
const TAKES_ARROWS = 'input, [role="tab"], [role="radio"], #side *'

function stepFor(event: KeyboardEvent) {
  const { ctrlKey, metaKey, altKey, shiftKey } = event
  if (!(ctrlKey || metaKey) || altKey) return null
  const letter = keyOf(event)
  if (letter === 'z') return shiftKey ? 'stepOn' : 'stepBack'
  return letter === 'y' ? 'stepOn' : null
}

/** Ends one thing at a time, and last the editor. */
function backOut(E: Editor) {
  if (E.artMode || E.layerMode) E.setMode('')
  else if (E.sel) E.select('')
  else QF.leave()
}

function isUsed(E: Editor, event: KeyboardEvent) {
  const focused = document.activeElement
  if (event.defaultPrevented || document.querySelector('#sheets > *, .menu') || focused?.matches(TYPED_IN)) return false
  const step = stepFor(event)
  const nudge = nudgeOf(event)
  if (step) E[step]()
  else if (event.key === 'Escape') backOut(E)
  else if (nudge && focused?.matches(TAKES_ARROWS)) return false
  else if (nudge && E.artMode) nudgeArtwork(E, nudge)
  else return E.tools.isArt() ? E.tools.key(event) : keyOnLine(E, event)
  return true
}

/** Until the editor is left. */
export function followKeys(E: Editor) {
  const onKey = (event: KeyboardEvent) => {
    if (isUsed(E, event)) event.preventDefault()
  }
  window.addEventListener('keydown', onKey, { signal: E.left })
}
