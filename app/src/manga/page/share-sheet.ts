// "Post this page". Only the face of it: the main process has the picture made, copies it and opens the place.

import { recordOf, stringOf } from '../../common/values.ts'
import type { ShareRequest, ShareSize } from '../host/channels.ts'
import { askQuietly } from './host.ts'
import { closeButton, el, inStudio, ownButton } from './kit.ts'
import { modal } from './modal.ts'
import { linkRow, type Say } from './share-link.ts'
import { build } from './start.ts'

type Target = ShareRequest['target']
type Size = ShareSize | 'auto'
type Tile = readonly [id: Target, name: string, mark: string, colour?: string]

const NETWORKS: readonly Tile[] = [
  ['x', 'X', 'X', '#000000'],
  ['facebook', 'Facebook', 'f', '#1877f2'],
  ['instagram', 'Instagram', 'IG', '#d62976'],
  ['threads', 'Threads', '@', '#101010'],
  ['bluesky', 'Bluesky', 'B', '#1185fe'],
  ['reddit', 'Reddit', 'R', '#ff4500'],
  ['pinterest', 'Pinterest', 'P', '#e60023'],
  ['linkedin', 'LinkedIn', 'in', '#0a66c2'],
  ['tumblr', 'Tumblr', 't', '#36465d'],
  ['whatsapp', 'WhatsApp', 'W', '#25d366'],
  ['telegram', 'Telegram', 'T', '#229ed9'],
  ['email', 'Email', '@', '#5f6675'],
]

const ON_THIS_COMPUTER: readonly Tile[] = [
  ['copy', 'Copy image', '⧉'],
  ['save', 'Save image', '⇩'],
  ...(build === 'mac' ? [['more', 'More…', '⋯'] as const] : []),
]

const SIZES: readonly (readonly [Size, string])[] = [
  ['auto', 'Best for each site'],
  ['square', 'Square'],
  ['story', 'Story 9:16'],
  ['wide', 'Wide'],
]

const part = (name: string) => ({ class: `xt-app-share__${name}` })

function sizeChoice() {
  let size: Size = 'auto'
  const buttons = SIZES.map(([id, label]) => ownButton({ 'data-size': id }, () => choose(id), label))
  function choose(id: Size) {
    size = id
    for (const button of buttons) {
      const isOn = button.classList.toggle('is-on', button.dataset.size === id)
      button.setAttribute('aria-pressed', String(isOn))
    }
  }
  choose(size)
  return {
    element: el('div', { ...part('sizes'), role: 'group', 'aria-label': 'Image size' }, ...buttons),
    /** '' leaves each place its own size. */
    chosen: (): ShareRequest['size'] => (size === 'auto' ? '' : size),
  }
}

function tile([id, name, mark, colour]: Tile, pressed: (button: HTMLButtonElement, id: Target) => void) {
  // Drawn by the style sheet, so that it is no part of the button's name.
  const square = el('span', { ...part('mark'), 'data-mark': mark, 'aria-hidden': 'true' })
  if (colour) square.style.background = colour
  const button = ownButton(
    { ...part('tile'), 'data-target': id },
    () => pressed(button, id),
    square,
    el('span', {}, name),
  )
  return button
}

function makeSheet() {
  const status = el('p', { ...part('status'), role: 'status', 'aria-live': 'polite' })
  const say: Say = (sentence, kind) => {
    status.textContent = sentence
    status.classList.toggle('is-bad', kind === 'bad')
  }
  const size = sizeChoice()
  const link = linkRow(say)
  const caption = el('textarea', { rows: '2', maxlength: '400' })
  caption.value = 'Made with Quillane Forge ✨ #manga #comics #webtoon'
  const networks = NETWORKS.map(row => tile(row, share))
  const plain = ON_THIS_COMPUTER.map(row => tile(row, share))

  function setBusy(pressed: HTMLButtonElement, isBusy: boolean) {
    for (const button of [...networks, ...plain]) button.disabled = isBusy
    pressed.classList.toggle('is-busy', isBusy)
  }

  async function share(pressed: HTMLButtonElement, target: Target) {
    setBusy(pressed, true)
    say('Making the image…')
    const post = { target, size: size.chosen(), text: caption.value, url: link.address() }
    const { ok, message } = recordOf(await askQuietly('xm:share', post))
    say(stringOf(message) || 'Sharing did not work. Try again.', ok ? undefined : 'bad')
    setBusy(pressed, false)
    // It lost the focus when it was disabled, and the page may have taken it.
    if (shown.isOpen() && !panel.contains(document.activeElement)) pressed.focus()
  }

  function close() {
    shown.hide()
    say('')
  }

  const panel = el(
    'div',
    part('panel'),
    el('div', part('head'), el('h2', {}, 'Post this page'), closeButton(close)),
    el(
      'p',
      part('lead'),
      'We make the image from this page, copy it, and open the site you pick. Paste it into your post.',
    ),
    size.element,
    el('label', part('caption'), el('span', part('label'), 'Caption'), caption),
    ...link.elements,
    el('div', part('grid'), ...networks),
    el('div', part('plain'), ...plain),
    status,
  )
  const names = { id: 'xt-app-share', role: 'dialog', 'aria-modal': 'true', 'aria-label': 'Post this page' }
  const backdrop = el('div', { ...names, hidden: '' }, panel)
  // Not on a click: selecting the caption may end with the pointer outside the panel.
  backdrop.addEventListener('mousedown', event => {
    if (event.target !== backdrop) return
    event.preventDefault()
    close()
  })
  const shown = modal(backdrop)

  return {
    isOpen: shown.isOpen,
    close,
    open() {
      shown.show()
      link.refresh()
    },
  }
}

let sheet: ReturnType<typeof makeSheet> | null = null

export function openShare() {
  if (!inStudio()) return false
  sheet ??= makeSheet()
  sheet.open()
  return true
}

export const isShareOpen = () => sheet?.isOpen() ?? false
export const closeShare = () => sheet?.close()
