// "Write them all": every piece that is still empty, one after another.

import { plural } from '../../../common/text.ts'
import { btn } from '../../kit/elements.ts'
import { QF } from '../../lib.ts'
import type { Desk } from '../desk.ts'
import { hasWriter, needWriter } from '../kit/draft.ts'
import { keptText } from './marketing-words.ts'
import { type Outcome, type PieceCard, relabel } from './piece.ts'

const LABEL = 'Write them all'
const ENDS_THE_RUN: Outcome[] = ['stopped', 'no_writer', 'gone']

export function writeAllButton(desk: Desk, cards: PieceCard[], left: AbortSignal) {
  const button = btn('primary', 'sparkles', LABEL, press, {
    title: 'Writes every piece that is still empty, one after another',
  })
  let run: { stopped: boolean; card?: PieceCard } | null = null

  const isEmpty = (card: PieceCard) => !keptText(desk.rec, card.piece.kind)

  async function writeAll(mine: NonNullable<typeof run>) {
    const ready = await hasWriter()
    if (left.aborted) return
    if (!ready) return void needWriter(desk)
    if (!cards.some(isEmpty))
      return void QF.toast('Every piece is written. Press “Write it again” on any you want redone.')

    relabel(button, 'Stop')
    let written = 0
    for (const card of cards) {
      if (mine.stopped || left.aborted) break
      // Asked at its turn: the person may have typed it in the meantime.
      if (!isEmpty(card)) continue
      mine.card = card
      bringIntoView(card.box)
      const outcome = await card.draft()
      if (outcome === 'ok') written++
      if (ENDS_THE_RUN.includes(outcome)) break
    }
    if (left.aborted) return
    relabel(button, LABEL)
    QF.toast(written ? `${plural(written, 'piece')} written. Read each before you use it.` : 'Nothing was written.')
  }

  async function press() {
    if (run) {
      run.stopped = true
      return run.card?.stop()
    }
    run = { stopped: false }
    await writeAll(run).finally(() => (run = null))
  }

  return button
}

/** Never away from a box that is being typed in. */
function bringIntoView(box: HTMLElement) {
  if (document.activeElement?.matches('textarea, input')) return
  const still = matchMedia('(prefers-reduced-motion: reduce)').matches
  box.scrollIntoView({ block: 'center', behavior: still ? 'auto' : 'smooth' })
}
