// One book's share of the queue: what waits to be listened to, the chapter being recorded, and those in line.

import { btn, type Child, h, icon } from '../../../../shell/kit/elements.ts'
import { segments } from '../../../../shell/kit/segments.ts'
import type { QueuedBook, Review } from '../../../studio/types.ts'
import { recordedPct } from '../../frame/busy.ts'
import type { Job } from '../../frame/page-state.ts'
import { badge, bar, fold } from '../../kit/controls.ts'
import { A } from '../../kit/lib.ts'
import { inPlace } from '../in-place.ts'
import {
  type AfterCheck,
  about,
  afterwardsWords,
  chapterName,
  liveName,
  queuedWords,
  sentencesWords,
  since,
  waitingWords,
} from './recording-words.ts'
import { approve, chooseMode, flip, openBookAt, stopJob, view } from './view.ts'

export type BookInLine = Pick<QueuedBook, 'pid' | 'mode' | 'waiting' | 'lessons' | 'toRecord'>

/** Queued chapters listed for a book until all are asked for. */
const SHOWN = 12

const PHASES = [
  ['recording', 'Recording'],
  ['checking', 'Listening back'],
  ['fixing', 'Fixing problems'],
] as const

const MODES = [
  {
    id: 'each',
    label: 'Check each chapter',
    hint: 'Each chapter waits for you to listen and say if anything was wrong; fixes carry on to the next chapters',
  },
  {
    id: 'later',
    label: 'Record it all, check later',
    hint: 'Record every chapter without stopping; check any chapter later',
  },
] as const

export function modeSwitch({ pid, mode }: BookInLine) {
  const row = segments<Review['mode']>('When to listen', MODES, mode, () => {})
  // Its buttons outlast a change of mode, so which one is chosen is read at the press.
  for (const [place, button] of row.querySelectorAll('button').entries())
    button.addEventListener('click', () => button.ariaPressed === 'true' || chooseMode(pid, MODES[place].id))
  return row
}

function waitingRow({ pid, mode }: BookInLine, { cid, title, fixed }: QueuedBook['waiting'][number], next: AfterCheck) {
  return h(
    'div.panel.to-listen',
    { 'data-key': cid },
    icon('headphones', 'lg'),
    h(
      'div.item-words',
      h('div', h('b', title), fixed > 0 ? ' is recorded again with your fixes' : ' is recorded'),
      h('small.dim', waitingWords(mode, next)),
    ),
    h(
      'div.item-actions',
      btn('primary', null, 'Listen and check', () => A.review.open(pid, cid)),
      btn('', null, mode === 'each' ? 'Sounds right, carry on' : 'Mark as checked', () => approve(pid, cid), {
        title: 'Approve it without listening',
      }),
    ),
  )
}

const jobHead = ({ id }: Job, ...children: Child[]) =>
  h(
    'button.job-head',
    {
      type: 'button',
      'data-key': 'head',
      'aria-expanded': String(view.opened.has(id)),
      onclick: () => flip(view.opened, id),
    },
    children,
  )

function details({ id, pid, cid }: Job, facts: readonly (readonly [string, string])[], stop: string, more?: Child) {
  const openStudio = () => {
    A.state.studioChapter = cid
    openBookAt('studio', pid)
  }
  return (
    view.opened.has(id) &&
    h(
      'div.job-details',
      h(
        'dl',
        facts.map(([name, value]) => [h('dt', name), h('dd', value)]),
      ),
      more,
      h(
        'div.line-up',
        btn('sm', 'audio-lines', 'Open in Studio', openStudio),
        btn('sm', null, stop, () => stopJob(id)),
      ),
    )
  )
}

function phaseSteps({ phase }: Partial<Job>) {
  const now = phase === 'done' ? PHASES.length : PHASES.findIndex(([name]) => name === phase)
  return PHASES.map(([, label], place) =>
    h(
      'li.phase',
      { class: place < now && 'done', 'aria-current': place === now && 'step' },
      place === now ? icon('loader-circle', 'sm spin') : icon(place < now ? 'circle-check' : 'circle', 'sm'),
      label,
    ),
  )
}

