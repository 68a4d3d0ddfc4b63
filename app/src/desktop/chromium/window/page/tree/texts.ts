// What the page's text boxes hold, in the boxes that stand for them. The page has the last word: what a person writes
// here by other ways than keys, such as a screen reader's or by voice, goes there and comes back.

import { difference, placeAfter } from '../../../bridge/tree/difference.ts'
import type { TreeText } from '../../../bridge/tree/types.ts'
import type { Box } from './elements.ts'

type Known = Pick<TreeText, 'text' | 'start' | 'end' | 'top' | 'step' | 'turn'>

/** How long the page may take to say back what was done here. */
const BACK_MS = 500
/** The longest change that is made like typing; for a long one that takes ages. */
const TYPED = 200

const known = new WeakMap<Box, Known>()
/** Those that hold something else than their page, with their text cursor then; they are put right if it says nothing. */
const ahead = new Map<Box, { timer: ReturnType<typeof setTimeout>; start: number | null; end: number | null }>()
/** An input method is at work in it. */
let composed: Box | null = null

const knownOf = (box: Box): Known => known.get(box) ?? { text: '', start: 0, end: 0, top: 0, step: 0, turn: 0 }

/** The page's own changes are being made here, and are no person's. */
let isOurs = false
export const isShowing = () => isOurs

function change(box: Box, text: string) {
  const { at, removed, text: more } = difference(box.value, text)
  if (document.activeElement === box && !box.readOnly && more.length + removed <= TYPED) {
    // Edited as by typing, a long text is not laid out, and told to the screen reader, as a whole each time.
    box.setSelectionRange(at, at + removed)
    isOurs = true
    document.execCommand(more ? 'insertText' : 'delete', false, more)
    isOurs = false
    if (box.value === text) return
  }
  box.value = text
}

function show(box: Box) {
  clearTimeout(ahead.get(box)?.timer)
  ahead.delete(box)
  if (box === composed) return
  const { text, start, end, top } = knownOf(box)
  if (box.value !== text) change(box, text)
  if (box.selectionStart !== start || box.selectionEnd !== end) box.setSelectionRange(start, end)
  // An input method opens beside the text cursor.
  if (box.scrollTop !== top) box.scrollTop = top
}

function showSoon(box: Box) {
  clearTimeout(ahead.get(box)?.timer)
  const { selectionStart: start, selectionEnd: end } = box
  ahead.set(box, { timer: setTimeout(() => show(box), BACK_MS), start, end })
}

export function hear(box: Box, { at, removed, text, ...place }: TreeText) {
  const before = knownOf(box).text
  known.set(box, { text: before.slice(0, at) + text + before.slice(at + removed), ...place })
  show(box)
}

export function compose(box: Box, on: boolean) {
  composed = on ? box : null
  if (!on) showSoon(box)
}

/** What was put into the box itself, and the page's turn that it is based on; null when it holds what the page does. */
export function written(box: Box) {
  const { text, turn } = knownOf(box)
  if (box === composed || box.value === text) return null
  showSoon(box)
  return { text: box.value, cursor: box.selectionEnd ?? box.value.length, turn }
}

/** Where its text cursor was put by somebody else than the page, said once: what is typed next moves it on. */
export function selected(box: Box) {
  // It was left where an input method had it, and the page's own place is still to be shown.
  const left = ahead.get(box)
  if (left && left.start === box.selectionStart && left.end === box.selectionEnd) return null
  const before = knownOf(box)
  const { start, end, text, step } = before
  if (box === composed) return null
  // After an input method the box may not have what came from the page meanwhile.
  const { at, removed, text: more } = difference(box.value, text)
  const place = (here: number) => placeAfter(here, [{ at, removed, added: more.length }], text.length)
  const now = { start: place(box.selectionStart ?? start), end: place(box.selectionEnd ?? end) }
  if (now.start === start && now.end === end) return null
  known.set(box, { ...before, ...now })
  return { ...now, step }
}
