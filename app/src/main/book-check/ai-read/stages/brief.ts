// The book against the author's brief: its beats, the chapter that shows each, and new paragraphs for those that none does.

import { idOf } from '../../../book-rules/ids.ts'
import { beatsKey } from '../../brief.ts'
import { ownBrief } from '../../stock.ts'
import { growingPages } from '../../story-pages.ts'
import type { Beat } from '../../types.ts'
import { passagesFor, readBeats, readCover } from '../answers/beats.ts'
import { clip, plainAnswer } from '../compare-words.ts'
import { beatsQuestion, beatTries, placingQuestion, secondLookQuestion } from '../questions.ts'
import type { Read } from '../read.ts'
import { fitting } from '../story-so-far.ts'
import { firstUsable, offerParagraphs, storyBefore, triesOn } from './new-paragraphs.ts'

const AT_ONCE = 8
const MOST_WRITTEN = 10

/** Nothing when the AI didn't answer. */
async function beatsOf(read: Read, brief: string) {
  const { beats = [], beatsFor } = read.check()
  if (beatsFor?.startsWith(beatsKey(brief))) return beats.map(({ text }) => text)
  const answer = await read.ask(beatsQuestion(fitting([brief], read.tokens)[0]))
  return answer === undefined ? undefined : readBeats(answer, brief)
}

/** Where the book shows each beat; nothing unless every question was answered. */
async function placed(read: Read, texts: string[]) {
  const beats = texts.map((text): Beat => ({ text, chapter: 0, state: 'in' }))
  const { notes } = read.check()
  const told = read.chapters.map(({ id }) => clip(notes[id]?.summary ?? '', 240))
  const summaries = fitting(told, read.tokens)
  const inBook = (n: number) => (n >= 1 && n <= summaries.length ? n : 0)
  for (let from = 0; from < beats.length; from += AT_ONCE) {
    const batch = beats.slice(from, from + AT_ONCE)
    const answer = await read.ask(placingQuestion(summaries, texts.slice(from, from + AT_ONCE)))
    const found = readCover(answer ?? '', batch.length)
    // An answer without a place is none: its beats are not "in the book".
    if (!found.length) return
    for (const { n, chapter, missing, best } of found) {
      batch[n - 1].chapter = inBook(missing ? best : chapter)
      if (missing) batch[n - 1].state = 'missing'
    }
  }
  return beats
}

/** A summary leaves much out: the chapters' own words may show the beat after all. */
async function lookAgain(read: Read, beat: Beat) {
  const passages = passagesFor(beat.text, read.chapters, Math.min(6000, 0.3 * read.budget))
  const answer = passages && (await read.askInPassing(secondLookQuestion(passages, beat.text)))
  if (!/^\s*yes/i.test(plainAnswer(answer ?? ''))) return
  beat.state = 'in'
  beat.chapter = Number(/\d+/.exec(passages)?.[0])
}

async function writeIn(read: Read, beat: Beat) {
  const chapter = read.chapters[beat.chapter - 1]
  if (!chapter.words) return
  const id = idOf('brief', chapter.hash, beat.text)
  if (!read.check().findings.some(finding => finding.kind === 'brief' && finding.beat === beat.text)) {
    const grown = await firstUsable(
      read,
      chapter,
      triesOn(read, chapter, part => beatTries(storyBefore(read, chapter), beat.text, part)),
      reason => `A missing beat for chapter ${beat.chapter} not used (${reason})`,
    )
    if (!grown) return
    const why = `Your brief asks for this, and the book doesn’t show it yet: ${clip(beat.text, 200)}`
    await offerParagraphs(read, chapter, grown, {
      id,
      kind: 'brief',
      group: 'The book you asked for',
      why,
      beat: beat.text,
    })
  }
  beat.state = 'written'
}

export async function briefStage(read: Read) {
  // The rules asked Write for it when they read the book. Asked again, the page would leave what the person has open there.
  const brief = ownBrief(read.check().brief)
  const key = beatsKey(brief, read.chapters)
  if (!brief || read.check().beatsFor === key) return

  read.begin('brief', 3)
  read.progress(0)
  const texts = await beatsOf(read, brief)
  if (!texts) return
  read.progress(1)
  const beats = await placed(read, texts)
  read.progress(2)
  for (const beat of beats ?? []) if (beat.state === 'missing') await lookAgain(read, beat)

  const mayGrow = growingPages(read.chapters)
  const missing = (beats ?? [])
    .filter(({ state, chapter }) => state === 'missing' && mayGrow[chapter - 1])
    .slice(0, MOST_WRITTEN)
  if (missing.length) read.begin('brief', missing.length)
  for (const [done, beat] of missing.entries()) {
    read.progress(done, beat.chapter - 1)
    await writeIn(read, beat)
  }
  await read.change(check => {
    check.beats = beats ?? texts.map(text => ({ text, chapter: 0, state: 'missing' }))
    // Beats that were never placed are placed by the next read.
    check.beatsFor = beats ? key : beatsKey(brief)
  })
}
