// The Readers section: where readers find a title, and where those who read it first answer.

import { plural } from '../../../common/text.ts'
import { h } from '../../kit/elements.ts'
import { redraw } from '../../kit/redraw.ts'
import { note, waiting } from '../../kit/rows.ts'
import { takeTurns } from '../../kit/turns.ts'
import { QF } from '../../lib.ts'
import { type Desk, pubSections } from '../desk.ts'
import { busyButton } from '../kit/busy-button.ts'
import { head } from '../kit/fields.ts'
import { footNote } from '../kit/sources.ts'
import { askAll, askReaders, type Heard, keepFacts, type Screen } from './heard.ts'
import { itsPageGroup } from './its-page.ts'
import { newsGroup } from './news.ts'
import { notesGroup } from './notes.ts'
import { advanceCopies } from './passes.ts'
import { pageSender } from './sending.ts'
import { whereToBuy } from './where-to-buy.ts'

const tryAgain = ({ load }: Screen) => ({ action: busyButton('sm', 'rotate-cw', 'Try again', load) })

function whyNoPage(screen: Screen) {
  const { sharing } = screen.heard
  if (sharing === 'signin') return note('warn', [h('b', 'Sign in again '), 'to see this book’s page and your readers.'])
  if (sharing === 'off')
    return note('', [
      h('b', 'Pages for readers arrive with a coming update. '),
      'Until then, keep your store links here: they already go into the e-book’s sample and the press kit.',
    ])
  const words = [
    h('b', 'Can’t reach Quillane Forge. '),
    'Your links below are kept on this computer. The page and your readers show again once you are connected.',
  ]
  return note('warn', words, tryAgain(screen))
}

function whyNoReaders(screen: Screen) {
  const { refused } = screen.heard
  if (refused === 'off')
    return footNote(
      'info',
      'News by email, advance copies with a link for each reader, and notes from your editor arrive with a coming update.',
    )
  return refused && h('div.pub-group', note('warn', 'Your readers couldn’t be read just now.', tryAgain(screen)))
}

const ASK_AGAIN_MS = 20_000

/** The service said nothing: it may be back by itself. */
const isAway = ({ sharing, readers, refused }: Heard) =>
  sharing === 'offline' || (sharing === 'ok' && !readers && refused !== 'off')

function render(box: HTMLElement, desk: Desk) {
  const body = h('div.readers', waiting('Looking at your page…'))
  const turns = takeTurns()
  let again: ReturnType<typeof setTimeout> | undefined
  const screen: Screen = {
    desk,
    heard: { sharing: 'offline', shelf: {}, readers: null, refused: '', publicName: '' },
    load,
    draw: () => redraw(body, groups),
  }
  const sender = pageSender(screen)
  const passesGroup = advanceCopies(screen)
  const linksGroup = whereToBuy(desk, () => {
    screen.draw()
    sender.soon()
    desk.railAgain()
  })

  function groups() {
    const { sharing, readers } = screen.heard
    if (sharing !== 'ok') return [h('div.pub-stack', whyNoPage(screen)), linksGroup()]
    return [
      itsPageGroup(screen),
      linksGroup(),
      readers
        ? [newsGroup(screen, readers, sender), passesGroup(readers), notesGroup(screen, readers)]
        : whyNoReaders(screen),
    ]
  }

  async function load() {
    const current = turns.take()
    clearTimeout(again)
    const heard = await askAll()
    if (!current() || !box.isConnected) return
    if (isAway(heard)) again = setTimeout(load, ASK_AGAIN_MS)
    screen.heard = heard
    keepFacts(desk, heard)
    sender.catchUp()
    screen.draw()
    desk.railAgain()
  }

  box.append(head('Readers', 'Where readers find the book, and the people who read it first.'), body)
  const stopHearing = QF.on('share', load)
  load()
  return () => {
    turns.end()
    clearTimeout(again)
    sender.end()
    stopHearing()
  }
}

pubSections.readers = {
  name: 'Readers',
  icon: 'users',
  async load(desk) {
    const before = desk.facts.readers
    const heard = await askReaders(false)
    // The section itself may have heard something fresher meanwhile.
    if (desk.facts.readers === before) keepFacts(desk, heard)
  },
  state: ({ facts, rec }) => (facts.readers?.unread ? 'todo' : rec.links.length ? 'done' : ''),
  missing: ({ facts }) => plural(facts.readers?.unread ?? 0, 'new note from a reader', 'new notes from readers'),
  render,
}
