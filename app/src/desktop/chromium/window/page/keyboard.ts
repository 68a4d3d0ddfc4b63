import type { MenuRow } from '../protocol.ts'
import { toBase64 } from './clipboard.ts'
import { byId } from './dom.ts'
import type { Link } from './link.ts'
import { modifiersOf } from './pointer.ts'
import { entryFor } from './shortcuts.ts'
import type { Windows } from './windows.ts'

/** By its number: Greek and Cyrillic layouts name it otherwise. */
const V = 86

/** Ctrl+V and its like: the browser then gives the clipboard without asking the person. */
const asksToPaste = (event: KeyboardEvent) =>
  ((event.ctrlKey || event.metaKey) && !event.altKey && event.keyCode === V) ||
  (event.shiftKey && event.key === 'Insert')

/** What a dead key or an input method takes for itself. */
const isComposed = (event: KeyboardEvent) =>
  event.isComposing || event.keyCode === 229 || ['Dead', 'Process', 'Unidentified', 'Compose'].includes(event.key)

/** Keys, text and what is pasted, for the page from outside that has the focus. */
export function followKeys(windows: Windows, link: Link, menu: () => MenuRow[]) {
  const field = byId('keys') as HTMLTextAreaElement
  const down = new Map<string, KeyboardEvent>()
  /** Ctrl+Shift+V leaves the look of the words behind. */
  let isPlain = false

  type Input = Extract<Parameters<Link['send']>[0], { type: 'input' }>['input']
  const send = (input: Input) => link.send({ type: 'input', view: 0, input })

  function key(action: 'down' | 'up', event: KeyboardEvent) {
    const { key, code, keyCode, location, repeat } = event
    // AltGr is Ctrl and Alt to some systems; to the page it only writes another sign.
    const modifiers = event.getModifierState('AltGraph') ? modifiersOf(event) & ~3 : modifiersOf(event)
    send({ type: 'key', action, key, code, keyCode, location, repeat, modifiers })
  }

  field.addEventListener('keydown', event => {
    if (asksToPaste(event)) isPlain = event.shiftKey && event.key !== 'Insert'
    if (isComposed(event) || asksToPaste(event)) return
    event.preventDefault()
    const entry = entryFor(event, menu())
    if (entry) {
      if (!event.repeat) link.send({ type: 'menu', item: entry.id })
      return
    }
    down.set(event.code, event)
    key('down', event)
  })
  field.addEventListener('keyup', event => {
    event.preventDefault()
    if (down.delete(event.code)) key('up', event)
  })
  field.addEventListener('blur', () => {
    for (const event of down.values()) key('up', event)
    down.clear()
  })

  field.addEventListener('compositionupdate', ({ data }) => {
    send({ type: 'compose', text: data, start: data.length, end: data.length })
  })
  field.addEventListener('compositionend', ({ data }) => {
    send(data ? { type: 'text', text: data } : { type: 'compose', text: '', start: 0, end: 0 })
    field.value = ''
  })
  field.addEventListener('input', event => {
    const { isComposing, inputType, data } = event as InputEvent
    if (isComposing || inputType === 'insertCompositionText' || inputType === 'insertFromComposition') return
    // Text without a key press: a dead key of some systems, an emoji picker, a keyboard on the screen.
    if (data && inputType.startsWith('insert')) send({ type: 'text', text: data })
    field.value = ''
  })

  field.addEventListener('paste', async event => {
    event.preventDefault()
    const { clipboardData } = event
    const text = clipboardData?.getData('text/plain') ?? ''
    const html = isPlain ? '' : (clipboardData?.getData('text/html') ?? '')
    isPlain = false
    const picture = [...(clipboardData?.files ?? [])].find(file => file.type.startsWith('image/'))
    send({ type: 'paste', text, html, png: picture ? await toBase64(picture) : '' })
  })

  return {
    /** Input methods open beside the text cursor. */
    caret(view: number, rect: { x: number; y: number; height: number } | null) {
      const target = windows.find(view)
      if (!target || target.view.id !== windows.keys()?.view.id) return
      const { left, top } = target.element.getBoundingClientRect()
      const { x, y, height } = rect ?? { x: 0, y: 0, height: 16 }
      Object.assign(field.style, { left: `${left + x}px`, top: `${top + y}px`, height: `${height}px` })
    },
  }
}