const liveProgress = (job: Partial<Job>, pct: number) => [
  h('ol.phases', phaseSteps(job)),
  bar(pct, 'Recorded of this chapter'),
  h('small.dim', A.phaseText({ ...job, state: 'running' })),
]

/** News of a sentence touches only this much of the view. */
export function followProgress(card: HTMLElement, job: Partial<Job>) {
  const progress = card.querySelector<HTMLElement>('.live-progress')!
  const before = Number(progress.querySelector('.bar')?.ariaValueNow)
  inPlace(progress, liveProgress(job, recordedPct(job) ?? before))
}

function liveCard(job: Job, mode: Review['mode']) {
  const minutes = about(job.todo?.minutes)
  const facts = [
    ['Sentences', sentencesWords(job)],
    ['Started', since(job.started)],
    ['Time left', minutes ? `${minutes} for this chapter` : 'working it out'],
    ['When it is done', afterwardsWords(job, mode)],
  ] as const
  const explained = h(
    'small.dim',
    'Recording speaks every sentence. Listening back hears each one again to catch skipped or wrong words, odd pitch and long silences. Fixing records the sentences with problems again and keeps the best take.',
  )
  return h(
    'div.panel.live-card',
    { 'data-key': job.id, class: A.state.queue.paused && 'paused' },
    jobHead(
      job,
      badge(job.review ? 'Fixing' : 'Recording now'),
      ' ',
      h('span.job-name', liveName(job)),
      ' ',
      h('small.job-more', view.opened.has(job.id) ? 'Less' : 'Details', icon('chevron-down', 'sm')),
    ),
    h('div.live-progress', liveProgress(job, recordedPct(job) ?? 0)),
    details(job, facts, 'Stop', explained),
  )
}

function queuedRow(job: Job, { waiting }: BookInLine) {
  const waitsFor = ['Waiting for', `You to listen to ${waiting[0]?.title ?? 'the last chapter'}`] as const
  return h(
    'div.queued',
    { 'data-key': job.id },
    jobHead(
      job,
      h('span.chapter-number', job.todo?.n),
      ' ',
      h('span.job-name', chapterName(job)),
      ' ',
      h('small.job-more', queuedWords(job), icon('chevron-down', 'sm')),
    ),
    details(job, [['Sentences', sentencesWords(job)], ...(job.held ? [waitsFor] : [])], 'Remove'),
  )
}

function afterCheck({ waiting, toRecord }: BookInLine, jobs: readonly Job[]): AfterCheck {
  if (jobs.length || waiting.length > 1) return 'chapters in line'
  return toRecord ? 'more to record' : 'export'
}

export function bookInLine(book: BookInLine, jobs: readonly Job[]) {
  const { pid, mode, waiting, lessons } = book
  const next = afterCheck(book, jobs)
  const running = jobs.find(({ state }) => state === 'running')
  const queued = jobs.filter(job => job !== running)
  const whole = view.listedWhole.has(pid)
  const listed = (whole ? queued : queued.slice(0, SHOWN)).map(job => queuedRow(job, book))
  const more = whole ? 'Show fewer' : `Show all ${queued.length} waiting chapters`
  // One that is being fixed is not ready to be heard again.
  const ready = waiting.filter(({ cid }) => !jobs.some(job => job.review && job.cid === cid))
  return [
    ready.map(chapter => waitingRow(book, chapter, next)),
    running && liveCard(running, mode),
    listed.length > 0 && h('div.rows', { 'data-key': 'queued' }, listed),
    queued.length > SHOWN &&
      btn('quiet sm show-all', null, more, () => flip(view.listedWhole, pid), { 'data-key': 'all' }),
    lessons.length > 0 && lessonsFold(`Used for the rest of this book (${lessons.length})`, lessons),
  ]
}

export const textList = (texts: readonly string[]) =>
  h(
    'ul.text-list',
    texts.map(text => h('li', text)),
  )

export const lessonsFold = (summary: string, lessons: readonly string[]) => fold(summary, textList(lessons))
