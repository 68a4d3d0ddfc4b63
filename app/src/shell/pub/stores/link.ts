// The book's page at a store, which also becomes one of its where-to-buy links.

import { KEPT } from '../../../common/records/record-lengths.ts'
import { h } from '../../kit/elements.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import type { StoreRow } from '../../pub-rules/types.ts'
import type { Desk } from '../desk.ts'
import { saidLine, TOO_LONG } from '../kit/said.ts'
import { changeEntry, entryOf } from './entry.ts'

/** What the record keeps. */
const MOST_LINKS = 16

/** The address as the record will keep it; null for one that it would drop. */
function keptForm(text: string) {
  if (!/^https:\/\/\S+\.\S/.test(text) || !URL.canParse(text)) return null
  const { href, username, password } = new URL(text)
  return username || password ? null : href
}

/** Answers what to say under the box once it is saved. */
function addToWhereToBuy(desk: Desk, url: string) {
  const place = QF_PUB.buyAt(url)
  const { links } = desk.rec
  if (!place || links.some(link => link.url === url)) return 'Saved.'
  if (links.length >= MOST_LINKS)
    return 'Saved. “Where to buy” is full: remove a link in Readers to add this one there.'
  desk.set({ links: [...links, { store: place.store, label: place.name, url }] })
  return 'Saved, and added to “Where to buy” on your page (Readers).'
}

/** `keep` saves what was typed but not yet left, for a page that is closing. */
export function linkField(desk: Desk, store: StoreRow, changed: () => void) {
  const said = saidLine()
  let taken = entryOf(desk, store).url
  const input = h('input#store-link', {
    type: 'url',
    value: taken,
    placeholder: `https://…  the book’s page at ${store.name}`,
    'aria-label': 'The book’s page at this store',
    spellcheck: 'false',
    onchange: saveLink,
  })

  async function saveLink() {
    const typed = input.value
    taken = typed
    const text = typed.trim()
    const url = text && keptForm(text)
    input.ariaInvalid = url === null ? 'true' : null
    if (url === null) return said.warn('A link starts with https://')
    if (url.length > KEPT.address) return said.warn(TOO_LONG)
    changeEntry(desk, store, { on: true, url })
    const sentence = url && addToWhereToBuy(desk, url)
    said.say('')
    changed()
    // The line may be about a later address by the time the answer comes.
    if ((await desk.confirmSaved()) && taken === typed) said.say(sentence)
  }

  return {
    element: h('div.field', h('label', { for: input.id }, 'The book’s page there'), input, said.line),
    keep: () => (input.value === taken ? undefined : saveLink()),
  }
}
