// The models that made a title, each with what its licence allows.

import type { ModelsBehind } from '../../../main/publish/pictures/types.ts'
import { btn, type Child, h, iconBtn } from '../../kit/elements.ts'
import { badge, pick } from '../../kit/rows.ts'
import { QF_LICENCES } from '../../pub-rules/licences.ts'
import type { LicenceRow } from '../../pub-rules/types.ts'
import type { Desk } from '../desk.ts'
import { group } from '../kit/fields.ts'
import { bullets, foldOut } from '../kit/lists.ts'
import { footNote, onDay, sourceLink } from '../kit/sources.ts'
import {
  familyName,
  KIND_WORDS,
  type Listed,
  modelsOf,
  stillToOffer,
  suggestions,
  withModel,
  withoutFamily,
} from './models.ts'

const MAY_SELL: Record<LicenceRow['sell'], string> = {
  yes: 'Yes',
  conditions: 'Yes, with conditions',
  unclear: 'Not clear',
}

const HOW_CHECKED: Record<LicenceRow['status'], string> = {
  verified: '',
  partly: ' · only partly checked against the maker’s own pages',
  unverified: ' · could not be checked against the maker’s own pages',
}

const cardHead = (name: string, line: string, ...beside: Child[]) =>
  h('div.rights-model-head', h('div.item-words', h('b.item-title', name), h('small.dim', line)), beside)

function modelCard({ row, reason, fixed }: Listed, takeOff: (row: LicenceRow) => void) {
  const free = row.sell === 'yes'
  return h(
    'div.rights-model',
    { class: !free && 'warn', role: 'group', 'aria-label': familyName(row) },
    cardHead(
      familyName(row),
      `${KIND_WORDS[row.kind]} · ${reason}`,
      badge(`May you sell it? ${MAY_SELL[row.sell]}`, free ? '' : 'warn'),
      !fixed && iconBtn('x', 'Take it off this list', () => takeOff(row)),
    ),
    h('p', row.say),
    row.conditions.length > 0 &&
      foldOut(free ? 'Worth knowing' : 'The conditions', bullets(row.conditions, free ? 'dim' : '')),
    h(
      'p.pub-note',
      `Licence: ${row.licence}${HOW_CHECKED[row.status]}`,
      row.url && [' · ', sourceLink('Read it', row.url)],
    ),
  )
}

const unknownCard = (name: string) =>
  h(
    'div.rights-model.warn',
    { role: 'group', 'aria-label': name },
    cardHead(name, 'Used in this title', badge('Not on the list', 'warn')),
    h(
      'p',
      'This model is not one the app’s list of licences covers. Read its licence where you got it before you sell work made with it.',
    ),
  )

function chooser(rows: readonly LicenceRow[], add: (id: string) => void) {
  const kinds = Object.entries(KIND_WORDS).map(([kind, label]) => {
    const options = rows.filter(row => row.kind === kind).map(row => h('option', { value: row.id }, familyName(row)))
    return options.length > 0 && h('optgroup', { label }, options)
  })
  const list: HTMLSelectElement = h(
    'select',
    { 'aria-label': 'Add a model', onkeydown, onchange, onpointerdown: () => (isBrowsing = false) },
    h('option', { value: '' }, 'Add a model this title used…'),
    kinds,
  )
  const addShown = () => list.value && add(list.value)
  const confirm = btn(null, 'plus', 'Add', addShown, { hidden: true })
  /** Keys on the closed list change its value at every step: that is looking, and Enter or the button chooses. */
  let isBrowsing = false

  function onkeydown(event: KeyboardEvent) {
    // A space opens the list, unless it is part of a name being typed.
    if (event.key !== ' ') isBrowsing = !event.altKey && event.key !== 'Enter'
    if (event.key !== 'Enter' || !list.value) return
    event.preventDefault()
    addShown()
  }
  function onchange() {
    if (isBrowsing) confirm.hidden = !list.value
    else addShown()
  }
  return [pick(list), confirm]
}

/** `known` is null until the main process has said which models it saw at work. */
export function modelCards(desk: Desk, known: ModelsBehind | null, changed: () => void) {
  function keep(models: string[]) {
    desk.set({ rights: { models } }, true)
    changed()
  }
  const add = (id: string) => keep(withModel(desk.rec.rights.models, id))
  const takeOff = (row: LicenceRow) => keep(withoutFamily(desk.rec.rights.models, row))
  const { listed, unknown } = modelsOf(desk.rec.rights.models, known)
  const cards = [...listed.map(model => modelCard(model, takeOff)), ...unknown.map(unknownCard)]
  return [
    cards.length
      ? h('div.pub-stack', cards)
      : h('p.dim', 'No model named yet. Add the ones that wrote, drew or narrated this title.'),
    h(
      'div.pub-buttons',
      chooser(stillToOffer(listed), add),
      suggestions(listed, known).map(({ id, label }) => btn('sm', 'plus', label, () => add(id))),
    ),
  ]
}

export const licencesGroup = (models: HTMLElement) =>
  group(
    'The models that made it',
    'What each one’s licence lets you do with the words, pictures or sound it made.',
    models,
    footNote(
      'info',
      `Licences change, and a store can ask more than a licence does. These were read${onDay(QF_LICENCES.checked)}: follow “Read it” before you rely on one. A book written on the website with the AI there was written by that service’s model, under its own terms.`,
    ),
  )
