// The Export tab: the format, the details, and the button. Its fields are drawn once; all else follows in place.

import { btn, h } from '../../../../shell/kit/elements.ts'
import type { AbsState } from '../../../host/abs/abs.ts'
import { type ExportFormat, FORMAT_IDS, FORMATS } from '../../../render/export/formats.ts'
import type { Book } from '../../frame/page-state.ts'
import { bar, note } from '../../kit/controls.ts'
import { A } from '../../kit/lib.ts'
import { inPlace } from '../in-place.ts'
import { link, openInStudio, optionCard } from '../shared.ts'
import { recordedOf, toRecordOf } from '../standing.ts'
import { registerTab } from '../tabs.ts'
import { sendToServer } from './audiobookshelf.ts'
import { detailsForm } from './details.ts'
import { excerpt } from './export-words.ts'
import { shareDialog } from './listen-link.ts'
import { showReady, showStoreFiles } from './results.ts'
import { runExport, running, stopExport } from './run.ts'
import { side } from './side.ts'

declare module '../../frame/page-state.ts' {
  interface State {
    /** The format chosen last, for every book alike. */
    exportFmt?: ExportFormat
  }
}

const formatChosen = () => A.state.exportFmt ?? 'm4b'

let shown: { warning: HTMLElement; aside: HTMLElement; foot: HTMLElement; server?: AbsState | null } | null = null

/** Brings the tab up to date with the open book, while it is shown. */
export function followExport() {
  const book = A.project.summary()
  if (!book || !shown?.aside.isConnected) return
  followWarning(shown.warning, book)
  inPlace(shown.aside, side(book, shown.server, followExport))
  inPlace(shown.foot, [formatChosen() === 'store' && sampleLine(book), exportRow(book.id)])
}

/** It keeps its room when the recording ends: the fields under it must not move. */
function followWarning(place: HTMLElement, { stats }: Book) {
  const left = toRecordOf(stats)
  const nothingYet = ['Nothing is recorded yet. ', link('Record the book', () => A.project.recordBook()), ' first.']
  const words = [
    left === 1 ? '1 sentence isn’t recorded yet. ' : `${left} sentences aren’t recorded yet. `,
    link(left === 1 ? 'Record it' : 'Record them', () => A.project.recordBook()),
    ', or export what is done.',
  ]
  if (!recordedOf(stats)) inPlace(place, note('warn', nothingYet))
  else if (left) inPlace(place, note('warn', words))
  else if (place.firstChild) inPlace(place, note('good', 'Every sentence is recorded.'))
}

/** The connection is made in Settings, which may lie over this tab. */
export async function readServer() {
  const drawn = shown
  if (!drawn?.aside.isConnected) return
  drawn.server = await A.call('abs.state').catch(() => null)
  followExport()
}

function chooseSample() {
  const book = A.project.summary()
  const chapter = book?.chapters.find(({ id }) => id === book.data.sample?.cid) ?? book?.chapters[0]
  openInStudio(chapter?.id)
  A.toast('Select the sentence the sample should start at, then press “Start the retail sample here”.', '', 6000)
}

async function dropSample(pid: string) {
  A.project.set(await A.call('project.update', pid, { sample: null }).catch(() => null))
  followExport()
}

function sampleLine({ id, data: { sample }, chapters }: Book) {
  const chapter = chapters.find(({ id }) => id === sample?.cid)
  return h(
    'p.export-sample',
    h('b', 'Retail sample'),
    ' (up to 5 minutes): ',
    sample && chapter
      ? [
          `from “${excerpt(sample.text)}” in ${chapter.title}. `,
          link('Choose another', chooseSample),
          ' · ',
          link('Let the app pick', () => dropSample(id)),
        ]
      : ['the start of the first chapter. ', link('Choose a passage in Studio', chooseSample)],
  )
}

async function exportBook(pid: string) {
  const format = formatChosen()
  const made = await runExport(pid, format, followExport)
  if (!made) return
  await A.project.reload()
  followExport()
  if (made.store) return showStoreFiles(made, made.store)
  const next = await showReady(made, format)
  // The person may have opened another book meanwhile.
  const book = (next === 'share' || next === 'send') && (await A.try('project.get', pid))
  if (book) await (next === 'share' ? shareDialog(book) : sendToServer(book))
  followExport()
}

/** Buttons that wait are marked, not disabled: a disabled one would drop the keyboard. */
function exportRow(pid: string) {
  const run = running.get(pid)
  const stop = () => {
    stopExport(pid)
    followExport()
  }
  return h(
    'div.export-go',
    btn('primary lg', 'download', 'Export the audiobook', () => exportBook(pid), {
      'aria-disabled': run && 'true',
      title: run && 'An export is running',
    }),
    run && btn('lg', null, 'Stop', stop, { 'aria-disabled': run.stopping && 'true' }),
    h(
      'div.export-progress',
      h(
        'small.dim',
        h('span', { role: 'status' }, run?.words),
        typeof run?.pct === 'number' && !run.stopping && ` ${run.pct}%`,
      ),
      typeof run?.pct === 'number' && bar(run.pct, 'Written of the file'),
    ),
  )
}

function formatCards() {
  const choose = (format: ExportFormat) => () => {
    A.state.exportFmt = format
    followExport()
  }
  return h(
    'div.halves',
    { role: 'radiogroup', 'aria-label': 'Format' },
    FORMAT_IDS.map(format => {
      const { card } = FORMATS[format]
      return card && optionCard('format', card.title, card.text, format === formatChosen(), choose(format))
    }),
  )
}

registerTab('export', (body, book) => {
  const drawn: typeof shown = {
    warning: h('div.unless-empty'),
    aside: h('div.export-side'),
    foot: h('div.export-foot'),
  }
  body.append(
    h(
      'div.column.stack',
      drawn.warning,
      h(
        'div.export',
        h(
          'div.export-form',
          h('h2', 'Format'),
          formatCards(),
          h('h2', 'Details'),
          detailsForm(book, followExport),
          drawn.foot,
        ),
        drawn.aside,
      ),
    ),
  )
  shown = drawn
  followExport()
  A.whileShown(body, 'account', followExport)
  readServer()
})
