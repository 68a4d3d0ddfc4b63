// The form for a sale that no report has.

import { btn, h } from '../../kit/elements.ts'
import { listBox, pick } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import type { Desk } from '../desk.ts'
import { group } from '../kit/fields.ts'
import { today } from '../kit/figures.ts'
import { saidLine } from '../kit/said.ts'
import { FORMAT } from './sales-words.ts'

const FORMS = (['ebook', 'print', 'audio', 'other'] as const).map(id => [id, FORMAT[id]] as const)

const captioned = (caption: string, control: HTMLElement) => h('label.sales-box', h('span', caption), control)

/** `close` is called when a sale was added, and on Cancel. */
export function handForm(desk: Desk, close: () => void) {
  const currency = desk.rec.price.currency || 'USD'
  const date = h('input', { type: 'date', value: today(), max: today(), 'aria-label': 'The date' })
  const place = h('input', {
    maxlength: 60,
    placeholder: 'Where (a fair, your own shop…)',
    'aria-label': 'Where it sold',
  })
  const form = listBox(FORMS, { value: 'print', 'aria-label': 'The form' })
  const units = h('input', { type: 'number', min: 1, step: 1, value: '1', 'aria-label': 'How many' })
  const royalty = h('input', {
    inputmode: 'decimal',
    maxlength: 20,
    placeholder: '0.00',
    'aria-label': `What it paid you, in all (${currency})`,
  })
  const said = saidLine()
  const button = btn('primary', 'check', 'Add it', add)

  async function add() {
    // A second press would count the sale twice.
    if (button.ariaBusy) return
    button.ariaBusy = 'true'
    const answer = await QF.call('sales.add', {
      date: date.value,
      store: place.value.trim() || 'By hand',
      title: desk.rec.title,
      recId: desk.rec.id,
      format: form.value,
      units: Number(units.value) || 0,
      royalty: royalty.value.trim(),
      currency,
    }).catch(() => null)
    button.ariaBusy = null
    if (!answer?.ok) return said.warn(answer?.error || 'That couldn’t be added.')
    QF.toast('Added.')
    close()
  }

  return group(
    'A sale no report has',
    'Copies sold at a fair, from your own shop, to a bookshop.',
    h(
      'div.sales-hand',
      captioned('The date', date),
      captioned('Where it sold', place),
      captioned('The form', pick(form)),
      captioned('Copies', units),
      captioned(`Paid to you (${currency})`, royalty),
    ),
    said.line,
    h('div.pub-buttons', button, btn('', null, 'Cancel', close)),
  )
}
