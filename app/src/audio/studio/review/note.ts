// The author's note on a chapter. What it says of the whole reading changes the book and is kept as a lesson; the
// sentences it points at are fixed.

import { messageOf, PersonError } from '../../../common/errors.ts'
import { recordOf, stringOf } from '../../../common/values.ts'
import { type BookChange, bookPlan, describeBook, oneSpeedWords, pointedLines } from '../../book/notes/book-notes.ts'
import { SAME_EVERY_TIME } from '../../book/notes/line-notes.ts'
import { isToRecord } from '../../book/project/to-record.ts'
import { lastRender } from '../../render/assemble/index.ts'
import { register, takesNotes } from '../../voice/delivery.ts'
import { castUpdate } from '../cast/edits.ts'
import { pronounceSet } from '../cast/pronunciations.ts'
import { textsOf } from '../checks.ts'
import type { StudioCore } from '../core.ts'
import type { Book } from '../projects/book.ts'
import { update } from '../projects/details.ts'
import { wholeBook } from '../projects/shelf.ts'
import { addJob } from '../recording/jobs.ts'
import { inSlices } from '../slices.ts'
import type { NoteResult, SettingsPatch } from '../types.ts'
import { fixLines, MOST_LINES } from './fix-lines.ts'
import { addLessons, chaptersIn, lastLessons, reviewOf, setState, stateOf } from './record.ts'

const NOTES_KEPT = 6

const NOT_UNDERSTOOD =
  'I couldn’t tell what to change from that. Say a word that was said wrong and how it should sound (“Kaelith” should sound like KAY-lith), if it was too fast or slow, if the pauses were too long or short, or put the words of a sentence in quotes, or the time it was at (2:31), so that sentence is recorded again. You can also press the sentences in the list while you listen.'

/** Makes a change to the book; answers whether sentences have to be recorded again for it. */
async function changeBook(studio: StudioCore, book: Book, change: BookChange) {
  // The memory keeps what it knows of; the tone is none of that.
  const set = async (settings: SettingsPatch, recordsAgain: boolean) => {
    await update(studio, book.id, { settings })
    studio.mem().learnSettings(settings)
    return recordsAgain
  }
  switch (change.type) {
    case 'pace':
      return set({ pace: change.value }, false)
    case 'speed':
      return set({ speed: change.value }, true)
    case 'pause':
      return set({ pauses: { [change.key]: change.value } }, false)
    case 'tone':
      return set({ toneRead: change.value }, takesNotes(book.data.settings.engine))
    case 'titles':
      return set({ sayChapterTitles: change.on }, false)
    case 'pronounce':
      await pronounceSet(studio, book.id, change.written, change.spoken)
      return true
    case 'group': {
      const { key, gender } = change
      const isAge = gender === 'child' || gender === 'elder'
      await castUpdate(studio, book.id, key, isAge ? { defaultGroup: gender } : { gender, defaultGroup: null })
      return true
    }
  }
}

/** The sentences that the author chose, else those that the note's words or times point at. */
function sentencesMeant(book: Book, cid: string, note: string, given: unknown) {
  const { lines } = book.chapter(cid)
  const there = new Set(lines.map(({ id }) => id))
  const chosen = textsOf(given).filter(id => there.has(id))
  return chosen.length ? chosen.slice(0, MOST_LINES) : pointedLines(note, lines, lastRender(book, cid)?.map)
}

/**
 * This chapter at once, the ones that were heard already after the rest. Answers this chapter's count, without the
 * sentences that are queued for their fix.
 */
async function recordChanged(studio: StudioCore, book: Book, cid: string, fixed: readonly string[]) {
  const changed = book.chapter(cid).lines.filter(line => isToRecord(line) && !fixed.includes(line.id))
  if (changed.length) addJob(studio, book, cid, { front: true, review: true })
  for await (const { id } of inSlices(chaptersIn(book, 'ok', 'unchecked')))
    if (id !== cid && book.has(id) && book.chapter(id).lines.some(line => isToRecord(line) && line.status === 'stale'))
      addJob(studio, book, id)
  return changed.length
}

export async function reviewNote(studio: StudioCore, request: unknown): Promise<NoteResult> {
  const asked = recordOf(request)
  const book = await wholeBook(studio, asked.pid)
  const chapter = book.chapter(asked.cid)
  const { id: cid } = chapter
  book.refreshFingerprints(chapter)
  const note = stringOf(asked.note).trim().slice(0, 800)
  if (!note) throw new PersonError('Say what was wrong, then press Fix.')

  const { settings, cast } = book.data
  const changes = bookPlan(note, { settings, lines: chapter.lines, cast, register: register(book.data) })
  let recordsAgain = false
  for (const change of changes) if (await changeBook(studio, book, change)) recordsAgain = true

  const lineIds = sentencesMeant(book, cid, note, asked.lineIds)
  const why = oneSpeedWords(note, settings.engine) || NOT_UNDERSTOOD
  const nothing = { reply: changes.length ? '' : why, fixes: [], lineIds: [] }
  const fixed = lineIds.length
    ? await fixLines(studio, { pid: book.id, cid, lineIds, note, review: true }).catch(error => ({
        ...nothing,
        reply: messageOf(error),
      }))
    : nothing
  const more = recordsAgain && book.data.settings.engine ? await recordChanged(studio, book, cid, fixed.lineIds) : 0
  const rerecord = fixed.lineIds.length + more

  const lessons = changes.map(change => describeBook(change, cast))
  addLessons(book, lessons)
  if (lessons.length) studio.mem().learnLessons(lessons)
  const { fixed: times = 0, notes = [] } = reviewOf(book).chapters[cid] ?? {}
  const isFixed = changes.length > 0 || rerecord > 0
  setState(book, cid, {
    state: 'waiting',
    fixed: times + Number(isFixed),
    notes: [...notes, note.slice(0, 200)].slice(-NOTES_KEPT),
  })
  book.save()
  const kinds = changes.map(({ type }) => type).join(', ') || 'no book change'
  studio.logger.log(
    'info',
    'review',
    `Chapter note: ${kinds}; ${lineIds.length} sentence(s); ${rerecord} to record again`,
  )
  // A word that is said wrong is changed for the book, and need not be told a second time.
  const lines = fixed.fixes.filter(fix => !lessons.includes(fix))
  const isTold = fixed.fixes.length > lines.length && !lines.length
  return {
    // What asks for a change is no answer to a note that has made one.
    reply: isTold || (changes.length && fixed.reply === SAME_EVERY_TIME) ? '' : fixed.reply,
    book: lessons,
    lines,
    lessons: lastLessons(book),
    rerecord,
    joinOnly: changes.length > 0 && !rerecord,
    bookOnly: changes.length > 0 && !lineIds.length,
    pointed: lineIds.length,
    state: stateOf(book),
  }
}
