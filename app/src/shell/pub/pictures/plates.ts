// Pictures that take a page of their own: maps, the cast, anything else.

import type { ArtEntry } from '../../../common/records/book-record.ts'
import { KEPT } from '../../../common/records/record-lengths.ts'
import { btn, h } from '../../kit/elements.ts'
import { group } from '../kit/fields.ts'
import { askingBox } from './asking-box.ts'
import { removeButton, smallPicture, tieWords } from './picture.ts'
import { isShown, type Screen, toggleBox } from './screen.ts'
import { type View, viewList } from './views.ts'

const PLATES = [
  {
    kind: 'map',
    label: 'A map',
    placeholder: 'The lands of the story: its coasts, mountains, towns and roads',
    title: 'Map',
  },
  { kind: 'cast', label: 'The cast', placeholder: 'The people of the story, standing together', title: 'The cast' },
  { kind: 'other', label: 'Another picture', placeholder: 'Anything else: a frontispiece, a house, a ship', title: '' },
] as const

const plateOf = (picture: ArtEntry) => PLATES.find(({ kind }) => kind === picture.kind)

function card(screen: Screen, first: ArtEntry): View<ArtEntry> {
  const small = smallPicture(screen)
  const placeholder = plateOf(first)?.title || 'Its title'
  const title = h('input', {
    type: 'text',
    maxlength: KEPT.pictureTitle,
    placeholder,
    'aria-label': 'The picture’s title',
  })
  const showTitle = tieWords(screen, title, 'title')
  const remove = removeButton(screen, () => first)
  const place = first.kind === 'map' ? 'Before the story' : 'After the story'
  const maker = first.own ? 'your own' : first.modelName || 'drawn by the AI'
  return {
    element: h('div.art-card', small.element, title, remove, h('small.pub-note', `${place} · ${maker}`)),
    update(picture) {
      small.update(picture)
      showTitle(picture)
    },
  }
}

function adder(screen: Screen, { kind, label, placeholder, title }: (typeof PLATES)[number]) {
  const key = `x-${kind}`
  const button = btn('sm', 'plus', label, () => toggleBox(screen, key))
  const asking = askingBox(screen, { key: () => key, placeholder, pieces: () => ({ kind, title }), closes: true })

  function update() {
    button.classList.toggle('primary', screen.open === key)
    button.ariaExpanded = String(isShown(screen, key))
    asking.update(undefined)
  }
  return { button, box: asking.element, update }
}

export function plates(screen: Screen): View {
  const cards = h('div.art-cards')
  const showCards = viewList<ArtEntry>(
    cards,
    ({ id }) => id,
    picture => card(screen, picture),
  )
  const adders = PLATES.map(plate => adder(screen, plate))
  const buttons = adders.map(({ button }) => button)
  const element = group(
    'Maps and other pictures',
    'A page of their own: a map goes before the story, the rest after it.',
    cards,
    h('div.pub-buttons', buttons),
    adders.map(({ box }) => box),
  )

  function update() {
    showCards(screen.desk.rec.art.filter(plateOf))
    for (const one of adders) one.update()
  }
  return { element, update }
}
