// The Recording view of all books at once.

import { plural } from '../../../../common/text.ts'
import { btn, h, icon } from '../../../../shell/kit/elements.ts'
import { mediaAddress } from '../../../../shell/kit/own-page.ts'
import { timeLeft } from '../../frame/busy.ts'
import type { Queue } from '../../frame/page-state.ts'
import { dotted } from '../../kit/format.ts'
import { A } from '../../kit/lib.ts'
import { link } from '../shared.ts'
import { jobsOf } from '../standing.ts'
import { failedRow } from './failed.ts'
import { bookInLine, modeSwitch } from './jobs.ts'
import { aboutAll, allHeld } from './recording-words.ts'
import { openBookAt, stopJob, switchPause } from './view.ts'

function leftWords(queue: Queue) {
  if (!queue.jobs.length) return ''
  if (allHeld(queue.jobs)) return 'Waiting for you to listen'
  return timeLeft(queue) || (queue.paused ? 'Paused' : '')
}

function heading(queue: Queue) {
  const key = { 'data-key': 'pause' }
  const pause = queue.paused
    ? btn('primary', 'play', 'Carry on', switchPause, key)
    : btn('', 'pause', 'Pause', switchPause, { ...key, title: 'Stops after the sentences being recorded now' })
  return h(
    'div.record-bar',
    h('div', h('h1', 'Recording'), h('p#q-left.dim', leftWords(queue))),
    queue.jobs.length > 0 && !allHeld(queue.jobs) && pause,
  )
}

function nothingRecords() {
  const next = A.state.recent.find(({ progress }) => !(progress?.lines && progress.done >= progress.lines))
  return h(
    'div.empty',
    h('h2', 'Nothing is being recorded.'),
    h('p', 'Chapters you record line up here, and carry on after a restart.'),
    h(
      'div.row',
      next
        ? btn('primary', null, `Open “${next.title}” to record it`, () => openBookAt('record', next.id), {
            'data-key': next.id,
          })
        : btn('primary', 'plus', 'New audiobook', () => A.library.newBook()),
    ),
  )
}

function bookSection(book: Queue['books'][number], queue: Queue) {
  const { pid, title, coverUrl, unchecked } = book
  const jobs = jobsOf(queue, pid)
  const open = () => openBookAt('record', pid)
  return h(
    'section.stack.recording-book',
    { 'data-key': pid, 'aria-label': title },
    h(
      'div.record-bar',
      h('span.book-cover', coverUrl ? h('img', { src: mediaAddress(coverUrl), alt: '' }) : icon('book')),
      h(
        'div.item-words',
        h('h2', title),
        h(
          'small.dim',
          jobs.length
            ? dotted(`${plural(jobs.length, 'chapter')} to record`, aboutAll(jobs))
            : 'Nothing left to record',
          unchecked > 0 && [' · ', link(`${plural(unchecked, 'chapter')} to check`, open, { 'data-key': 'check' })],
        ),
      ),
      h('div.item-actions', modeSwitch(book), btn('', null, 'Open book', open)),
    ),
    bookInLine(book, jobs),
  )
}

export function everyBook() {
  const { queue } = A.state
  const remove = (id: string) => btn('sm', null, 'Remove', () => stopJob(id))
  return [
    heading(queue),
    queue.failed.map(job => failedRow(job, job.label, remove(job.id))),
    !queue.jobs.length && !queue.books.some(({ waiting }) => waiting.length) && nothingRecords(),
    queue.books.map(book => bookSection(book, queue)),
  ]
}
