import type { DialogScene } from '../protocol.ts'
import { h, type IconName, icon } from './dom.ts'

type Message = Extract<DialogScene, { kind: 'message' }>['message']

const ICONS: Record<string, IconName> = { info: 'info', question: 'question', warning: 'warning', error: 'error' }

/** The main button stands at the right, the one that changes nothing at the left. */
export function buttonOrder(count: number, main: number, cancel: number) {
  const rest = Array.from({ length: count }, (_, at) => count - 1 - at).filter(at => at !== main && at !== cancel)
  return [...(cancel === main ? [] : [cancel]), ...rest, main].filter(at => at >= 0 && at < count)
}

export function messageBox(
  { kind = 'none', title, message, detail, buttons, ...indexes }: Message,
  answer: (index: number) => void,
) {
  const cancel = indexes.cancelIndex ?? buttons.length - 1
  const main = indexes.defaultIndex ?? 0
  const order = buttonOrder(buttons.length, main, cancel)
  const isLong = buttons.join('').length > 38 || buttons.length > 3
  const picture = ICONS[kind]
  const sheet = h(
    'dialog',
    { class: 'sheet message' },
    title && title !== message ? h('p', { class: 'caption' }, title) : null,
    h(
      'div',
      { class: 'words' },
      picture ? h('span', { class: `kind ${kind}` }, icon(picture, 22)) : null,
      h('div', {}, h('h1', {}, message), detail ? h('p', { class: 'detail' }, detail) : null),
    ),
    h(
      'footer',
      { class: isLong ? 'stacked' : '' },
      ...(isLong ? order.toReversed() : order).map(at =>
        h(
          'button',
          { class: at === main ? 'primary' : '', autofocus: at === main, onclick: () => answer(at) },
          buttons[at],
        ),
      ),
    ),
  )
  sheet.setAttribute('role', 'alertdialog')
  sheet.setAttribute('aria-label', message)
  // Enter held a little too long in the dialog before would answer unread.
  sheet.addEventListener('keydown', event => event.repeat && event.key === 'Enter' && event.preventDefault())
  // So would the second click of a double click that began on what lay there before.
  let began = false
  sheet.addEventListener('mousedown', ({ detail }) => (began ||= detail === 1), { capture: true })
  sheet.addEventListener('click', event => event.detail > 1 && !began && event.stopPropagation(), { capture: true })
  sheet.addEventListener('cancel', event => {
    event.preventDefault()
    answer(cancel)
  })
  return sheet
}
