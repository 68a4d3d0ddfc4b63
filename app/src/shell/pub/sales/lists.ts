// What stands under a title's sums: lines without a title, what one sale pays, and the reports brought in.

import type { SalesState, TitleSum } from '../../../main/sales/sums.ts'
import type { ImportRow } from '../../../main/sales/tally.ts'
import { btn, h, icon, iconBtn } from '../../kit/elements.ts'
import { row } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import type { BookRecord, Desk } from '../desk.ts'
import { busyButton } from '../kit/busy-button.ts'
import { group } from '../kit/fields.ts'
import { money } from '../kit/figures.ts'
import { savedToast } from '../kit/files.ts'
import { costUnknown, oneSalePays, pagesOf, priceAt, takesPrice } from '../stores/price.ts'
import { copies, count, facts, lines, paid, span } from './sales-words.ts'
import { allGone } from './written.ts'

const MOST_UNTIED = 12
const FIRST_REPORTS = 30

export function untiedGroup(rec: BookRecord, all: SalesState, readAgain: () => void) {
  const name = `“${rec.title || 'this title'}”`
  async function untie(key: string) {
    const answer = await QF.call('sales.untie', key).catch(() => null)
    if (!answer?.ok) QF.toast(answer?.error || 'That couldn’t be taken back.')
    readAgain()
  }
  async function tie({ key, title }: TitleSum) {
    const answer = await QF.call('sales.tie', key, rec.id).catch(() => null)
    // The next row moves up under the pointer, and nothing else here takes a wrong one back.
    if (answer?.ok)
      QF.toast(`“${title || 'Untitled'}” counts as ${name} now.`, { action: 'Undo', onAction: () => untie(key) })
    else QF.toast(answer?.error || 'That couldn’t be tied.')
    readAgain()
  }
  const title = `Count these lines as sales of ${name}`
  const untied = all.titles.filter(sum => !sum.recId)
  if (!untied.length) return null
  const rows = untied.slice(0, MOST_UNTIED).map(sum => {
    const button = busyButton('sm', 'link', 'This is this book', () => tie(sum), { title })
    button.ariaDescription = sum.title
    return row(sum.title || 'Untitled', facts(sum.author, copies(sum.units), paid(sum.royalty)), button)
  })
  return group(
    'Not tied to a title yet',
    'Lines from your reports whose title or number matched none of your titles here. Add the book’s ISBN or ASIN in Details and they tie themselves next time.',
    h('div.rows', rows),
    untied.length > MOST_UNTIED &&
      h('p.pub-note', `And ${count(untied.length - MOST_UNTIED)} more, once these are tied.`),
  )
}

export function oneSaleGroup(desk: Desk) {
  const { rec } = desk
  const { currency } = rec.price
  const pages = pagesOf(desk)
  const rows = Object.entries(rec.stores).flatMap(([id, { on }]) => {
    const store = on ? QF_PUB.store(id) : null
    if (!store || !takesPrice(store) || !priceAt(rec, store)) return []
    const why = costUnknown(rec, store, pages)
    if (why) return row(store.name, facts(money(priceAt(rec, store), currency), why))
    const pays = oneSalePays(rec, store, pages)
    if (!pays) return []
    return row(store.name, facts(money(priceAt(rec, store), currency), pays.how), h('b', money(pays.amount, currency)))
  })
  if (!rows.length) return null
  return group(
    'What one sale pays you',
    'Worked out from your prices and each store’s published rates. An estimate: taxes, delivery fees and exchange rates move it.',
    h('div.rows', rows),
  )
}

/** Those written by hand stand among the reports as one. */
const isByHand = ({ id }: ImportRow) => id === 'hand'

const reportGone = (rows: number) => ({
  title: 'Take this report out?',
  text: `Its ${count(rows)} ${rows === 1 ? 'line leaves' : 'lines leave'} your sales here. The file itself is not touched, and you can bring it in again.`,
})

async function takeOut(report: ImportRow, readAgain: () => void) {
  const { id, rows } = report
  const sure = await QF.sheet({
    ...(isByHand(report) ? allGone(rows) : reportGone(rows)),
    buttons: [
      { label: 'Cancel' },
      { label: isByHand(report) && rows > 1 ? 'Take them out' : 'Take it out', kind: 'danger', value: true },
    ],
  })
  if (!sure) return
  const answer = await QF.call('sales.remove', { importId: id }).catch(() => null)
  if (!answer?.ok) QF.toast(answer?.error || 'It couldn’t be taken out.')
  readAgain()
}

const reportRow = (report: ImportRow, readAgain: () => void) =>
  row(
    report.file || 'By hand',
    [
      facts(report.storeName || report.store, lines(report.rows), span(report.from, report.to)),
      report.notes?.map(text => h('small.to-check.sales-warning', icon('triangle-alert', 'sm'), text)),
    ],
    iconBtn(
      'trash-2',
      isByHand(report) ? 'Take out all sales written by hand' : 'Take this report out again',
      () => takeOut(report, readAgain),
      { 'aria-description': report.file },
    ),
  )

export function reportsGroup({ imports }: SalesState, all: boolean, showAll: () => void, readAgain: () => void) {
  if (!imports.length) return null
  const rows = (all ? imports : imports.slice(0, FIRST_REPORTS)).map(report => reportRow(report, readAgain))
  const save = async () => savedToast(await QF.call('sales.export').catch(() => null))
  return group(
    'Reports you brought in',
    'All titles. They are kept on this computer only.',
    h('div.rows', rows),
    h(
      'div.pub-buttons',
      // A note may ask for an older one to be taken out.
      rows.length < imports.length && btn('sm', null, `Show all ${count(imports.length)}`, showAll),
      busyButton('sm', 'download', 'Save everything as a spreadsheet', save),
    ),
  )
}
