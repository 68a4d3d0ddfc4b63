// The title's links to where it is sold. They live in the record, so they work without any service.

import type { BuyLink } from '../../../common/records/book-record.ts'
import { btn, h, iconBtn } from '../../kit/elements.ts'
import { row } from '../../kit/rows.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import type { Desk } from '../desk.ts'
import { group } from '../kit/fields.ts'
import { saidLine } from '../kit/said.ts'
import { openOutside } from '../kit/sources.ts'
import { linkFor } from './links.ts'

/** Answers what draws the group. The box is made once, so that what is typed in it outlasts every drawing. */
export function whereToBuy(desk: Desk, changed: () => void) {
  const said = saidLine()
  const input = h('input', {
    type: 'url',
    placeholder: 'https://…  paste the book’s address at a store',
    'aria-label': 'The book’s address at a store',
    spellcheck: 'false',
    onkeydown: (event: KeyboardEvent) => event.key === 'Enter' && add(),
  })

  function keep(links: BuyLink[]) {
    desk.set({ links }, true)
    changed()
  }

  function add() {
    const address = input.value.trim()
    if (!address) return
    const link = linkFor(desk.rec.links, address)
    if ('said' in link) return link.warn ? said.warn(link.said) : said.say(link.said)
    input.value = ''
    said.say('')
    keep([...desk.rec.links, link])
  }

  const linkRow = (link: BuyLink, at: number) =>
    row(
      QF_PUB.linkName(link),
      h('small.dim.readers-address', link.url),
      iconBtn('external-link', 'Open it', () => openOutside(link.url)),
      iconBtn('x', 'Remove', () => keep(desk.rec.links.filter((_, place) => place !== at))),
    )

  return () =>
    group(
      'Where to buy',
      'Each store’s page for this book, and your own checkout if you sell it yourself. They go on its page, at the end of the sample you give away, and in the press kit.',
      desk.rec.links.length > 0 && h('div.rows', desk.rec.links.map(linkRow)),
      h('div.pub-stack', h('div.readers-add', input, btn('', 'plus', 'Add', add)), said.line),
      h(
        'p.pub-note',
        'Selling it yourself: Quillane Forge takes no payments. Make a product at a checkout such as Payhip, Gumroad or Stripe, upload the files from “Cover & files” there, and paste its link here.',
      ),
    )
}
