// The words that the rules leave to the AI: better sentences, and titles that fit.

import { partsOfTitle } from '../../../book-rules/chapter-label.ts'
import { batchesOf, hintsOf, LINE_TRIES, linesToWrite, titlesToWrite } from '../../findings.ts'
import type { BookFinding, Check } from '../../types.ts'
import { readLines, readTitle } from '../answers/lines.ts'
import { goodLine } from '../judge.ts'
import { linesQuestion, titleQuestion } from '../questions.ts'
import type { Read } from '../read.ts'
import { repair } from '../repair.ts'

const summaryOf = ({ chapters, notes }: Check, { chapter }: BookFinding) => notes[chapters[chapter]?.id]?.summary

/** The finding as the check has it now, if it still waits for words: the person may have given their own. */
const stillWaiting = (check: Check, { id, quote }: BookFinding) =>
  check.findings.find(finding => finding.id === id && finding.quote === quote && !finding.fix)

function noWordsFor(check: Check, finding: BookFinding) {
  const { id } = finding
  if (check.aiAsked[id]) {
    delete check.aiAsked[id]
    finding.ai = false
    return
  }
  const tries = (check.lineTries[id] ?? 0) + 1
  check.lineTries[id] = tries
  if (tries >= LINE_TRIES) finding.ai = false
}

export async function linesStage(read: Read) {
  const { kinds, vocabulary } = read
  const batches = batchesOf(linesToWrite(read.check()).filter(({ kind }) => !kinds || kinds.includes(kind)))
  read.begin('lines', batches.length)
  for (const [done, batch] of batches.entries()) {
    read.progress(done, batch[0].chapter)
    const answer = await read.ask(linesQuestion(summaryOf(read.check(), batch[0]), batch))
    if (answer === undefined) continue
    const lines = readLines(answer, batch)
    await read.change(check => {
      for (const [at, asked] of batch.entries()) {
        const finding = stillWaiting(check, asked)
        if (!finding) continue
        const line = repair(finding.quote, lines.get(at) ?? '', vocabulary)
        if (goodLine(finding.quote, line, hintsOf(finding).join(' '), vocabulary, finding.kind)) finding.fix = line
        else noWordsFor(check, finding)
      }
    })
  }
}

export async function titlesStage(read: Read) {
  const titles = titlesToWrite(read.check())
  read.begin('titles', titles.length)
  for (const [done, asked] of titles.entries()) {
    read.progress(done, asked.chapter)
    const chapterId = String(read.check().chapters[asked.chapter]?.id)
    const text = read.chapters.find(({ id }) => String(id) === chapterId)?.text ?? ''
    const answer = await read.ask(titleQuestion(summaryOf(read.check(), asked), text, partsOfTitle(asked.quote).words))
    if (answer === undefined) continue
    const title = readTitle(answer, asked.quote, text)
    await read.change(check => {
      const finding = stillWaiting(check, asked)
      if (finding && title) finding.fix = title
      else if (finding) noWordsFor(check, finding)
    })
  }
}
