// The Marketing section: the words of a launch, pictures of the book, a clip of the audiobook, and the press kit.

import { add, btn, h } from '../../kit/elements.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import { type Desk, pubSections } from '../desk.ts'
import { group, head } from '../kit/fields.ts'
import { clipGroup } from './clip.ts'
import { bookPictures } from './pictures.ts'
import { type PieceCard, pieceCard } from './piece.ts'
import { pressKitGroup } from './press-kit.ts'
import { writeAllButton } from './write-all.ts'

function wordsGroup(desk: Desk, cards: PieceCard[], left: AbortSignal) {
  const plan = btn('quiet', 'rocket', 'The launch plan', () => desk.go('overview'))
  return group(
    'The words',
    'Drafted by the writer on this computer from your description, and kept with this title. Read and change them: they are a start, not the last word.',
    h('div.pub-buttons.market-top', writeAllButton(desk, cards, left), plan),
    cards.map(({ piece, element }, at) => [
      piece.group !== cards[at - 1]?.piece.group && h('h3.market-heading', piece.group),
      element,
    ]),
  )
}

function render(box: HTMLElement, desk: Desk) {
  const leaving = new AbortController()
  const left = leaving.signal
  const pictures = bookPictures(desk, left)
  const cards = QF_PUB.KIT.map(piece =>
    pieceCard(desk, piece, left, () => piece.kind === 'hooks' && pictures.fillLines()),
  )
  const release = cards.find(({ piece }) => piece.kind === 'press')
  add(box, [
    head(
      'Marketing',
      'What a launch needs, made from the book: the words, the pictures, and a kit to hand to a blogger or a bookshop.',
    ),
    wordsGroup(desk, cards, left),
    pictures.element,
    !!desk.rec.parts.audio && clipGroup(desk, pictures),
    pressKitGroup(desk, pictures, release),
    group(
      'Advance readers',
      'Readers who get the book early and review it when it comes out are the best marketing there is.',
      btn(null, 'user-plus', 'Give out advance copies', () => desk.go('readers')),
    ),
  ])
  return () => leaving.abort()
}

pubSections.market = {
  name: 'Marketing',
  icon: 'megaphone',
  state: desk => (desk.rec.kit.items.length ? 'done' : ''),
  render,
}
