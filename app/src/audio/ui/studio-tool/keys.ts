// The Studio's keys, and the commands that the page's frame passes on.

import { keyOf } from '../../../common/pages/shortcuts.ts'
import { A } from '../kit/lib.ts'
import { isTaken } from '../listen/prose.ts'
import { findInBook } from './find.ts'
import { playLine, step, togglePlay } from './playback.ts'
import { markCurrent, nextProblem } from './proof.ts'
import { sendTyped } from './reading.ts'
import { rerecord } from './recording.ts'
import { clearSelection } from './selection.ts'
import { type Open, opened, selectedLine, tool } from './tool-state.ts'

async function rerecordSelected() {
  const line = selectedLine()
  // The key works in the panel's fields too, and the new take should have their words.
  await sendTyped()
  if (line) await rerecord([line.id])
}

const COMMANDS = {
  play: togglePlay,
  prev: () => step(-1),
  next: () => step(1),
  rerecord: rerecordSelected,
  nextProblem,
}

export function runCommand(name: keyof typeof COMMANDS) {
  if (opened() && Object.hasOwn(COMMANDS, name)) COMMANDS[name]()
}

const isPressable = (target: EventTarget | null) =>
  target instanceof Element && !!target.closest('button, a[href], summary, [role="button"]')

function actionOf(event: KeyboardEvent, { screen }: Open): (() => unknown) | undefined {
  const key = keyOf(event)
  const line = selectedLine()
  if ((key === ' ' || key === 'enter') && isPressable(event.target)) return
  if (key === 'enter') return line && (() => playLine(line.id))
  if (event.ctrlKey || event.metaKey) {
    if (key === 'f') return event.shiftKey ? () => findInBook(tool.sought) : screen.focusSearch
    return key === 'j' ? nextProblem : undefined
  }
  if (key === ' ') return togglePlay
  if (key === 'arrowup') return COMMANDS.prev
  if (key === 'arrowdown') return COMMANDS.next
  return key === 'm' && !event.altKey ? markCurrent : undefined
}

export function onKey(event: KeyboardEvent) {
  const open = opened()
  if (!open || isTaken(event) || A.windowsOpen()) return
  if (event.key === 'Escape' && tool.selection.ids.length) return clearSelection()
  const action = actionOf(event, open)
  if (!action) return
  event.preventDefault()
  if (!event.repeat || event.key.startsWith('Arrow')) action()
}
