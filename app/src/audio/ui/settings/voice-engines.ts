// The Voice engines tab: the engine and the voices that new audiobooks start with.

import { add, btn, h } from '../../../shell/kit/elements.ts'
import { engineName } from '../frame/page-state.ts'
import { waiting, working } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import { setDefaultVoice } from '../voices/new-books.ts'
import { saved } from './saved.ts'

const ROLES = new Map([
  ['narrator', 'Narrator'],
  ['male', 'Men'],
  ['female', 'Women'],
  ['neutral', 'Others'],
  ['elder', 'Older people'],
  ['child', 'Children'],
] as const)

async function setDefault(engine: string, role: string, voice: string) {
  const label = [...ROLES].find(([key]) => key === role)?.[1]
  const isSet = await setDefaultVoice(engine, role, voice).catch(A.showFailure)
  if (isSet) saved(`${label?.toLowerCase()} in new books`, 'voices')
  // The list would go on showing a voice that was not saved.
  else if (A.settings.isOpen('voices')) A.settings.refresh()
}

async function fillRoles(card: HTMLElement) {
  A.state.info = await A.call('app.info')
  const { engine, defaultVoices } = A.state.info.prefs
  if (!engine) return card.replaceChildren(h('p.dim', 'Choose a voice engine above first.'))
  const voices = await A.call('voice.list', engine).catch(() => [])
  const rows = [...ROLES].map(([role, label]) =>
    h(
      'div.role-voice',
      { role: 'group', 'aria-label': label },
      h('b', label),
      A.voices.voicePicker(engine, voices, defaultVoices?.[role] ?? '', voice => setDefault(engine, role, voice), {
        none: 'The app’s choice',
        name: label,
      }),
    ),
  )
  card.replaceChildren(...rows)
}

function memoryCard() {
  const unload = btn('', 'power', 'Unload the voices', async () => {
    if (await working(unload, () => A.try('voice.unload')))
      saved('the voices are unloaded; they load again when something is recorded')
  })
  return h(
    'div.panel.stack',
    h(
      'p.dim',
      'Voices stay loaded on the graphics card between recordings so the next one starts at once. Unload them if another app needs the memory.',
    ),
    h(
      'div.line-up',
      unload,
      btn('', 'memory-stick', 'Free up memory…', () => A.try('app.memory')),
    ),
  )
}

function onChoose(id: string) {
  saved(`new books use ${engineName(id) ?? A.state.chosen?.names[id] ?? 'this engine'}`, 'engine')
  if (A.settings.isOpen('voices')) A.settings.refresh()
}

export async function voiceEngines(body: HTMLElement) {
  const [cards, roles] = [h('div'), h('div.panel.stack.close', waiting('Reading the voices…'))]
  add(body, [
    h(
      'p.dim',
      'The engine and voices chosen here are where ',
      h('b', 'new audiobooks'),
      ' start. Each book can have its own: open the book’s ',
      h('b', 'Voices'),
      ' step.',
    ),
    cards,
    h('h2', 'Voices for new books'),
    roles,
    h('h2', 'Memory'),
    memoryCard(),
  ])
  const onNarrator = () => {
    saved('narrator in new books', 'voices')
    fillRoles(roles).catch(A.showFailure)
  }
  await Promise.all([A.voices.engineCards(cards, { onChoose, onNarrator }), fillRoles(roles)])
}
