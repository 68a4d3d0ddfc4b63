// The card that connects the studio to the person's own Audiobookshelf server.

import { messageOf } from '../../../common/errors.ts'
import { btn, type Child, h } from '../../../shell/kit/elements.ts'
import { redraw } from '../../../shell/kit/redraw.ts'
import type { AbsLibrary, AbsState } from '../../host/abs/abs.ts'
import { EXAMPLE_ADDRESS } from '../../host/abs/abs-words.ts'
import { readServer } from '../book/export/export.ts'
import { badge, failure, field, listBox, note, pick, waiting, working } from '../kit/controls.ts'
import { dotted } from '../kit/format.ts'
import { A } from '../kit/lib.ts'
import { onEnter } from '../kit/windows.ts'
import { saved } from './saved.ts'
import { destinations } from './settings-words.ts'

const FAILURE_MS = 10_000

function connectForm(card: HTMLElement, { url }: AbsState): Child {
  const address = h('input', { type: 'text', spellcheck: 'false', placeholder: EXAMPLE_ADDRESS, value: url })
  const token = h('input', {
    type: 'password',
    autocomplete: 'off',
    placeholder: 'From your account in Audiobookshelf',
  })
  const button = btn('primary', null, 'Connect', connect)

  async function connect() {
    const ask = () => A.call('abs.connect', address.value, token.value).catch(error => A.showFailure(error, FAILURE_MS))
    const connection = await working(button, ask, 'Connecting…')
    if (!connection) return
    if (connection.canUpload) saved('connected to Audiobookshelf')
    else
      A.toast(
        'Connected, but your account can’t upload. Ask the server’s admin to give it the Upload right.',
        'bad',
        FAILURE_MS,
      )
    absCard(card, connection.libraries)
  }

  for (const input of [address, token]) onEnter(input, () => button.click())
  return [
    h('p.dim', 'Send finished audiobooks to your own Audiobookshelf server, with cover, description and series.'),
    h('div.field-row', field('Address', address), field('API token', token), button),
    h(
      'small.dim',
      'In Audiobookshelf: Settings › Users › your account (or Settings › API Keys), copy the token. Your account needs the Upload right.',
    ),
  ]
}

function destinationField(state: AbsState, libraries: readonly AbsLibrary[]) {
  const all = destinations(libraries)
  if (!all.length) return h('p.dim', 'No book libraries there yet.')
  let chosen = all.find(({ value }) => value === `${state.library}|${state.folder}`)?.value ?? ''
  const entries = all.map(({ value, label }): [string, string] => [value, label])
  const list = listBox(chosen ? entries : [['', 'Choose a library…'], ...entries], { value: chosen, onchange: choose })

  async function choose() {
    const wanted = all.find(({ value }) => value === list.value)
    if (!wanted) return
    const { library, folder } = wanted
    if (await A.try('abs.choose', library.id, library.name, folder.id, folder.path)) {
      chosen = wanted.value
      list.querySelector('option[value=""]')?.remove()
      saved(`books go to ${wanted.label}`)
      readServer()
    } else list.value = chosen
  }

  if (!state.library && all.length === 1) {
    list.value = all[0].value
    choose()
  }
  return h('div.field-row', field('Send books to', pick(list)))
}

async function disconnect(card: HTMLElement) {
  const sure = await A.confirm(
    'Disconnect from Audiobookshelf?',
    'The token is removed from this computer. Books already sent stay on your server.',
    'Disconnect',
  )
  if (!sure || !(await A.try('abs.forget'))) return
  saved('disconnected from Audiobookshelf')
  readServer()
  absCard(card)
}

/** `libraries` are given when they were just read, so that the server is not asked again. */
export async function absCard(card: HTMLElement, libraries?: readonly AbsLibrary[]) {
  const state = await A.call('abs.state').catch(error => void card.replaceChildren(failure(error)))
  if (!state) return
  if (!state.connected) return redraw(card, () => connectForm(card, state))

  // At once: a server that is off may take long to say so, and Disconnect needs none.
  const where = h('div', waiting('Checking…'))
  const head = h(
    'div.line-up',
    badge('Connected', 'good', 'check'),
    h('span.selectable.space', dotted(state.url, state.user)),
    btn('', null, 'Disconnect', () => disconnect(card)),
  )
  redraw(card, () => [head, where])
  try {
    const found = libraries ?? (await A.call('abs.connect', state.url, '')).libraries
    if (where.isConnected) where.replaceWith(destinationField(state, found))
  } catch (error) {
    if (where.isConnected) head.before(note('warn', messageOf(error)))
    where.remove()
  }
}
