// "Draft with AI": nothing of a draft reaches the record until the person takes it.

import type { DraftExtra, DraftedChoice, DraftedText, DraftKind } from '../../../main/publish/drafts/draft.ts'
import { add, btn, type Child, clear, h, icon } from '../../kit/elements.ts'
import { note, waiting } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import type { Desk } from '../desk.ts'

export const hasWriter = async () => !!(await QF.call('pub.ai').catch(() => null))?.writer

export async function needWriter(desk: Desk) {
  // Else who has chosen an AI for Write would wonder why another is asked for.
  const other = QF.S.ai?.write?.ready ? ' The AI that you chose for Write can’t draft here.' : ''
  const setsUp = await QF.sheet({
    title: 'Set up a writer first',
    text: `The AI drafts these words with a writer on this computer. It is free, and nothing leaves your computer.${other} You can also write them yourself.`,
    buttons: [{ label: 'Not now' }, { label: 'AI set-up', kind: 'primary', value: true }],
  })
  if (!setsUp) return
  await desk.flush()
  QF.go({ page: 'ai', ws: 'write', tab: 'write', back: { ...QF.S.route, section: desk.section } })
}

export interface DraftOptions {
  kind: DraftKind
  label?: string
  title?: string
  /** False stops the press. */
  before?(): unknown
  extra?(): DraftExtra
  /** Hears every good answer before it is shown. */
  got?(answer: DraftedText | DraftedChoice): void
  /** Takes the answer's one text. */
  text?(text: string): unknown
  /** Takes one of its lines; false leaves the line free to press again. */
  options?(line: string): unknown
  /** The box closes after one line was taken. */
  single?: boolean
  pickTitle?: string
  useLabel?: string
}

/** The button usually goes into a field's label line, and the box right under the field. */
export function draft(desk: Desk, options: DraftOptions) {
  const { kind, label = 'Draft with AI' } = options
  const title = options.title ?? 'The writer on this computer drafts it; you decide what stays'
  const box = h('div.pub-draft', { hidden: true, 'aria-live': 'polite' })
  const button = btn('sm quiet', 'sparkles', label, press, { title })
  let state: 'idle' | 'starting' | 'writing' = 'idle'

  function show(...children: Child[]) {
    const hadFocus = box.contains(document.activeElement)
    add(clear(box), children).hidden = !children.length
    if (hadFocus) button.focus()
    // Under a tall field it may lie below the window's edge, and the press would seem to do nothing.
    if (children.length && document.activeElement === button) box.scrollIntoView({ block: 'nearest' })
  }
  const closer = (words: string) => btn('sm quiet', null, words, () => show())

  function showLines(lines: string[]) {
    const chip = (line: string) => {
      const onclick = () => {
        if (options.options?.(line) === false) return
        if (options.single) show()
        else one.disabled = true
      }
      const one = h('button.chip', { type: 'button', title: 'Use this', onclick }, icon('plus', 'sm'), h('span', line))
      return one
    }
    show(
      h('div.pub-draft-head', h('b', options.pickTitle ?? 'Choose what fits'), closer('Close')),
      h('div.pub-buttons', lines.map(chip)),
    )
  }

  function showText(text: string) {
    const use = () => {
      options.text?.(text)
      show()
    }
    const head = [h('b', 'The AI’s draft'), h('small.pub-note', 'Read it before you use it.'), closer('Dismiss')]
    show(
      h('div.pub-draft-head', head),
      h('div.pub-copy-text', text),
      h(
        'div.pub-buttons',
        btn('sm primary', 'check', options.useLabel ?? 'Use it', use),
        btn('sm', null, 'Try again', press),
      ),
    )
  }

  async function write() {
    if ((await options.before?.()) === false) return
    if (!(await hasWriter())) return void needWriter(desk)
    await desk.flush()
    state = 'writing'
    button.replaceChildren(icon('loader-circle', 'spin'), h('span', 'Stop'))
    show(waiting('The AI is writing… this can take a minute on this computer.'))
    const answer = await QF.call('pub.suggest', kind, desk.rec.id, options.extra?.()).catch(() => null)
    button.replaceChildren(icon('sparkles'), h('span', label))
    if (!box.isConnected) return
    show()
    if (answer?.ok) {
      options.got?.(answer)
      return answer.options ? showLines(answer.options) : showText(answer.text)
    }
    if (answer?.code === 'no_writer') needWriter(desk)
    else if (answer?.code !== 'stopped') {
      show(note('warn', answer?.error || 'The AI couldn’t write that. Try again.', { action: closer('Close') }))
    }
  }

  async function press() {
    if (state === 'writing') QF.call('pub.stopSuggest', desk.rec.id).catch(() => {})
    if (state !== 'idle') return
    state = 'starting'
    await write().finally(() => (state = 'idle'))
  }

  return { button, box, isBusy: () => state !== 'idle' }
}
