// What the sheet says when something was saved, and what it remembers of it for the place underneath.

import { h, icon } from '../../../shell/kit/elements.ts'
import { dotted } from '../kit/format.ts'
import { A } from '../kit/lib.ts'

export type ChangeKind = 'engine' | 'voices' | 'ai' | 'services' | 'folders'

const NOTE_MS = 5000
const TOAST_MS = 3500

let newest: { note: HTMLElement; changes: Set<ChangeKind> } | null = null
let fading: ReturnType<typeof setTimeout> | undefined

/** For each opening of the sheet. */
export function savedNote() {
  newest = { note: h('div.saved-note', { role: 'status', 'aria-live': 'polite' }), changes: new Set() }
  return newest
}

export function saved(what?: string, kind?: ChangeKind) {
  if (!newest?.note.isConnected) return A.toast(what ? `Saved: ${what}` : 'Saved.', 'good', TOAST_MS)
  const { note, changes } = newest
  if (kind) changes.add(kind)
  const text = dotted('Saved', what)
  note.replaceChildren(icon('circle-check'), h('span', { title: text }, text))
  clearTimeout(fading)
  fading = setTimeout(() => note.replaceChildren(), NOTE_MS)
}
