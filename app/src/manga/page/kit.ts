// What the suite's controls inside the studio's pages share.

import { type Attributes, make } from '../../write/page.ts'

export { make as el }

export const byId = (id: string) => document.getElementById(id)
export const find = (selector: string) => document.querySelector<HTMLElement>(selector)
export const findAll = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)]

export const studio = () => byId('xtMangaCreator')
export const inStudio = () => studio() !== null

/** The word for what is open. */
export function work() {
  const mode = document.documentElement.getAttribute('data-xt-mode')
  return mode === 'comic' || mode === 'webtoon' ? mode : 'manga'
}

export function stepName() {
  const classes = studio()?.classList
  if (!classes) return location.pathname
  if (classes.contains('is-wf-step-1')) return 'Script step'
  return classes.contains('is-wf-step-2') ? 'Art step' : 'Letter step'
}

export const visible = (element: HTMLElement) =>
  element.offsetWidth > 0 || element.offsetHeight > 0 || element.getClientRects().length > 0

/** An event of the document, which the page's own scripts hear too. */
export function announce(name: string) {
  document.dispatchEvent(new CustomEvent(name))
  return true
}

/** Strokes on a grid of 16, hidden from assistive technology. */
export function strokes(path: string) {
  const drawn = (tag: string, attributes: Attributes) => {
    const element = document.createElementNS('http://www.w3.org/2000/svg', tag)
    for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value)
    return element
  }
  const mark = drawn('svg', { viewBox: '0 0 16 16', width: '16', height: '16', 'aria-hidden': 'true' })
  const pen = { stroke: 'currentColor', 'stroke-width': '1.3', 'stroke-linecap': 'round', 'stroke-linejoin': 'round' }
  mark.append(drawn('path', { d: path, fill: 'none', ...pen }))
  return mark
}

export const X = () => strokes('M4 4l8 8M12 4l-8 8')

/** It answers only the person, even when a script of the page has moved it out from under the guard below. */
export function ownButton(attributes: Attributes, pressed: () => unknown, ...content: (Node | string)[]) {
  const button = make('button', { type: 'button', ...attributes }, ...content)
  button.addEventListener('click', event => event.isTrusted && pressed())
  return button
}

export const closeButton = (pressed: () => unknown, mark: Node | string = '✕') =>
  ownButton({ class: 'xt-app-close', 'aria-label': 'Close' }, pressed, mark)

/** At most one wait runs at a time. */
export function oneTimer(ended: () => void) {
  let timer: number | undefined
  function cancel() {
    clearTimeout(timer)
    timer = undefined
  }
  function start(ms: number) {
    cancel()
    timer = window.setTimeout(() => {
      timer = undefined
      ended()
    }, ms)
  }
  return { start, cancel, isRunning: () => timer !== undefined }
}

const OURS = [
  '#xt-app-share',
  '#xt-app-share-btn',
  '#xt-app-keys',
  '#xt-app-error',
  '#xt-app-lai-note',
  '#xt-app-ai-blocked',
  '#xt-app-dl-toast',
].join()
const PRESSES = ['click', 'dblclick', 'auxclick', 'mousedown', 'mouseup', 'pointerdown', 'pointerup', 'contextmenu']

export const isInside = ({ target }: Event, selector: string) =>
  target instanceof Element && target.closest(selector) !== null

/** Nobody else hears of the event, and it does nothing by itself. */
export function swallow(event: Event) {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** A script of the page can't press the suite's controls. */
export function guardOwnControls() {
  const guard = (event: Event) => {
    if (!event.isTrusted && isInside(event, OURS)) swallow(event)
  }
  for (const type of PRESSES) window.addEventListener(type, guard, true)
}
