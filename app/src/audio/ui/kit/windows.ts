// Windows over the page, and pop-up menus. Every window lies on a backdrop with the class `scrim`, and its close control
// carries `data-x`: Back presses it.

import { btn, type Child, h, icon, iconBtn } from '../../../shell/kit/elements.ts'
import { type Anchor, closeMenu, openDialog, menu as openMenu } from '../../../shell/kit/overlays.ts'
import { field } from './controls.ts'
import { showFailure } from './requests.ts'

export { closeMenu }

/** The backdrops of the windows that are open, the topmost last. */
export const scrims = () => [...document.querySelectorAll<HTMLElement>('.scrim')]

export const windowsOpen = () => scrims().length > 0

/** Takes away the topmost windows that only told of something: what the person goes on to takes their place. */
export function closeTold() {
  for (const scrim of scrims().reverse()) {
    if (!scrim.querySelector('[data-told]')) return
    scrim.querySelector<HTMLElement>('[data-x]')?.click()
  }
}

/**
 * Closes the windows that belong to the place which is left, as by hand: answered over the next one, a question would
 * still act on what was left. False when one stays, and asks about what was typed into it.
 */
export function closeWindows() {
  for (const scrim of scrims().reverse()) {
    const closer = scrim.querySelector<HTMLElement>('[data-x]')
    closer?.click()
    if (closer && scrim.isConnected) return false
  }
  return true
}

/** Said to the page's window after one has opened or closed. */
export const WINDOWS_CHANGED = 'windowschanged'

const windowsChanged = () => window.dispatchEvent(new Event(WINDOWS_CHANGED))

/**
 * Puts any dialog over the page, and answers the function that takes it away. `dismiss` runs on Escape while it is the
 * topmost, and on a press beside it unless it is `sticky`.
 */
export function overPage(dialog: HTMLElement, dismiss: () => void, sticky = false) {
  closeMenu()
  const close = openDialog(dialog, dismiss)
  const scrim = dialog.parentElement!
  scrim.classList.add('scrim')
  const ignore = (event: MouseEvent) => {
    if (event.target !== scrim) return
    event.stopImmediatePropagation()
    event.preventDefault()
  }
  if (sticky) scrim.addEventListener('mousedown', ignore, true)
  windowsChanged()
  return () => {
    close()
    windowsChanged()
  }
}

export const closeControl = (close: () => void, title = 'Close') =>
  iconBtn('x', 'Close', () => close(), { title, 'data-x': true })

export interface ModalButton<Value> {
  label: string
  kind?: '' | 'primary' | 'primary danger' | 'danger' | 'ghost' | 'quiet'
  icon?: string
  /** What the window answers, or a function that works it out at the press. */
  value?: Value | null | ((root: HTMLElement) => Value | null)
  /** Runs first and may take time; false keeps the window open. */
  check?(root: HTMLElement): boolean | Promise<boolean>
}

export interface ModalOptions<Value> {
  title: string
  icon?: string
  body?: Child
  buttons?: readonly ModalButton<Value>[]
  wide?: boolean
  /** A press beside it does not close it, and whoever closes it with words typed into it is asked. */
  sticky?: boolean
  /** For a size or layout of its own. */
  class?: string
  /** It only tells of what is done: nothing is lost when it goes. */
  told?: boolean
  onMount?(root: HTMLElement, close: (value?: Value | null) => void): unknown
}

/** Of the window that `check` or `onMount` was given. */
export const mainButton = (root: HTMLElement) => root.querySelector<HTMLButtonElement>('.modal-foot .primary')!

const FIRST_FOCUS = [
  '[autofocus]',
  'input:not([type]), input[type="text"], input[type="password"], input[type="search"], textarea',
  '.modal-foot .primary',
  '.modal-foot .btn',
]

let opened = 0

/** Answers whether the person has typed words into one of its large fields that closing it would lose. */
function watchTyping(root: HTMLElement) {
  const before = new Map<HTMLTextAreaElement, string>()
  root.addEventListener('beforeinput', ({ target }) => {
    if (target instanceof HTMLTextAreaElement && !before.has(target)) before.set(target, target.value)
  })
  return () => [...before].some(([{ value }, old]) => value.trim() && value !== old)
}

