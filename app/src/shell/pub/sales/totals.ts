// A title's sales in figures: the totals, the months, and by store and form.

import type { SalesState, Sum } from '../../../main/sales/sums.ts'
import { type Child, h } from '../../kit/elements.ts'
import { segments } from '../../kit/segments.ts'
import { group } from '../kit/fields.ts'
import { amounts, copies, count, FORMAT, paid, shortMonth, span } from './sales-words.ts'

const MONTHS_SHOWN = 18

/** What the chart shows. */
export type By = 'units' | 'money'

const BY = [
  { id: 'units', label: 'Copies' },
  { id: 'money', label: 'Earnings' },
] as const

const figure = (value: Child, caption: string, classes = '') =>
  h('div.sales-figure', { class: classes }, h('b', value), ' ', h('small.dim', caption))

function figures({ units, pages, free, royalty }: Sum) {
  // A line breaks between two amounts, never inside one.
  const money = amounts(royalty).map((amount, at) => [at > 0 && ' ', h('span', at ? `+ ${amount}` : amount)])
  return h(
    'div.sales-figures',
    figure(count(units), units === 1 ? 'copy sold' : 'copies sold'),
    pages !== 0 && figure(count(pages), 'pages read'),
    free !== 0 && figure(count(free), 'given away'),
    figure(money.length ? money : paid(royalty), 'paid to you', money.length > 2 ? 'many' : ''),
  )
}

/** For the height of a bar alone: nowhere else are currencies added. */
const roughly = ({ royalty }: Sum) => Object.values(royalty).reduce((sum, amount) => sum + Math.max(0, amount), 0)

function chart({ months, totals }: SalesState, by: By, choose: (by: By) => void) {
  const shown = months.slice(-MONTHS_SHOWN)
  if (shown.length < 2) return null
  const values = shown.map(month => (by === 'units' ? month.units : roughly(month)))
  const largest = Math.max(1, ...values)
  const bars = shown.map(({ month, units, royalty }, at) => {
    const height = values[at] && Math.max(3, Math.round((values[at] / largest) * 100))
    const title = `${shortMonth(month)}: ${copies(units)}, ${paid(royalty)}`
    return h(
      'div.sales-month',
      { title, role: 'img', 'aria-label': title, class: values[at] < 0 && 'below' },
      h('div', h('i', { style: { height: `${height}%` } })),
      h('small.dim', shortMonth(month).split(/\s/)[0]),
    )
  })
  const mixed = by === 'money' && Object.keys(totals.royalty).length > 1
  const name = h(
    'h3',
    by === 'units' ? 'Copies a month' : 'Earnings a month',
    mixed && h('span.dim', ' (currencies are added as they are: a rough shape only)'),
  )
  return h(
    'div.sales-chart',
    h('div.sales-chart-head', name, segments<By>('What the chart shows', BY, by, choose)),
    h('div.sales-months', bars),
  )
}

export const totalsGroup = (mine: SalesState, by: By, choose: (by: By) => void) =>
  group('This title', span(mine.from, mine.to), h('div.rows', figures(mine.totals), chart(mine, by, choose)))

function table(heading: string, entries: readonly (Sum & { name: string })[]) {
  if (!entries.length) return null
  const largest = Math.max(1, ...entries.map(entry => entry.units))
  const rows = entries.map(({ name, units, royalty }) =>
    h(
      'li',
      h('span', name),
      ' ',
      h('b', count(units)),
      h('div.bar', h('i', { style: { width: `${(Math.max(0, units) / largest) * 100}%` } })),
      ' ',
      h('small.dim', paid(royalty)),
    ),
  )
  return h('div.sales-table', h('h3', heading), h('ul', { 'aria-label': heading }, rows))
}

export function whereGroup(mine: SalesState, actions: Child) {
  const stores = mine.stores.map(entry => ({ ...entry, name: entry.name || entry.store }))
  const forms = mine.formats.map(entry => ({ ...entry, name: FORMAT[entry.format] }))
  const tables = h('div.pub-row.sales-tables', table('By store', stores), table('By form', forms))
  return group('Where and how it sold', null, tables, actions)
}
