// The Chapters tab: the book's text, a row a chapter, and where each one stands.

import { plural } from '../../../../common/text.ts'
import { btn, h, icon, iconBtn } from '../../../../shell/kit/elements.ts'
import type { ChapterReview, ChapterRow } from '../../../studio/types.ts'
import type { Book, Job } from '../../frame/page-state.ts'
import { badge, note } from '../../kit/controls.ts'
import { percent } from '../../kit/format.ts'
import { A } from '../../kit/lib.ts'
import { countIs } from '../header-words.ts'
import { inPlace } from '../in-place.ts'
import { failedRow } from '../recording/failed.ts'
import { allHeld, BEHIND_ANOTHER } from '../recording/recording-words.ts'
import { openInStudio } from '../shared.ts'
import { jobsOf, recordedOf, stepDone, toRecordingWords, toRecordOf } from '../standing.ts'
import { registerTab } from '../tabs.ts'
import { checkedWords, jobWords, RECORDING_NOW, recordedWords, sourceWords, waitsForCheck } from './chapters-words.ts'
import * as edits from './edits.ts'

let column: HTMLElement | null = null
/** The chapters whose rows say that they are being recorded. */
let recordingNow = new Set<string>()
/** The book that is being checked for new chapters. */
let readingOn = ''

export const saysRecording = (cid: string) => recordingNow.has(cid)

/** Brings the tab up to date with the open book and the queue, while it is shown. */
export function followChapters() {
  const book = A.project.summary()
  if (book && column?.isConnected) inPlace(column, chaptersTab(book))
}

function chapterMenu(event: Event, cid: string) {
  const book = A.project.summary()
  const chapter = book?.chapters.find(({ id }) => id === cid)
  if (!book || !chapter) return
  const pid = book.id
  const place = book.chapters.indexOf(chapter)
  const mayRecord = toRecordOf(chapter.stats) > 0 && !jobsOf(A.state.queue, pid).some(job => job.cid === cid)
  const move = (by: number) => () => edits.moveChapter(pid, cid, place + by)
  A.menu(event, [
    { label: 'Open in Studio', icon: 'audio-lines', run: () => openInStudio(cid) },
    mayRecord && { label: 'Record this chapter', icon: 'circle-dot', run: () => edits.recordChapter(pid, cid) },
    waitsForCheck(book.data.review?.chapters?.[cid]) && {
      label: 'Listen and check it',
      icon: 'headphones',
      run: () => A.review.open(pid, cid),
    },
    '-',
    { label: 'Rename', icon: 'pencil', run: () => edits.renameChapter(pid, chapter) },
    { label: 'Record it again from scratch', icon: 'refresh-cw', run: () => edits.recordFromScratch(pid, chapter) },
    place > 0 && { label: 'Move up', icon: 'arrow-up', run: move(-1) },
    place < book.chapters.length - 1 && { label: 'Move down', icon: 'arrow-down', run: move(1) },
    '-',
    {
      label: 'Remove the chapter',
      icon: 'trash-2',
      danger: true,
      run: () => edits.removeChapter(pid, chapter),
    },
  ])
}

function checkBadge(check: ChapterReview | undefined, { stats }: ChapterRow) {
  // What changed since is still to be recorded, and nobody has heard it.
  if (check?.state === 'ok' && toRecordOf(stats)) return null
  if (check?.state === 'ok') return Object.assign(badge('Checked', 'good', 'check'), { title: checkedWords(check) })
  return check && badge('Not checked yet', 'warn')
}

function statusLine(chapter: ChapterRow, job: Job | undefined) {
  if (job)
    return h(
      'small.chapter-status',
      { class: job.state },
      job.state === 'running' && !A.state.queue.paused && h('i.pulse'),
      jobWords(job),
    )
  const { flagged } = chapter.stats
  const title = 'The listen-back thinks these may be wrong; open Studio to hear them'
  return h(
    'small.chapter-status',
    recordedWords(chapter),
    flagged > 0 && [' · ', h('span.to-check', { title }, `${flagged} flagged`)],
  )
}

/** The words beside it say the same. */
const shares = ({ stats }: ChapterRow) =>
  h(
    'div.bar.chapter-shares',
    { 'aria-hidden': 'true' },
    [stats.ok, stats.flagged].map(count => h('i', { style: { width: `${percent(count, stats.lines)}%` } })),
  )

