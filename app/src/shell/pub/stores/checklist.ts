// One store's checklist.

import { KEPT } from '../../../common/records/record-lengths.ts'
import { btn, h } from '../../kit/elements.ts'
import { redraw } from '../../kit/redraw.ts'
import { note } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import type { StoreRow } from '../../pub-rules/types.ts'
import type { Desk } from '../desk.ts'
import { field, group } from '../kit/fields.ts'
import { bullets, tickLine, withTick } from '../kit/lists.ts'
import { footNote, onDay, openOutside, sourceLink } from '../kit/sources.ts'
import { aiGroup, filesGroup, formGroup, toRights } from './asked.ts'
import { begun, changeEntry, entryOf, statusMenu } from './entry.ts'
import { aiClash, fits, lacking } from './fit.ts'
import { linkField } from './link.ts'
import type { Show } from './list.ts'
import { moneyLines } from './terms.ts'

const HOW_CHECKED: Record<StoreRow['status'], string> = {
  verified: ' on the store’s own pages.',
  partly: '; some of it could only be checked second-hand.',
  unverified: '; this one could not be checked on the store’s own pages.',
}

function banners(desk: Desk, store: StoreRow) {
  const refusal = [
    h('b', 'This store does not take it as it is. '),
    store.ai.note || 'It turns away work made by AI.',
    ' Your answers in Rights say AI made part of this title.',
  ]
  return h(
    'div.pub-stack',
    !store.open && note('warn', [h('b', 'Not open. '), store.closed || 'It no longer takes new books.']),
    store.open && !!store.closed && note('warn', store.closed),
    aiClash(desk.rec, store) === 'no' && note('warn', refusal, { action: toRights(desk) }),
    !fits(desk.rec, store) && note('', `${lacking(store)}, so there is nothing to send here.`),
  )
}

function addButton(desk: Desk, store: StoreRow, changed: () => void) {
  const why = store.open ? !fits(desk.rec, store) && lacking(store) : 'Closed'
  function add() {
    changeEntry(desk, store, { on: true, status: 'todo' }, true)
    changed()
  }
  return btn('primary', 'plus', 'Add to my stores', add, { disabled: !!why, title: why })
}

function steps(desk: Desk, store: StoreRow, changed: () => void) {
  if (!store.steps.length) return null
  const lines = store.steps.map((step, at) =>
    tickLine(step, !!entryOf(desk, store).done[`s${at}`], ticked => {
      changeEntry(desk, store, { ...begun(desk, store), done: withTick(entryOf(desk, store).done, `s${at}`, ticked) })
      changed()
    }),
  )
  const hint = 'Tick them off as you go. The store’s own screens may word them differently.'
  return group('Its steps', hint, h('div.pub-stack', lines))
}

const notes = (desk: Desk, store: StoreRow) =>
  field(desk, 'Notes', '', {
    area: true,
    rows: 2,
    wide: true,
    keeps: KEPT.storeNotes,
    placeholder: 'The date you sent it, what the reviewer said…',
    get: () => entryOf(desk, store).notes,
    put: text => changeEntry(desk, store, { notes: text }),
  })

const listGroup = (title: string, items: readonly string[], classes = '') =>
  items.length > 0 && group(title, null, bullets(items, classes))

const checkedLine = (store: StoreRow) =>
  footNote(
    'info',
    `Checked${onDay(QF_PUB.STORES.checked)}${HOW_CHECKED[store.status]} `,
    store.sources
      .slice(0, 3)
      .map((address, at) => (at ? [' · ', sourceLink(`source ${at + 1}`, address)] : sourceLink('Source', address))),
  )

const isSure = ({ name }: StoreRow) =>
  QF.sheet({
    title: `Take ${name} off your stores?`,
    text: 'Its ticks, its link and your notes go with it, for good.',
    buttons: [{ label: 'Cancel' }, { label: 'Take it off', kind: 'danger', value: true }],
  })

export function checklist(desk: Desk, store: StoreRow, show: Show) {
  const standing = h('div.pub-buttons')
  const foot = h('div.store-foot')

  async function takeOff() {
    const { url, date, notes, done } = entryOf(desk, store)
    const holdsWork = !!(url || date || notes) || Object.values(done).some(Boolean)
    if (holdsWork && !(await isSure(store))) return
    desk.set({ stores: { [store.id]: null } }, true)
    show('')
  }

  /** Only what follows the entry is drawn again: boxes that are being typed in stay. */
  function drawStanding() {
    const { on } = entryOf(desk, store)
    redraw(standing, () => [
      on ? statusMenu(desk, store, 'Where it stands', desk.railAgain) : addButton(desk, store, changed),
      store.url && btn('', 'external-link', 'Open its site', () => openOutside(store.url), { title: store.url }),
    ])
    redraw(foot, () => on && btn('sm danger', 'x', 'Take it off my stores', takeOff))
  }

  function changed() {
    drawStanding()
    desk.railAgain()
  }

  drawStanding()
  const link = linkField(desk, store, changed)
  const elements = [
    btn('sm quiet store-back', 'arrow-left', 'All stores', () => show('')),
    h('header.store-head', h('div', h('h2', store.name), h('p.dim', store.about)), standing),
    banners(desk, store),
    formGroup(desk, store),
    aiGroup(desk, store),
    filesGroup(desk, store),
    steps(desk, store, changed),
    group('When it is live', null, link.element, notes(desk, store)),
    listGroup('Money', moneyLines(store)),
    listGroup('Good to know', store.know),
    listGroup('What gets a book turned down', store.rejects),
    listGroup('Not certain', store.unsure, 'dim'),
    checkedLine(store),
    foot,
  ]
  return { elements, keep: link.keep }
}
