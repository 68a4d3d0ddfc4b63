// ISBNs, publisher, copyright, prices and narrator.

import { amountTyped } from '../../../common/language/amount.ts'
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

/** Just a number: what it is kept as needs no words. */
const PLAIN = /^\d+(?:[.,]\d{0,2})?$/
const MOST = 100_000

function price(desk: Desk, of: string, key: 'ebook' | 'print' | 'hard' | 'audio') {
  const said = h('span.pub-count', { role: 'status' })
  function amountIn(text: string) {
    // Half typed, as "4,", it is 4.
    const amount = text.trim() ? amountTyped(text.trim().replace(/(?<=\d)[.,٫]$/, '')) : 0
    return amount !== undefined && amount >= 0 && amount < MOST ? amount : undefined
  }
  /** What the box shows and what is kept must never differ unsaid. */
  function judge(text: string) {
    const amount = amountIn(text)
    const kept = desk.rec.price[key]
    const isPlain = !text.trim() || PLAIN.test(text.trim())
    if (amount === undefined) said.textContent = kept ? `Not a price, so ${kept} is kept` : 'Not a price'
    else said.textContent = isPlain ? '' : `Kept as ${kept} ${desk.rec.price.currency}`
    said.classList.toggle('over', amount === undefined)
  }
  const box = field(desk, `${of} price`, '', {
    placeholder: '0.00',
    spell: false,
    tool: said,
    get: () => desk.rec.price[key] || '',
    put: text => {
      const amount = amountIn(text)
      if (amount !== undefined) desk.set({ price: { [key]: amount } })
    },
    onchange: judge,
  })
  box.input.inputMode = 'decimal'
  return Object.assign(box, { judgeAgain: () => judge(box.input.value) })
}

export function numbersAndNames(desk: Desk) {
  const name = (label: string, key: 'publisher' | 'copyrightHolder' | 'narrator', placeholder: string) =>
    field(desk, label, key, { placeholder, spell: false })
  const prices = [
    price(desk, 'E-book', 'ebook'),
    price(desk, 'Paperback', 'print'),
    price(desk, 'Hardcover', 'hard'),
    price(desk, 'Audiobook', 'audio'),
  ]
  function takeCurrency(currency: string) {
    desk.set({ price: { currency } })
    for (const price of prices) price.judgeAgain()
  }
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
    row(...prices.slice(0, 2)),
    row(...prices.slice(2)),
    row(
      select(desk, 'Currency', CURRENCIES, desk.rec.price.currency, takeCurrency),
      name('Narrator (of the audiobook)', 'narrator', 'A person’s name, or the voice’s name'),
    ),
  )
}