const sureToLeave = () =>
  modal<boolean>({
    title: 'Close without your changes?',
    body: h('p.dim', 'What you typed in this window isn’t kept.'),
    buttons: [
      { label: 'Close without them', kind: 'danger', value: true },
      { label: 'Back to the text', kind: 'primary', value: false },
    ],
  })

/** Answers the pressed button's value; null when it was dismissed. */
export function modal<Value = boolean>(options: ModalOptions<Value>): Promise<Value | null> {
  return new Promise(resolve => {
    const { buttons = [] } = options
    const titleId = `window-${++opened}`
    let checking = false

    function close(value?: Value | null) {
      takeAway()
      resolve(value ?? null)
    }

    async function dismiss() {
      if (!options.sticky || !hasTyped()) return close()
      if (await sureToLeave()) close()
    }

    async function press({ check, value }: ModalButton<Value>) {
      if (!check && value === undefined) return dismiss()
      if (check) {
        if (checking) return
        checking = true
        const passed = await (async () => check(root))().catch(error => showFailure(error))
        checking = false
        if (!passed) return
      }
      close(value instanceof Function ? value(root) : value)
    }

    const button = (entry: ModalButton<Value>) =>
      btn(entry.kind === 'primary danger' ? 'danger' : (entry.kind ?? ''), entry.icon ?? null, entry.label, () =>
        press(entry),
      )

    const root: HTMLElement = h(
      'div.sheet.modal',
      {
        role: 'dialog',
        'aria-modal': 'true',
        'aria-labelledby': titleId,
        'data-told': options.told,
        tabindex: -1,
        class: `${options.wide ? 'wide' : ''} ${options.class ?? ''}`,
      },
      h(
        'div.modal-head',
        options.icon ? icon(options.icon, 'lg') : null,
        h('h2', { id: titleId }, options.title),
        closeControl(dismiss),
      ),
      h('div.modal-body', options.body),
      buttons.length > 0 && h('div.sheet-buttons.modal-foot', buttons.map(button)),
    )
    const hasTyped = watchTyping(root)
    const takeAway = overPage(root, dismiss, options.sticky)
    root.focus()
    options.onMount?.(root, close)
    if (document.activeElement !== root) return
    const inSight = (selector: string) =>
      [...root.querySelectorAll<HTMLElement>(selector)].find(control => control.offsetParent)
    FIRST_FOCUS.map(inSight).find(Boolean)?.focus()
  })
}

/** False for "Cancel", null when it was dismissed. */
export const confirm = (title: string, text: string, okLabel = 'OK', danger = false) =>
  modal<boolean>({
    title,
    body: h('p.dim', text),
    buttons: [
      { label: 'Cancel', value: false },
      { label: okLabel, kind: danger ? 'primary danger' : 'primary', value: true },
    ],
  })

/** Runs on Enter in a field. The key goes no further: it would press the button that gets the focus back. */
export function onEnter(input: HTMLElement, run: () => unknown) {
  input.addEventListener('keydown', event => {
    if (event.key !== 'Enter' || event.isComposing) return
    event.preventDefault()
    run()
  })
}

/** The text as typed; null for "Cancel" and when it was dismissed. */
export function prompt(title: string, label: string, value = '', okLabel = 'Save') {
  const input = h('input', { type: 'text', value })
  return modal<string>({
    title,
    body: field(label, input),
    buttons: [{ label: 'Cancel' }, { label: okLabel, kind: 'primary', value: () => input.value }],
    onMount(_root, close) {
      onEnter(input, () => close(input.value))
      input.select()
    },
  })
}

export type MenuEntry =
  | '-'
  | false
  | null
  | undefined
  | {
      label: string
      icon?: string
      run(): unknown
      danger?: boolean
      /** Without an icon, leaves the room of one. */
      pad?: boolean
    }

function anchorOf(at: Event | Element): Anchor {
  if (at instanceof Element) return at
  if (at instanceof MouseEvent && at.type === 'contextmenu' && at.button === 2)
    return { getBoundingClientRect: () => new DOMRect(at.clientX, at.clientY) }
  return (at.currentTarget ?? at.target) as Element
}

/** At the element that was clicked, or at the pointer for a right-click. */
export function menu(at: Event | Element, entries: readonly MenuEntry[]) {
  // No icon has that name, so it draws an empty square.
  const padded = (entry: MenuEntry) =>
    entry && entry !== '-' && entry.pad ? { ...entry, icon: entry.icon || 'blank' } : entry
  openMenu(anchorOf(at), entries.map(padded))
}