function chapterRow(book: Book, chapter: ChapterRow, place: number, job: Job | undefined) {
  const { id, title, stats } = chapter
  const recorded = recordedOf(stats)
  return h(
    'li.item.chapter',
    {
      'data-key': id,
      title: `Open “${title}” in Studio`,
      tabindex: 0,
      onclick: ({ target }: MouseEvent) => (target as Element).closest('button') || openInStudio(id),
      onkeydown(event: KeyboardEvent) {
        if (event.key !== 'Enter' || event.target !== event.currentTarget) return
        // The Studio tool has keys of its own, and this one is not for it.
        event.stopPropagation()
        openInStudio(id)
      },
    },
    h('span.chapter-number', place + 1),
    h(
      'div.item-words',
      h('div.item-title', h('b.chapter-title', title), !job && checkBadge(book.data.review?.chapters?.[id], chapter)),
      statusLine(chapter, job),
    ),
    recorded > 0 && recorded < stats.lines && shares(chapter),
    h(
      'div.item-actions',
      recorded > 0 && btn('sm', 'play', 'Play', () => A.listen.play(book.id, id), { title: 'Play it in the player' }),
      iconBtn('ellipsis', 'More for this chapter', event => chapterMenu(event, id), {
        title: 'More',
        'aria-haspopup': 'menu',
        class: 'sm',
      }),
    ),
  )
}

function readOn(pid: string) {
  if (readingOn) return
  const show = (id: string) => {
    readingOn = id
    followChapters()
  }
  edits.checkNewChapters(pid, () => show(''))
  show(pid)
}

function toolRow({ id, data }: Book) {
  const source = sourceWords(data.source)
  const reading = readingOn === id
  const add = async () => {
    const book = A.project.summary()
    if (book) await edits.addChapter(book)
  }
  return h(
    'div.chapters-tools',
    h(
      'p.dim',
      'Click a chapter to open it in Studio, where you can hear each sentence, fix one, or change how a line is read.',
    ),
    source &&
      h(
        'button.btn',
        { type: 'button', 'data-key': 'new', title: source, disabled: reading, onclick: () => readOn(id) },
        reading ? icon('loader-circle', 'spin') : icon('refresh-cw'),
        h('span', reading ? 'Reading on…' : 'Check for new chapters'),
      ),
    btn('', 'plus', 'Add a chapter', add),
  )
}

const toRecordStep = (label: string) => btn('sm', null, label, () => A.project.goTab('record'))

function recordingBar({ chapters }: Book, jobs: readonly Job[]) {
  const running = jobs.find(({ state }) => state === 'running')
  const title = chapters.find(({ id }) => id === running?.cid)?.title ?? 'a chapter'
  const still = allHeld(jobs) ? ['Waiting for you to listen', 'headphones'] : [BEHIND_ANOTHER, 'clock']
  const going = running ? [`Recording ${title}`, 'audio-lines'] : still
  const [words, iconName] = A.state.queue.paused ? ['Recording is paused', 'pause'] : going
  return note('', [h('b', words), ` · ${plural(jobs.length, 'chapter')} in line`], {
    icon: iconName,
    action: toRecordStep('See recording'),
  })
}

function checkBar({ chapters, data }: Book) {
  const waiting = chapters.filter(({ id }) => waitsForCheck(data.review?.chapters?.[id])).length
  return (
    waiting > 0 &&
    note('warn', `${countIs(waiting, 'chapter')} recorded and waiting for you to listen.`, {
      icon: 'headphones',
      action: toRecordStep('Listen on the Record step'),
    })
  )
}

function chaptersTab(book: Book) {
  const { queue } = A.state
  const jobs = jobsOf(queue, book.id)
  const jobOf = new Map(jobs.map(job => [job.cid, job]))
  recordingNow = new Set([...jobOf].filter(([, job]) => jobWords(job) === RECORDING_NOW).map(([cid]) => cid))
  const titleOf = (cid: string) => book.chapters.find(({ id }) => id === cid)?.title
  const rows = book.chapters.map((chapter, place) => chapterRow(book, chapter, place, jobOf.get(chapter.id)))
  return [
    toolRow(book),
    queue.failed
      .filter(({ pid }) => pid === book.id)
      .map(failed => failedRow(failed, titleOf(failed.cid) || failed.label || 'A chapter')),
    jobs.length ? recordingBar(book, jobs) : checkBar(book),
    rows.length > 0 && [
      h('ol.rows.book-chapters', { 'aria-label': 'Chapters' }, rows),
      // Who has recordings has chosen the voices.
      stepDone('voices', book)
        ? A.project.nextStep('record', toRecordingWords(book, queue))
        : A.project.nextStep('voices', 'Next: choose the voices'),
    ],
  ]
}

registerTab('chapters', body => {
  column = body.appendChild(h('div.column.stack'))
  followChapters()
})
