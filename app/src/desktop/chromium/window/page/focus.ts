// Where the keys go in this page: into the frame of an own page, or into the unseen field that passes them on to a page
// from outside. For a screen reader they go into what stands for the page's own element there.

import { sleep } from '../../../../common/time.ts'
import { HEARD } from '../protocol.ts'
import { byId } from './dom.ts'
import { tellFrames } from './frames.ts'

let holder: HTMLIFrameElement | null = null
/** The page from outside that has the keys, or was the last to have them. */
let outside: HTMLElement | null = null
/** Focuses what stands for the page's own element; false while nothing does. */
let focusInTree = () => false

/** The window's own dialogs and menus keep the keys while they are open. */
const isBusy = () => document.querySelector('dialog[open], .menu, .menu-bar:focus-within') !== null

/** What has the keys of an open menu or of its bar, until they are given back or the person presses elsewhere. */
let inMenu: HTMLElement | null = null
export const leaveMenu = () => {
  inMenu = null
}
document.addEventListener('focusin', ({ target }) => {
  inMenu = target instanceof HTMLElement && target.closest('.menu-bar, .menu-layer') ? target : null
})

/** What an input method is at work in: moved away from there, the focus would end what it has begun. */
let composed: EventTarget | null = null
const isComposing = () => composed !== null && composed === document.activeElement
document.addEventListener('compositionstart', ({ target }) => {
  composed = target
})
document.addEventListener('compositionend', () => {
  composed = null
  setTimeout(() => isBusy() || isElsewhere() || focusKeys())
})

/**
 * So long a browser may take to tell a screen reader of the first page in the window. Heard of by its focus before, the page
 * would pass for a window apart, whose news are not read.
 */
const TOLD_MS = 1000
let isTold = location.hash !== HEARD
let isWaiting = false
/** Meanwhile, for that page. */
const typed: string[] = []

function noteTyped({ target, key, ctrlKey, altKey, metaKey }: KeyboardEvent) {
  if (target === document.body && key.length === 1 && !ctrlKey && !altKey && !metaKey) typed.push(key)
}

async function waitUntilTold() {
  if (isWaiting) return
  isWaiting = true
  document.addEventListener('keydown', noteTyped)
  await sleep(TOLD_MS)
  document.removeEventListener('keydown', noteTyped)
  isTold = true
  bringBackKeys()
  // Where another page has the keys by now, nobody gets them.
  typed.length = 0
}

/** Gives the keys back to the page that had them. */
export function focusKeys() {
  const field = byId('keys')
  leaveMenu()
  // What is composed goes to the right page from anywhere.
  if (!holder && isComposing()) return tellFrames(() => ({ type: 'keys', on: false }))
  const isInTree = !holder && focusInTree()
  // A screen reader finds the field only while it stands for a page.
  field.hidden = holder !== null || isInTree
  if (isInTree) return tellFrames(() => ({ type: 'keys', on: false }))
  if (!holder) field.focus({ preventScroll: true })
  // A press has led there.
  else if (document.activeElement === holder) isTold = true
  else {
    // Focused as an element, it would stay the active one even after Tab or a press has led into another frame.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    if (isTold) holder.contentWindow?.focus()
    else if (holder.dataset.here) void waitUntilTold()
  }
  tellFrames(frame => {
    const on = frame === holder && isTold
    return { type: 'keys', on, typed: on ? typed.splice(0).join('') : '' }
  })
}

/** The keys are that page's from now on. */
export function giveKeys(page: HTMLElement | null) {
  holder = page instanceof HTMLIFrameElement ? page : null
  if (!holder) outside = page
  bringBackKeys()
}

function bringBackKeys() {
  if (!isBusy()) focusKeys()
}

/** That page took them by itself, perhaps on an earlier word that it has heard only now. */
export function keysTaken(page: HTMLElement) {
  if (inMenu?.checkVisibility()) inMenu.focus()
  else if (!hasKeys(page)) bringBackKeys()
}

export const hasKeys = (page: HTMLElement) => page === (holder ?? outside)

/** The page that a key in the field, or in what stands for a page's element, is meant for. */
export const typedIn = () =>
  Number((document.activeElement?.closest<HTMLElement>('.page-tree') ?? outside)?.dataset.view ?? 0)

/** The page that has, or just had, the keys comes after that element in the window. */
export const cameFromAfter = (element: Element) =>
  holder !== null && (element.compareDocumentPosition(holder) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0

export function keysThrough(focus: typeof focusInTree) {
  focusInTree = focus
}

/** The person has gone to something of the suite's own, such as a notice: no page from outside may call them back. */
function isElsewhere() {
  const element = document.activeElement
  return element !== null && element !== document.body && !element.closest('#keys, .page-tree')
}

/** The page from outside that has the keys has its focus elsewhere now. */
export function followKeys() {
  if (!holder && !isBusy() && !isElsewhere() && !isComposing() && !focusInTree()) focusKeys()
}
