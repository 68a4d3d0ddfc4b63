// The page shows its own error where the text should be; this card beside it offers the way out.

import { button, make } from './page.ts'

const SHOWN_FOR = 60_000
const ID = 'xtd-memory-stop'

const STOPPED = /keep your computer responsive|running out of memory|ran (low|short) on memory|was stopped/i

export const cardFor = (given: unknown) => {
  const message = String(given ?? '').trim() || 'There isn’t enough free memory for Local AI right now.'
  return {
    message,
    title: STOPPED.test(message) ? 'Stopped to keep your computer responsive' : 'Not enough free memory',
    hasTip: !/free up memory/i.test(message),
  }
}

function makeCard() {
  const title = make('strong', {})
  const message = make('p', {})
  const tip = make(
    'p',
    { class: 'xtd-memory-stop__tip' },
    'Free up memory shows the apps using the most memory, so you can quit some. Then try again.',
  )
  const hide = () => {
    card.hidden = true
  }
  const free = (event: MouseEvent) => {
    if (!event.isTrusted) return
    hide()
    desktop.request('xt:site-open-memory').catch(() => {})
  }
  const card = make(
    'div',
    { id: ID, role: 'alert', hidden: '' },
    button('✕', { 'aria-label': 'Close', class: 'xtd-memory-stop__close' }, hide),
    title,
    message,
    tip,
    make(
      'div',
      { class: 'xtd-memory-stop__buttons' },
      button('Close', {}, hide),
      button('Free up memory', { class: 'xtd-memory-stop__free' }, free),
    ),
  )
  document.body.append(card)
  let timer: number | undefined
  return (given: unknown) => {
    const words = cardFor(given)
    title.textContent = words.title
    message.textContent = words.message
    tip.hidden = !words.hasTip
    card.hidden = false
    clearTimeout(timer)
    timer = window.setTimeout(hide, SHOWN_FOR)
  }
}

export function hearMemoryStops() {
  let show: ReturnType<typeof makeCard> | null = null
  desktop.on('xt:memory-stop', payload => {
    if (!document.body) return
    show ??= makeCard()
    show((payload as { message?: unknown } | null)?.message)
  })
}
