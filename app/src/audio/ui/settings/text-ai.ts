// The Text AI tab: which helper reads the book.

import { h } from '../../../shell/kit/elements.ts'
import { choice, note, waiting } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import { localPanel } from './local-writers.ts'
import { keyPanel } from './own-key.ts'
import { saved } from './saved.ts'

const CARDS = [
  {
    way: 'local',
    icon: 'cpu',
    title: 'Local AI',
    line: 'A text model on this computer. Free and private; a download of a few GB.',
  },
  {
    way: 'key',
    icon: 'key-round',
    title: 'Your own key',
    line: 'OpenAI, Claude, Gemini, Grok, Mistral and others. You pay them; usually pennies a book.',
  },
  { way: 'none', icon: 'ban', title: 'No AI', line: 'The app’s own rules find the speakers. You check the guesses.' },
] as const

type Way = (typeof CARDS)[number]['way']

const wayOf = (route: string): Way => (route === 'local' ? 'local' : route.startsWith('key:') ? 'key' : 'none')

export async function aiChooser(box: HTMLElement): Promise<void> {
  if (!box.firstChild) box.append(waiting('Checking this computer…'))
  const state = await A.call('ai.state')
  const cards = CARDS.map(card => choice(card, () => choose(card.way)))
  let detail = h('div')

  /** Each panel has an area of its own: one that was left can tell, and changes nothing any more. */
  function turnTo(way: Way) {
    for (const [place, card] of cards.entries()) card.setAttribute('aria-pressed', String(CARDS[place].way === way))
    const area = h('div.stack')
    detail.replaceWith(area)
    detail = area
    const onRoute = (route: string) => Object.assign(state, { route })
    if (way === 'local') localPanel(area, onRoute)
    if (way === 'key') keyPanel(area, state, () => aiChooser(box).catch(A.showFailure))
    return area
  }

  async function choose(way: Way) {
    const area = turnTo(way)
    if (way !== 'none') return
    const now = await A.try('ai.route', 'none')
    if (!now) return
    Object.assign(state, now)
    saved('no text AI', 'ai')
    area.append(note('good', 'No text AI: the app’s own rules find who speaks. You can choose one here any time.'))
  }

  const hadFocus = box.contains(document.activeElement) || document.activeElement === document.body
  box.replaceChildren(
    h(
      'p.dim',
      'The text helper reads the book: it works out who says each line for a full cast, suggests how to say unusual names, translates, and runs the Director. Recording doesn’t need it.',
    ),
    h('div.choices', cards),
    detail,
  )
  const way = wayOf(state.route)
  const area = turnTo(way)
  if (way === 'none') area.append(h('p.dim', `Using: ${state.label}`))
  if (hadFocus) box.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus({ preventScroll: true })
}
