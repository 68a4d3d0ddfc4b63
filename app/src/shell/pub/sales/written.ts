// The sales written by hand, each of which can be taken out alone. No report has them, so that is for good.

import type { WrittenSale } from '../../../main/sales/sales.ts'
import { btn, h, iconBtn } from '../../kit/elements.ts'
import { row } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import { group } from '../kit/fields.ts'
import { when } from '../kit/figures.ts'
import { copies, count, FORMAT, facts, paid, span } from './sales-words.ts'

const FIRST = 8

const wordsOf = ({ date, place, format, units, royalty, currency }: WrittenSale) =>
  [when(date) || span(date, date), place, FORMAT[format], copies(units), royalty && paid({ [currency]: royalty })]
    .filter(Boolean)
    .join(' · ')

async function takeOut(sale: WrittenSale, readAgain: () => void) {
  const sure = await QF.sheet({
    title: 'Take this sale out?',
    text: `“${sale.title}”: ${wordsOf(sale)}. It was written by hand and is in no report, so it is gone for good.`,
    buttons: [{ label: 'Cancel' }, { label: 'Take it out', kind: 'danger', value: true }],
  })
  if (!sure) return
  const answer = await QF.call('sales.remove', { id: sale.id }).catch(() => null)
  if (!answer?.ok) QF.toast(answer?.error || 'It couldn’t be taken out.')
  readAgain()
}

/** What is asked before all of them go. */
export const allGone = (sales: number) => ({
  title: sales === 1 ? 'Take out the sale written by hand?' : `Take out all ${count(sales)} sales written by hand?`,
  text: `${sales === 1 ? 'It is' : 'They are of all your titles and'} in no report, so ${sales === 1 ? 'it is' : 'they are'} gone for good. A backup doesn’t bring ${sales === 1 ? 'it' : 'them'} back.`,
})

export function writtenGroup(sales: readonly WrittenSale[], all: boolean, showAll: () => void, readAgain: () => void) {
  if (!sales.length) return null
  const rows = (all ? sales : sales.slice(0, FIRST)).map(sale =>
    row(
      sale.title,
      facts(wordsOf(sale)),
      iconBtn('trash-2', `Take out this sale of “${sale.title}”`, () => takeOut(sale, readAgain)),
    ),
  )
  return group(
    'Sales written by hand',
    'All titles, the latest first.',
    h('div.rows', rows),
    rows.length < sales.length && btn('sm', null, `Show all ${count(sales.length)}`, showAll),
  )
}
