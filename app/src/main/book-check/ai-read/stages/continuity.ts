// Each chapter against the story so far.

import { idOf } from '../../../book-rules/ids.ts'
import { around } from '../../../book-rules/text.ts'
import { conflicts } from '../../findings.ts'
import { type ContinuityChange, isContinuityAnswer, readContinuity, readVerdict } from '../answers/continuity.ts'
import { clip } from '../compare-words.ts'
import { askedInParts } from '../in-parts.ts'
import { continuityQuestion, secondOpinionQuestion } from '../questions.ts'
import { type Read, type ReadChapter, unchanged } from '../read.ts'
import { before, type StorySoFar } from '../story-so-far.ts'

type Backed = ContinuityChange & { unsure?: true }

/** A small writer sees contradictions everywhere: a change stays only when it can name the fact that is contradicted. */
async function backedByFacts(read: Read, chapter: ReadChapter, changes: ContinuityChange[], facts: string) {
  const backed: Backed[] = []
  for (const change of changes) {
    const answer = await read.ask(secondOpinionQuestion(facts, chapter.place, change))
    const verdict = answer === undefined ? undefined : readVerdict(answer, facts)
    if (!verdict) backed.push({ ...change, unsure: true })
    else if (!verdict.keep) read.setAside++
    else {
      const source = verdict.ch ? `Chapter ${verdict.ch} says` : 'Earlier'
      backed.push({ ...change, why: `${source}: ${clip(verdict.fact, 180)}` })
    }
  }
  return backed
}

/** `isWhole`: every part of the chapter was read. */
function offer(read: Read, chapter: ReadChapter, changes: Backed[], isWhole: boolean) {
  const { text, hash } = chapter
  return read.keep(chapter, (check, place) => {
    for (const change of changes) {
      const id = idOf('cont', hash, change.at, change.quote, change.fix)
      // It may stand there from before the chapter was touched up, and be decided.
      const there = check.findings.find(
        one => one.kind === 'continuity' && one.chapter === place && one.at === change.at,
      )
      if (there && (there.fix === change.fix || check.decided[there.id])) continue
      if (there) check.findings.splice(check.findings.indexOf(there), 1)
      const ctx = around(text, change.at, change.quote.length)
      check.findings.push({
        id,
        kind: 'continuity',
        group: 'Continuity',
        by: 'ai',
        chapter: place,
        hash,
        ...change,
        ctx,
      })
    }
    if (isWhole) check.read[chapter.id] = hash
    conflicts(check.findings)
  })
}

async function changesTo(read: Read, chapter: ReadChapter, soFar: StorySoFar) {
  const changes = new Map<number, ContinuityChange>()
  let isWhole = true
  const ask = (text: string) => continuityQuestion(soFar, { ...chapter, text })
  for (const question of chapter.words ? askedInParts(read.tokens, chapter.text, ask) : []) {
    const answer = (await read.ask(question)) ?? ''
    isWhole &&= isContinuityAnswer(answer)
    for (const change of readContinuity(answer, chapter.text, read.vocabulary)) changes.set(change.at, change)
  }
  return { changes: [...changes.values()], isWhole }
}

export async function continuityStage(read: Read) {
  const { read: readAt } = read.check()
  const chapters = unchanged(read).filter(({ id, hash, place }) => place > 0 && readAt[id] !== hash)
  read.isRound = chapters.length > 0
  read.begin('continuity', chapters.length)
  for (const [done, chapter] of chapters.entries()) {
    read.progress(done, chapter.place)
    const soFar = before({ chapters: read.chapters, notes: read.check().notes }, chapter.place, read.budget)
    const { changes, isWhole } = await changesTo(read, chapter, soFar)
    const backed = soFar.facts ? await backedByFacts(read, chapter, changes, soFar.facts) : changes
    await offer(read, chapter, backed, isWhole)
  }
}
