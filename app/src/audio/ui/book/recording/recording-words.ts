// The sentences of the Recording view.

import { plural } from '../../../../common/text.ts'
import type { Review } from '../../../studio/types.ts'
import type { Job } from '../../frame/page-state.ts'
import { dotted, fmtDur, fmtNum } from '../../kit/format.ts'
import { countIs } from '../header-words.ts'

type Mode = Review['mode']

/** A label begins with the book's title. */
export const chapterName = ({ todo, label }: Pick<Job, 'label'> & Partial<Pick<Job, 'todo'>>) =>
  todo?.chapter || label.split(' · ').slice(1).join(' · ') || label || 'Chapter'

/** With the count of its chosen sentences, which a label holds already. */
export const liveName = (job: Job) =>
  dotted(chapterName(job), job.todo?.chapter && job.lines && plural(job.lines, 'sentence'))

export const about = (minutes: number | null | undefined) => (minutes ? `about ${fmtDur(minutes * 60)}` : '')

export const aboutAll = (jobs: readonly Job[]) => about(jobs.reduce((sum, { todo }) => sum + (todo?.minutes ?? 0), 0))

export const allHeld = (jobs: readonly Job[]) =>
  jobs.length > 0 && jobs.every(({ held, state }) => held && state !== 'running')

/** Said of a book whose chapters stand behind another book's. */
export const BEHIND_ANOTHER = 'Waiting for its turn'
export const isBehind = (jobs: readonly Job[], running: string | null) =>
  !!running && jobs.every(({ id }) => id !== running)

export function since(started: number | null, now = Date.now()) {
  const seconds = started ? (now - started) / 1000 : 0
  return seconds < 60 ? 'just now' : `${fmtDur(seconds)} ago`
}

export const sentencesWords = ({ todo }: Job) =>
  todo ? dotted(`${fmtNum(todo.lines)} to record`, todo.words && plural(todo.words, 'word')) : '—'

export function queuedWords({ held, review, todo }: Job) {
  const turn = review ? 'Your fixes, next' : 'Waiting'
  return dotted(held ? 'Waits for your check' : turn, about(todo?.minutes))
}

export function afterwardsWords({ review }: Job, mode: Mode) {
  if (review) return 'It comes back here for you to listen again.'
  return mode === 'each'
    ? 'It waits here for you to listen; the next chapter waits too.'
    : 'The next chapter starts; check this one whenever you like.'
}

/** What comes once the chapters that wait for the person are checked. */
export type AfterCheck = 'chapters in line' | 'more to record' | 'export'

const AFTER_CHECK: Record<AfterCheck, string> = {
  'chapters in line': 'The next chapters wait for you, and what you fix is used for them too.',
  'more to record': 'What you fix is used for the rest of the book too.',
  export: 'It is the last one: then the book is ready to export.',
}

export const waitingWords = (mode: Mode, next: AfterCheck) =>
  mode === 'each'
    ? `Listen to it and say if anything was wrong. ${AFTER_CHECK[next]}`
    : 'Listen when you like; recording carries on.'

export const lockedWords = (locked: number) =>
  locked === 1
    ? '1 locked sentence keeps its take as it is. Unlock it in Studio to record it again.'
    : `${locked} locked sentences keep their takes as they are. Unlock them in Studio to record them again.`

export const unheardWords = (unheard: number, canHear: boolean) =>
  `${plural(unheard, 'recorded sentence')} ${unheard === 1 ? 'was' : 'were'} not listened back for mistakes${canHear ? ' yet.' : ': the listening check isn’t on this computer.'}`

export function trustedWords(trusted: number, left: number) {
  const rest = left ? ` ${left} with something flagged ${left === 1 ? 'is' : 'are'} left for you to hear.` : ''
  return `${countIs(trusted, 'chapter')} checked by the listen-back.${rest}`
}
