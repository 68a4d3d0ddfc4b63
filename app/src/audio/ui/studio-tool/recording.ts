// Recording from the Studio: fixes, new takes and whole chapters.

import { sleep } from '../../../common/time.ts'
import type { RecordRequest } from '../../studio/types.ts'
import { A } from '../kit/lib.ts'
import { reloadChapter, takeChapter } from './book.ts'
import { playLine } from './playback.ts'
import { holdSelection } from './selection.ts'
import { lineOf, type Open, opened, stillOpen, tool } from './tool-state.ts'

/**
 * Sends record and fix requests for the open chapter and plays or reports the takes that come
 * back. Each request starts from one snapshot of what is open, so that later steps can tell
 * whether the person has moved on. Re-recording and fixing listen for finished lines before they
 * send, then name the ids to wait for; the listener ends when all have come or the time is up.
 * Recording a whole chapter, or every sentence with certain words, waits for no takes.
 */
const SETTLE_MS = 250
const WAIT_FOR_ONE_MS = 5 * 60_000
const WAIT_MS = 10 * 60_000

async function queueChanged() {
  // A failed call keeps the queue already held, so the rail can still be drawn.
  A.state.queue = await A.call('record.queue').catch(() => A.state.queue)
  A.renderRail()
}

function hasVoices({ book }: Open) {
  if (!book.data.settings.engine) A.toast('Choose the voices first (Voices tab).')
  return !!book.data.settings.engine
}

/**
 * The reload comes before the lookup, since `lineOf` reads the chapter that the tool holds. If
 * another chapter was opened during the waits, nothing is played or told.
 */
async function presentTakes(open: Open, ids: readonly string[]) {
  await sleep(SETTLE_MS)
  await reloadChapter(open)
  if (!stillOpen(open)) return
  if (ids.length > 1) A.toast(`${ids.length} sentences recorded again.`, 'good')
  else if (lineOf(ids[0])) playLine(ids[0])
}

/** Begun before the request is sent: a quick voice has its take ready before the answer is here. */
function listenForTakes(open: Open) {
  const arrived = new Set<string>()
  let wanted: readonly string[] | null = null
  let limit: ReturnType<typeof setTimeout> | undefined

  const stopHearing = A.on('line', ({ pid, cid, lineId }) => {
    if (pid !== open.pid || cid !== open.cid) return
    arrived.add(lineId)
    look()
  })

  function end() {
    stopHearing()
    clearTimeout(limit)
  }

  function look() {
    // Nothing counts as complete while `wanted` is null; early arrivals are just collected. An
    // empty list would pass at once, so both callers check for ids first.
    if (!wanted?.every(id => arrived.has(id))) return
    // Ending before presenting keeps a later event for the same line from presenting the takes
    // twice.
    end()
    presentTakes(open, wanted)
  }

  function waitFor(ids: readonly string[], ms: number) {
    wanted = ids
    limit = setTimeout(end, ms)
    // The last take may have arrived before the ids were known, and then no further event would
    // trigger this check.
    look()
  }

  return { waitFor, end }
}

async function record(request: RecordRequest) {
  const started = await A.try('record.start', request)
  if (started) queueChanged()
  return !!started
}

export async function rerecord(lineIds: readonly string[]) {
  const open = opened()
  if (!open || !lineIds.length || !hasVoices(open)) return
  const takes = listenForTakes(open)
  const { pid, cid } = open
  if (!(await record({ pid, cid, lineIds, force: true, front: true, noFix: true }))) return takes.end()
  const one = lineIds.length === 1
  const waits = one ? 'That sentence is in line: recording is paused.' : 'They are in line: recording is paused.'
  const begins = one
    ? 'Recording that sentence. It plays when it’s ready.'
    : `Recording ${lineIds.length} sentences again.`
  const told = A.state.queue.paused ? waits : begins
  A.toast(told, '', 2500)
  takes.waitFor(lineIds, one ? WAIT_FOR_ONE_MS : WAIT_MS)
}

/** False when nothing was sent. */
export async function runFix(note: string) {
  const open = opened()
  const { ids, words } = tool.selection
  if (!open || tool.fixing || !hasVoices(open) || !ids.length) return false
  const { pid, cid } = open
  // Set before the wait, so that a second call returns false while this one is under way.
  Object.assign(tool, { fixing: true, fixed: null })
  open.screen.drawPanel()
  const takes = listenForTakes(open)
  const answer = await A.try('line.fix', { pid, cid, lineIds: ids, note: note.trim(), highlight: words })
  tool.fixing = false

  if (answer?.recorded && answer.lineIds.length) {
    takes.waitFor(answer.lineIds, WAIT_MS)
    queueChanged()
  } else takes.end()

  if (answer) {
    const { chapter, ...fixed } = answer
    // Who went on to another sentence meanwhile is not pulled back.
    if (stillOpen(open) && tool.selection.ids.join() === ids.join()) {
      tool.fixed = fixed
      // The fix may answer with other ids than it was sent, and the selection follows them.
      // `select` would not do here: for a different id it clears the result stored just above.
      if (fixed.lineIds.length) holdSelection({ ids: fixed.lineIds, words, range: null })
    }
    takeChapter(pid, chapter)
  }
  // Asked for anew, because the Studio may have closed or changed during the wait. A failed fix
  // redraws too, as `fixing` has changed.
  opened()?.screen.drawPanel()
  return true
}

/** Its new and changed sentences. */
export async function recordChapter() {
  const open = opened()
  if (open && (await record({ pid: open.pid, cid: open.cid, front: true })))
    A.toast(`Recording ${open.chapter.title}. Sentences fill in as they are done.`)
}

export async function rerecordChapter() {
  const open = opened()
  if (!open) return
  const { pid, cid, chapter } = open
  const text = 'Every sentence gets a new take. The old takes stay.'
  if (await A.confirm(`Record ${chapter.title} again?`, text, 'Record again'))
    await record({ pid, cid, force: true, front: true })
}

/** The recorded sentences elsewhere that changed with these words. */
export async function recordAffected(words: readonly string[]) {
  const open = opened()
  // No chapter id goes along, only the book and the words.
  if (open && (await record({ pid: open.pid, words })))
    A.toast('Recording the sentences that use it, chapter by chapter.')
}
