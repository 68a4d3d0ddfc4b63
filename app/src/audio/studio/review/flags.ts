// The sentences that the listen-back doubts: the text AI clears those it only misheard, the rest are recorded again.

import { messageOf, PersonError } from '../../../common/errors.ts'
import { listOf } from '../../../common/values.ts'
import { chosenTake } from '../../book/project/line-sound.ts'
import type { Take } from '../../book/project/records.ts'
import { saidOf } from '../../book/project/to-record.ts'
import { textsOf } from '../checks.ts'
import type { StudioCore } from '../core.ts'
import type { Book } from '../projects/book.ts'
import { openBook, wholeBook } from '../projects/shelf.ts'
import { holdsCard } from '../recording/card.ts'
import { addJob, requireVoices } from '../recording/jobs.ts'
import { inSlices } from '../slices.ts'
import type { Settled } from '../types.ts'

const BATCH = 30
const MOST_PAIRS = 3
const MOST_WORDS = 4

interface Doubt {
  cid: string
  lineId: string
  /** Which take of the line it is about. */
  take: Pick<Take, 'n' | 'at'>
  written: string
  heard: string
  wrong: [string, string][]
}

/** The few words in which a take was heard to differ, when that is all that is wrong with it. */
function misheardIn({ flag = [], m }: Take) {
  const wrong = listOf(m?.wrong)
    .map(textsOf)
    .map(([written = '', heard = '']): [string, string] => [written, heard])
  const isSmall = wrong.length <= MOST_PAIRS && wrong.flat().every(words => words.split(' ').length <= MOST_WORDS)
  return m?.heard && wrong.length && isSmall && flag.every(({ code }) => code === 'words')
    ? { heard: m.heard, wrong }
    : null
}

/** The flagged takes that the AI can judge, and how many others a person has to hear. */
async function sortFlags(book: Book) {
  const doubts: Doubt[] = []
  let left = 0
  for await (const { id: cid, lines } of book.eachChapter())
    for (const line of lines) {
      const take = chosenTake(line)
      if (!take || (!take.mark && (!take.flag?.length || take.okayed))) continue
      const misheard = !take.mark && misheardIn(take)
      if (!misheard) left++
      else doubts.push({ cid, lineId: line.id, take: { n: take.n, at: take.at }, written: saidOf(line), ...misheard })
    }
  return { doubts, left }
}

/** Accepts the takes that are still their lines' chosen ones; a newer take waits for its own check. */
async function accept(book: Book, doubts: readonly Doubt[]) {
  let accepted = 0
  for await (const cid of inSlices(new Set(doubts.map(doubt => doubt.cid)))) {
    if (!book.has(cid)) continue
    const chapter = book.chapter(cid)
    for (const line of chapter.lines) {
      const judged = doubts.find(doubt => doubt.cid === cid && doubt.lineId === line.id)?.take
      const take = chosenTake(line)
      if (!judged || take?.n !== judged.n || take.at !== judged.at) continue
      Object.assign(take, { okayed: true, okayedBy: 'ai' })
      accepted++
    }
    book.saveLines(chapter)
  }
  return accepted
}

async function settle({ textAi, logger }: StudioCore, book: Book): Promise<Settled> {
  const { doubts, left: unjudged } = await sortFlags(await book.readAll())
  let cleared = 0
  let failed = 0
  for (let from = 0; from < doubts.length && !book.removed.aborted; from += BATCH) {
    const batch = doubts.slice(from, from + BATCH)
    const alike = await textAi.heardSame(batch, { signal: book.removed }).catch((error): number[] => {
      logger.log('warn', 'qa', `The AI couldn’t judge the flagged sentences: ${messageOf(error)}`)
      failed += batch.length
      return []
    })
    const misheard = batch.filter((_, n) => alike.includes(n))
    cleared += await accept(book, misheard)
  }
  const left = unjudged + doubts.length - cleared
  const outcome = `${cleared} were the listen-back mishearing, ${left} left to hear`
  logger.log('info', 'qa', `The AI looked at ${doubts.length} flagged sentence(s) in ${book.id}: ${outcome}`)
  return { looked: doubts.length - failed, cleared, left, failed, ai: textAi.label() }
}

export async function settleFlags(studio: StudioCore, pid: unknown) {
  if (holdsCard(studio))
    throw new PersonError(
      'The AI checks the flagged sentences when the recording has finished: both at once would run short of memory.',
    )
  if (!studio.textAi.available())
    throw new PersonError('Choose an AI in Settings first: Local AI (free) or your own key.')
  if (studio.settling) throw new PersonError('The AI is already reading the flagged sentences.')
  studio.settling = true
  try {
    return await settle(studio, openBook(studio, pid))
  } finally {
    studio.settling = false
  }
}

export async function redoFlagged(studio: StudioCore, pid: unknown) {
  if (studio.settling)
    throw new PersonError('Wait until the AI has read the flagged sentences: both at once would run short of memory.')
  const book = await wholeBook(studio, pid)
  const jobs: { id: string }[] = []
  let lines = 0
  for await (const chapter of book.eachChapter()) {
    const lineIds = chapter.lines.filter(({ status, locked }) => status === 'flagged' && !locked).map(({ id }) => id)
    if (!lineIds.length) continue
    requireVoices(book)
    jobs.push(addJob(studio, book, chapter.id, { lineIds, force: true, front: true }))
    lines += lineIds.length
  }
  return { lines, jobs }
}
