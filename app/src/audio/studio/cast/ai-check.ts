// The text AI's part of a cast scan: the quotes that the rules were unsure of, and the speakers without a name
// or a gender.

import { messageOf } from '../../../common/errors.ts'
import { WAITING } from '../../../common/patience.ts'
import { sleep } from '../../../common/time.ts'
import { recordOf, stringOf } from '../../../common/values.ts'
import type { JobOptions } from '../../ai/ask.ts'
import type { StudioCore } from '../core.ts'
import type { ScanControl } from '../long-jobs.ts'
import type { Book } from '../projects/book.ts'
import { holdsCard } from '../recording/card.ts'
import { inSlices } from '../slices.ts'
import type { StudioNews } from '../types.ts'
import { sha1 } from '../voices/cache.ts'
import { type Findings, quotesOf, type ScannedChapter, takeAnswer } from './findings.ts'
import { GROUP_RX } from './merge-guard.ts'

const PAUSE_LOOK_MS = 300
const RECORDING_LOOK_MS = 3_000
const MOST_UNNAMED = 14
/** Of the named ones whose gender the book leaves open. */
const MOST_OPEN = 6
const PASSAGES = 3

export interface Scanning {
  studio: StudioCore
  book: Book
  control: ScanControl
  found: Findings
  /** Settled once: another choice for the suite, or another person, doesn't reach a check that is under way. */
  route?: string
  /** Chapters that have their answer. */
  checked: number
  stopped: boolean
  /** Why the AI couldn't answer; '' as soon as a chapter has its answer. */
  reason?: string
}

export const tellCast = (studio: StudioCore, text: string, more?: Omit<StudioNews['notice'], 'kind' | 'text'>) =>
  studio.emit('notice', { kind: 'cast', text, ...more })

/**
 * Asks when the scan may, and says what it asks. A question that a Pause cut off is asked again. Null once the scan is
 * stopped.
 */
async function whenFree<Answer>(scanning: Scanning, text: string, ask: (how: JobOptions) => Promise<Answer>) {
  const { studio, book, control } = scanning
  const pid = book.id
  const onWait: JobOptions['onWait'] = (why, line) => {
    if (line) studio.logger.log('info', 'cast', line)
    tellCast(studio, why ? `${WAITING[why]}…` : text, { pid })
  }
  const route = (scanning.route ??= studio.textAi.route())
  let toldOfRecording = false
  while (!control.stop) {
    control.abort = new AbortController()
    const { signal } = control.abort
    try {
      if (control.paused) await sleep(PAUSE_LOOK_MS, signal)
      // The writer and the voices never share the graphics card.
      else if (route === 'local' && holdsCard(studio)) {
        if (!toldOfRecording) tellCast(studio, 'Checking who speaks waits until the recording has finished', { pid })
        toldOfRecording = true
        await sleep(RECORDING_LOOK_MS, signal)
      } else {
        tellCast(studio, text, { pid })
        const answer = await ask({ signal, route, onWait })
        if (!signal.aborted) return answer
      }
    } catch (error) {
      if (!signal.aborted) throw error
    } finally {
      control.abort = null
    }
  }
  return null
}

/** An answer is kept with its chapter, so that a later scan goes on where this one stopped. */
async function answerFor(scanning: Scanning, chapter: ScannedChapter, fresh: boolean) {
  const { studio, book, control, found } = scanning
  const { id, title, paragraphs, unsure } = chapter
  const h = sha1(JSON.stringify([paragraphs, unsure]))
  const kept = book.has(id) ? book.chapter(id).castAi : undefined
  if (!fresh && kept?.h === h && kept.fix) return kept.fix
  const fix = await whenFree(scanning, `Checking who speaks in ${title} (${control.i} of ${control.of})`, how =>
    studio.textAi.castCheck(paragraphs, unsure, found.cast, how),
  )
  if (fix && !fix.failed && book.has(id)) book.saveChapter(Object.assign(book.chapter(id), { castAi: { h, fix } }))
  return fix
}

export async function checkChapters(scanning: Scanning, fresh: boolean) {
  const { control, found } = scanning
  for await (const chapter of inSlices(found.chapters)) {
    control.i++
    const fix = await answerFor(scanning, chapter, fresh)
    scanning.stopped = !fix
    if (!fix) return
    if (!recordOf(fix).failed) scanning.checked++
    if (chapter.unsure.length && scanning.reason !== '') scanning.reason = stringOf(recordOf(fix).reason)
    takeAnswer(found, chapter, fix)
  }
}

/** Places where someone speaks, each with the paragraph before. */
function passagesOf({ chapters }: Findings, key: string) {
  const passages = new Set<string>()
  for (const chapter of chapters) {
    const places = quotesOf(chapter, key).map(quote => Number.parseInt(quote, 10))
    for (const pi of places.sort((a, b) => a - b)) {
      passages.add(chapter.paragraphs.slice(Math.max(0, pi - 1), pi + 1).join(' '))
      if (passages.size >= PASSAGES) return [...passages]
    }
  }
  return [...passages]
}

export async function matchUnnamed(scanning: Scanning) {
  const { studio, book, found } = scanning
  const unnamed = found.cast.filter(({ name }) => /^the /i.test(name))
  const named = found.cast.filter(member => !unnamed.includes(member))
  const open = named.filter(
    ({ key, name, gender, minor }) =>
      gender === 'neutral' && !minor && !GROUP_RX.test(name) && !book.castMember(key)?.genderSet,
  )
  if (!named.length || !(unnamed.length || open.length)) return
  const who = [...unnamed.slice(0, MOST_UNNAMED), ...open.slice(0, MOST_OPEN)]
    .map(({ key, name }) => ({ key, name, context: passagesOf(found, key) }))
    .filter(({ context }) => context.length)
  if (!who.length) return
  const brief = stringOf(book.data.source?.brief)
  try {
    const text = unnamed.length
      ? 'Matching unnamed speakers to the characters…'
      : 'Checking who is a man and who is a woman…'
    const answer = await whenFree(scanning, text, how => studio.textAi.castSame(who, named, how, brief))
    if (!answer) return
    found.merges.push(...answer.same)
    const genders = new Map<string, 'male' | 'female'>(Object.entries(answer.gender))
    for (const member of found.cast)
      if (member.gender === 'neutral' && !GROUP_RX.test(member.name))
        member.gender = genders.get(member.key) ?? 'neutral'
    // Never the names: the log goes along with a support report.
    const asked = `${who.length}${brief && ' (with the book’s brief)'}`
    studio.logger.log('info', 'cast', `Unnamed speakers checked: ${asked}, matched: ${answer.same.length}`)
  } catch (error) {
    studio.logger.log('warn', 'cast', `Unnamed speakers check failed: ${messageOf(error)}`)
  }
}
