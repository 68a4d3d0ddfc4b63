// The sentences of the Chapters tab.

import { plural } from '../../../../common/text.ts'
import { stringOf } from '../../../../common/values.ts'
import type { ChapterReview, ChapterRow, NewChapters } from '../../../studio/types.ts'
import type { Book, Job } from '../../frame/page-state.ts'
import { ago, fmtDur } from '../../kit/format.ts'
import { lengthOf, recordedOf } from '../standing.ts'

type Found = Pick<NewChapters, 'added' | 'edited' | 'waiting' | 'withdrawn' | 'last' | 'notices' | 'cast'> &
  Partial<Pick<NewChapters, 'summary'>>

const NOTICES_NAMED = 3
const CHAPTERS_NAMED = 8

export const RECORDING_NOW = 'Recording now'

export const waitsForCheck = (check: ChapterReview | undefined) => !!check && check.state !== 'ok'

export function jobWords({ state, held, lines }: Pick<Job, 'state' | 'held' | 'lines'>) {
  if (state === 'running') return RECORDING_NOW
  if (held) return 'In line, after your check'
  return lines ? `${plural(lines, 'sentence')} in line to record again` : 'In line to record'
}

export function recordedWords(chapter: Pick<ChapterRow, 'stats' | 'words' | 'renderedSecs'>) {
  const { stats, words } = chapter
  const recorded = recordedOf(stats)
  if (recorded === stats.lines) return `Recorded · ${fmtDur(lengthOf(chapter))}`
  return recorded ? `${recorded} of ${stats.lines} sentences recorded` : `${plural(words, 'word')}, not recorded yet`
}

export const checkedWords = ({ by, fixed }: ChapterReview) =>
  (by === 'app' ? 'The listen-back flagged nothing' : 'You listened and it sounded right') +
  (fixed ? ` (fixed ${plural(fixed, 'time')})` : '')

/** Where new chapters would come from; '' for a book that gets none. */
export function sourceWords(source: Book['data']['source']) {
  const checked = Number(source?.checked) ? ` · last checked ${ago(Number(source?.checked))}` : ''
  if (source?.kind === 'url' && source.url)
    return `Read on from ${stringOf(source.last) || stringOf(source.url)}${checked}`
  if (source?.kind !== 'xandrel-text' || !source.id) return ''
  return `Chapters written in Write after chapter ${Number(source.last) || 0}, and changes made in the book since${checked}`
}

const named = (titles: readonly string[]) =>
  titles
    .slice(0, NOTICES_NAMED)
    .map(title => `“${title}”`)
    .join(', ') + (titles.length > NOTICES_NAMED ? '…' : '')

function noticesNote(notices: readonly string[]) {
  if (!notices.length) return ''
  const count = notices.length === 1 ? 'a notice' : `${notices.length} notices`
  return ` Left out ${count} from the author: ${named(notices)}.`
}

function editedNote({ edited, summary }: Found) {
  if (!edited.length) return ''
  const which = edited.length === 1 ? `“${edited[0].title}” was` : `${edited.length} chapters were`
  // A chapter without any sound waits for the person to record it.
  const silent = summary?.chapters.filter(({ stats }) => !recordedOf(stats)).map(({ id }) => id) ?? []
  const isRecorded = edited.some(({ id, lines }) => lines > 0 && !silent.includes(id))
  const recorded = isRecorded ? ', and the changed sentences are recorded' : ''
  return ` ${which} changed in the book: the audiobook now has the new words${recorded}.`
}

function waitingNote(waiting: Found['waiting'] = []) {
  if (!waiting.length) return ''
  const which = waiting.length === 1 ? `“${waiting[0]}” was` : `${waiting.length} chapters were`
  return ` ${which} changed in the book since: check again to take the new words.`
}

/** The audiobook drops no recording by itself, but a story may have been taken back by whoever wrote it. */
function withdrawnNote(withdrawn: Found['withdrawn'] = []) {
  if (!withdrawn.length) return ''
  const [are, them] = withdrawn.length === 1 ? ['is', 'it'] : ['are', 'them']
  return ` ${named(withdrawn)} ${are} no longer in the book: the audiobook has ${them} until you remove ${them} here.`
}

export const foundNotes = (found: Found) =>
  editedNote(found) + waitingNote(found.waiting) + withdrawnNote(found.withdrawn) + noticesNote(found.notices)

export function nothingNewWords(found: Found, lastTitle: string) {
  const { edited, last } = found
  const standing = last?.isLeftOut
    ? `The last one, “${last.title}”, was left out of this audiobook.`
    : `The last one is still “${last?.title ?? lastTitle}”.`
  return (edited.length ? 'No new chapters.' : `No new chapters yet. ${standing}`) + foundNotes(found)
}

export function addedWords(found: Found) {
  const { added, cast } = found
  const named = added.slice(0, CHAPTERS_NAMED).map(({ title }) => title)
  const more = added.length > CHAPTERS_NAMED ? ` and ${added.length - CHAPTERS_NAMED} more` : ''
  const next = cast
    ? ' Find the characters in them so they get their voices; then record.'
    : ' Record them now? The rest of the book stays as it is.'
  return `${named.join(' · ')}${more}.${foundNotes(found)}${next}`
}
