// The windows that an export ends in.

import { plural } from '../../../../common/text.ts'
import { btn, h, icon } from '../../../../shell/kit/elements.ts'
import type { ExportFormat } from '../../../render/export/formats.ts'
import type { ExportResult, StoreCheck } from '../../../studio/types.ts'
import { fold, note } from '../../kit/controls.ts'
import { A } from '../../kit/lib.ts'
import { copy } from '../shared.ts'
import { explainFailure, loudnessWords, sampleWords, storeFilesWords, untitledWords, VERDICTS } from './export-words.ts'

const LONGEST_DETAILS = 600

const MARKS = {
  pass: { icon: 'circle-check', says: 'Passed' },
  warn: { icon: 'triangle-alert', says: 'To look at' },
  fail: { icon: 'circle-x', says: 'Failed' },
}

const CLOSE_OR_SHOW = [
  { label: 'Close' },
  { label: 'Show in folder', kind: 'primary', icon: 'folder-open', value: 'show' },
] as const

const folder = (outDir: string) => h('span.selectable.path', outDir)

const playButton = (label: string, file: string) => btn('', 'play', label, () => A.try('app.openPath', file))

/** Answers what the person wants to do with the audiobook next. */
export async function showReady(made: ExportResult, format: ExportFormat) {
  const { files, outDir, check, coverLeftOut, untitled } = made
  const server = await A.call('abs.state').catch(() => null)
  const ways = h('div.line-up', playButton('Play it', files[0]))
  const next = await A.modal<'show' | 'share' | 'send'>({
    title: 'Your audiobook is ready',
    icon: 'circle-check',
    class: 'export-result',
    told: true,
    body: [
      h('p', `${plural(files.length, 'file')} in `, folder(outDir), '.'),
      check &&
        Number.isFinite(check.lufs) &&
        h('small.dim', { title: `${check.lufs.toFixed(1).replace('-', '−')} LUFS` }, loudnessWords(check.lufs)),
      coverLeftOut &&
        note('warn', 'The cover picture is damaged, so the file has none. Choose another cover, then export again.'),
      untitled && note('warn', untitledWords(untitled)),
      ways,
    ],
    buttons: CLOSE_OR_SHOW,
    onMount(_root, close) {
      if (format !== 'm4b') return
      if (A.state.account.signedIn) ways.append(btn('', 'link', 'Share a link to listen', () => close('share')))
      if (server?.connected && server.library)
        ways.append(btn('', 'upload', 'Send to Audiobookshelf', () => close('send')))
    },
  })
  if (next === 'show') A.try('app.show', files[0])
  return next
}

const checkRow = ({ ok, title, text }: StoreCheck['items'][number]) =>
  h(
    'li.store-item',
    h('span', { class: ok, role: 'img', 'aria-label': MARKS[ok].says }, icon(MARKS[ok].icon)),
    h('div.item-words', h('b', title), text && h('small.dim', text)),
  )

export async function showStoreFiles(made: ExportResult, store: StoreCheck) {
  const { files, outDir, sample, sampleFrom, untitled } = made
  const next = await A.modal<'show'>({
    told: true,
    title: 'Store files are ready',
    icon: store.worst === 'fail' ? 'circle-alert' : 'circle-check',
    wide: true,
    sticky: true,
    body: [
      h('p', `${storeFilesWords(files, sample)} in `, folder(outDir), `. ${VERDICTS[store.worst]}`),
      untitled && note('warn', untitledWords(untitled)),
      h('ul.rows.store-check', store.items.map(checkRow)),
      sampleFrom && h('small.dim', sampleWords(sampleFrom)),
      h('small.dim', 'The check is saved beside the files as “Store check.txt”. Stores run their own checks as well.'),
      h('div.line-up', sample ? playButton('Play the sample', sample) : playButton('Play the first file', files[0])),
    ],
    buttons: CLOSE_OR_SHOW,
  })
  if (next) A.try('app.show', files[0])
}

export function showExportFailure(message: string) {
  const explained = explainFailure(message)
  const details = explained !== message
  return A.modal({
    title: 'The audiobook wasn’t exported',
    icon: 'circle-alert',
    body: [h('p', explained), details && fold('Details', h('p.failure-details', message.slice(0, LONGEST_DETAILS)))],
    buttons: [
      ...(details
        ? [{ label: 'Copy details', icon: 'copy', check: () => copy(message).then(() => false) } as const]
        : []),
      { label: 'OK', kind: 'primary' },
    ],
  })
}
