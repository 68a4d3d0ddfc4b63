// The frames of the suite's own pages: what they tell the window and what they are told. What they say is taken for no
// more than a person's keys and files; their requests go to the main process on connections of their own.

import { isRecord } from '../../../../common/values.ts'
import type { FromFrame, KeyPress, ToFrame } from '../../own-pages/messages.ts'
import type { FrameScene } from '../protocol.ts'
import { copyFiles } from './copying.ts'
import { h } from './dom.ts'

/** It can't open windows, nor lead this one or another frame away. */
const SANDBOX = 'allow-scripts allow-same-origin allow-forms allow-modals allow-downloads'

const originOf = (name: string) => `${location.protocol}//${name}.${location.host}`

export function frameElement({ name, path, allow }: FrameScene) {
  const frame = h('iframe', { name, allow: ['autoplay', ...allow].join('; ') })
  frame.setAttribute('sandbox', SANDBOX)
  frame.src = originOf(name) + path
  return frame
}

const allFrames = () => [...document.querySelectorAll('iframe')]

export function tellFrame(frame: HTMLIFrameElement, message: ToFrame) {
  // Until then it holds an empty page of this origin.
  if (frame.dataset.here) frame.contentWindow?.postMessage(message, originOf(frame.name))
}

export function tellFrames(message: (frame: HTMLIFrameElement) => ToFrame) {
  for (const frame of allFrames()) tellFrame(frame, message(frame))
}

export interface FrameEvents {
  here(frame: HTMLIFrameElement): void
  focusChanged(frame: HTMLIFrameElement, isIn: boolean): void
  entered(frame: HTMLIFrameElement): void
  took(frame: HTMLIFrameElement): void
  /** In pixels of this page. */
  press(x: number, y: number): void
  /** A person works with keys or a screen reader. */
  keyed(): void
  key(type: 'keydown' | 'keyup', press: KeyPress): void
}

/** Typed before the menu had the keys. */
function pressInMenu({ key }: KeyPress) {
  const element = document.activeElement
  if (!(element instanceof HTMLElement) || !element.closest('.menu-bar, .menu-layer')) return
  const isTaken = !element.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  if (!isTaken && (key === 'Enter' || key === ' ')) element.click()
}

export function hearFrames(events: FrameEvents) {
  async function hear(frame: HTMLIFrameElement, message: FromFrame) {
    switch (message.type) {
      case 'here':
        frame.dataset.here = 'yes'
        return events.here(frame)
      case 'over':
        return frame.remove()
      case 'focus':
      case 'blur':
        return events.focusChanged(frame, message.type === 'focus')
      case 'entered':
        return events.entered(frame)
      case 'took':
        return events.took(frame)
      case 'press': {
        const { left, top } = frame.getBoundingClientRect()
        return events.press(left + Number(message.x), top + Number(message.y))
      }
      case 'keyed':
        return events.keyed()
      case 'keydown':
      case 'keyup':
        if (document.activeElement === frame) events.key(message.type, message.press)
        else if (message.type === 'keydown') pressInMenu(message.press)
        return
      case 'drop': {
        const copied = await copyFiles(message.files)
        return tellFrame(frame, { type: 'dropped', drop: message.drop, paths: copied && [...copied.paths] })
      }
    }
  }

  window.addEventListener('message', ({ source, origin, data }) => {
    const frame = allFrames().find(one => one.contentWindow === source && originOf(one.name) === origin)
    if (!frame || !isRecord(data)) return
    hear(frame, data as FromFrame).catch(error => console.error(`“${frame.name}” said something unusable:`, error))
  })
}
