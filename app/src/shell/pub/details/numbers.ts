// ISBNs, publisher, copyright, prices and narrator.

import { amountTyped } from '../../../common/amount.ts'
import { h } from '../../kit/elements.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import type { Desk } from '../desk.ts'
import { field, group, row, select } from '../kit/fields.ts'

const CURRENCIES = [
  ['USD', 'US dollars'],
  ['EUR', 'Euros'],
  ['GBP', 'Pounds sterling'],
  ['CAD', 'Canadian dollars'],
  ['AUD', 'Australian dollars'],
  ['INR', 'Indian rupees'],
  ['JPY', 'Yen'],
  ['BRL', 'Brazilian reais'],
  ['MXN', 'Mexican pesos'],
] as const

function isbn(desk: Desk, of: string, key: 'isbnEbook' | 'isbnPrint' | 'isbnHard' | 'isbnAudio') {
  const mark = h('span.pub-count', { role: 'status' })
  function judge(text: string) {
    const isRight = QF_PUB.isbnOk(text)
    mark.textContent = !text.trim() ? '' : isRight ? 'Checks out' : 'Not a valid ISBN'
    mark.classList.toggle('over', !isRight)
  }
  judge(desk.rec.ids[key])
  return field(desk, `ISBN of the ${of}`, '', {
    placeholder: '978-…',
    spell: false,
    tool: mark,
    get: () => desk.rec.ids[key],
    put: value => desk.set({ ids: { [key]: value } }),
    onchange: judge,
  })
}

/** Amazon's sales reports name an e-book by nothing else. */
const asin = (desk: Desk) =>
  field(desk, 'Amazon’s number of the e-book (ASIN)', '', {
    placeholder: 'B0…',
    spell: false,
    get: () => desk.rec.ids.asin,
    put: value => desk.set({ ids: { asin: value } }),
  })

function price(desk: Desk, of: string, key: 'ebook' | 'print' | 'hard' | 'audio') {
  const box = field(desk, `${of} price`, '', {
    placeholder: '0.00',
    spell: false,
    get: () => desk.rec.price[key] || '',
    put: text => {
      const amount = text.trim() ? amountTyped(text) : 0
      // Half typed, as "4,", it is none yet.
      if (amount !== undefined) desk.set({ price: { [key]: amount } })
    },
  })
  box.input.inputMode = 'decimal'
  return box
}

export function numbersAndNames(desk: Desk) {
  const name = (label: string, key: 'publisher' | 'copyrightHolder' | 'narrator', placeholder: string) =>
    field(desk, label, key, { placeholder, spell: false })
  return group(
    'Numbers and names',
    'All optional. A store that gives a free number (Amazon, Kobo, Draft2Digital) needs no ISBN from you for the e-book.',
    row(isbn(desk, 'e-book', 'isbnEbook'), isbn(desk, 'paperback', 'isbnPrint')),
    row(isbn(desk, 'hardcover', 'isbnHard'), isbn(desk, 'audiobook', 'isbnAudio')),
    row(asin(desk)),
    row(
      name('Publisher or imprint', 'publisher', 'Your own imprint, or leave empty'),
      field(desk, 'Edition', 'edition', { placeholder: 'First edition' }),
    ),
    row(
      name('Copyright holder', 'copyrightHolder', desk.rec.author || 'Your name'),
      field(desk, 'Copyright year', 'copyrightYear', { type: 'number', spell: false }),
    ),
    row(price(desk, 'E-book', 'ebook'), price(desk, 'Paperback', 'print')),
    row(price(desk, 'Hardcover', 'hard'), price(desk, 'Audiobook', 'audio')),
    row(
      select(desk, 'Currency', CURRENCIES, desk.rec.price.currency, currency => desk.set({ price: { currency } })),
      name('Narrator (of the audiobook)', 'narrator', 'A person’s name, or the voice’s name'),
    ),
  )
}
