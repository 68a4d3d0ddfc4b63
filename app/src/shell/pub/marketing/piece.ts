// One piece of the launch kit: its box, kept with every change, and its draft.

import { KEPT } from '../../../common/records/record-lengths.ts'
import type { KitKind } from '../../../main/publish/drafts/draft.ts'
import { add, btn, type Child, clear, h, icon } from '../../kit/elements.ts'
import { note, waiting } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import type { KitPiece } from '../../pub-rules/launch.ts'
import type { Desk } from '../desk.ts'
import { hasWriter, needWriter } from '../kit/draft.ts'
import { copy } from '../kit/fields.ts'
import { gapsIn, keptText, lengthLine } from './marketing-words.ts'

/** 'edited': the person typed in the box while the draft was written. */
export type Outcome = 'ok' | 'edited' | 'stopped' | 'no_writer' | 'gone' | 'failed'

/** What the AI wrote since the suite began. Any other words may be the author's. */
const drafted = new Set<string>()

export const stopDrafts = (desk: Desk) => void QF.call('pub.stopSuggest', desk.rec.id).catch(() => {})

export function relabel(button: HTMLElement, label: string) {
  button.replaceChildren(label === 'Stop' ? icon('loader-circle', 'spin') : icon('sparkles'), h('span', label))
}

export function pieceCard(desk: Desk, piece: KitPiece, left: AbortSignal, onKept: () => void) {
  const { kind, name } = piece
  const box = h('textarea', {
    id: `pub-piece-${kind}`,
    rows: piece.each ? 5 : 7,
    spellcheck: 'true',
    maxlength: KEPT.kitPiece,
    placeholder: 'Nothing yet. Press “Write it”, or type your own.',
    value: keptText(desk.rec, kind),
    oninput: keep,
  })
  const counter = h('span.pub-count')
  const gaps = h('p.market-gaps')
  const status = h('div.market-status', { 'aria-live': 'polite' })
  const copyButton = btn('sm quiet', 'copy', 'Copy', () => copy(box.value))
  const draftButton = btn('sm', null, null, press, {
    title: 'The writer on this computer drafts it from the book’s details',
  })
  let running: Promise<Outcome> | null = null
  let stopAsked = false

  const say = (words?: Child) => add(clear(status), words)
  const rest = () => relabel(draftButton, box.value.trim() ? 'Write it again' : 'Write it')

  function showFacts() {
    const { words, over } = lengthLine(piece, box.value)
    counter.textContent = words
    counter.classList.toggle('over', over)
    const open = gapsIn(piece, box.value)
    gaps.replaceChildren(icon('pencil', 'sm'), `Still to fill in: ${open.join(', ')}`)
    gaps.hidden = !open.length
    copyButton.hidden = !box.value.trim()
  }

  function keep() {
    const text = box.value.trim()
    const at = Date.now()
    const others = desk.rec.kit.items.filter(item => item.kind !== kind)
    desk.set({ kit: { items: text ? [...others, { kind, text, at }] : others, at } })
    desk.railAgain()
    showFacts()
    onKept()
  }

  /** As if it had been typed. */
  function put(text: string) {
    box.value = text
    keep()
  }

  async function write(isPressed: boolean): Promise<Outcome> {
    const before = box.value
    if (!(await hasWriter())) return 'no_writer'
    if (isPressed && !(await mayReplace())) return 'stopped'
    await desk.flush()
    if (left.aborted) return 'gone'
    if (stopAsked) return 'stopped'
    relabel(draftButton, 'Stop')
    say(waiting('The AI is writing… this can take a minute.'))
    const answer = await QF.call('pub.suggest', kind as KitKind, desk.rec.id).catch(() => null)
    if (left.aborted) return 'gone'
    say()
    if (answer?.ok && answer.text) {
      if (box.value !== before && box.value.trim()) {
        QF.toast(`You changed “${name}” while the AI was writing, so your words were kept.`)
        return 'edited'
      }
      put(answer.text)
      drafted.add(box.value)
      return 'ok'
    }
    const failure = answer?.ok ? null : answer
    if (failure?.code === 'stopped' || failure?.code === 'no_writer') return failure.code
    say(note('warn', failure?.error || 'The AI couldn’t write that. Try again.'))
    return 'failed'
  }

  /** A draft that is under way is joined, not asked for twice. */
  function draft(isPressed = false) {
    running ??= write(isPressed).finally(() => {
      running = null
      stopAsked = false
      rest()
    })
    return running
  }

  /** Also a draft that has not reached the writer yet. */
  function stop() {
    stopAsked = !!running
    stopDrafts(desk)
  }

  const mayReplace = () =>
    !box.value.trim() ||
    drafted.has(box.value) ||
    QF.sheet({
      title: 'Replace what is in the box?',
      text: `The AI writes “${name}” anew. The words that are there now are gone for good.`,
      buttons: [{ label: 'Cancel' }, { label: 'Replace it', kind: 'danger', value: true }],
    })

  async function press() {
    if (running) stop()
    else if ((await draft(true)) === 'no_writer' && !left.aborted) needWriter(desk)
  }

  rest()
  showFacts()
  const element = h(
    'div.market-piece',
    { role: 'group', 'aria-label': name },
    h(
      'div.market-piece-head',
      h('div.market-name', h('label', { for: box.id }, name), h('small.pub-note', piece.note)),
      h('div.pub-buttons', counter, copyButton, draftButton),
    ),
    box,
    gaps,
    status,
  )
  return { piece, element, box, put, draft, stop }
}

export type PieceCard = ReturnType<typeof pieceCard>
