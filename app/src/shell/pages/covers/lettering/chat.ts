// Changes asked for in plain words: the writer carries them out, or the suite's own reading of common wishes does.

import { type Design, type Message, type Op, QFTitleArt } from '../../../covers/title-art/index.ts'
import { h, icon } from '../../../kit/elements.ts'
import { QF } from '../../../lib.ts'
import { askWriter, textOrBusy } from '../editor/suggestions.ts'
import type { Editor } from '../editor/types.ts'
import { artDesign, composed, formatOf } from './changes.ts'
import { strictly } from './designs.ts'
import { lettered, NO_DIFFERENCE, seenChange } from './seen-change.ts'

const MOST_KEPT = 30
const MOST_SHOWN = 10
const NOT_UNDERSTOOD =
  'I couldn’t tell what to change. Name the words and the change, like “make the author’s name bigger” or “gold title with a glow”.'
const OTHER_LETTERING = 'Another lettering was chosen meanwhile, so I left it as it is. Ask again to change this one.'

const unread = (missed: string[]) => missed.map(piece => `“${piece}”`).join(' and ')

interface Change {
  ops: Op[]
  say: string
}

/** The writer's ops when it gave any that can be carried out, else what the words themselves say. */
function readChange(E: Editor, design: Design, words: string, written: string): Change & { missed: string[] } {
  const compose = (from: Design) => QFTitleArt.compose(from, E.doc, null, formatOf(E))
  const read = strictly(() => {
    const change = QFTitleArt.readChange(written)
    compose(QFTitleArt.withOps(design, change.ops))
    return change
  })
  if (read?.ops.length) return { ops: read.ops, say: read.say || 'Done.', missed: [] }
  const { ops, missed } = QFTitleArt.readWish(words, compose(design))
  if (!ops.length) return { ops, say: NOT_UNDERSTOOD, missed: [] }
  if (!missed.length) return { ops, say: `Done: ${words.replace(/[.!]+$/, '')}.`, missed }
  return { ops, say: `I changed what I understood, but I couldn’t tell what to do about ${unread(missed)}.`, missed }
}

/** Only what can be seen on the cover is changed, and the answer goes by that. */
async function changeFor(E: Editor, design: Design, words: string, written: string): Promise<Change> {
  const { ops, say, missed } = readChange(E, design, words, written)
  let [made, seen] = [design, await lettered(E, design)]
  const done: Op[] = []
  const reasons = new Set<string>()
  for (const op of ops) {
    const { steps, then, why } = await seenChange(E, made, seen, op)
    if (why) reasons.add(why)
    if (why !== null) continue
    done.push(...steps)
    ;[made, seen] = [QFTitleArt.withOps(made, steps), then]
  }
  if (!ops.length || (done.length && !reasons.size)) return { ops: done, say }
  const others = missed.length ? `I couldn’t tell what to do about ${unread(missed)}.` : ''
  const rest = done.length ? 'I changed the rest.' : reasons.size ? '' : NO_DIFFERENCE
  return { ops: done, say: [...reasons, rest, others].filter(Boolean).join(' ') }
}

export async function askChange(E: Editor, typed: string) {
  const words = typed.trim()
  const [asked, comp] = [artDesign(E), composed(E)]
  if (!words || !asked || !comp || E.chatBusy) return
  Object.assign(E, { chatBusy: true, chatPending: words })
  E.paintSide()
  const answer =
    E.ai.writer && (await askWriter('letterchange', { brief: QFTitleArt.changeAsk(comp, E.doc, words, asked.chat) }))
  if (!E.alive) return
  // The design as it is now: what was done to it during the wait stays.
  const now = artDesign(E)
  const change = now?.id === asked.id && (await changeFor(E, now, words, answer ? textOrBusy(answer) : ''))
  if (!E.alive) return
  Object.assign(E, { chatBusy: false, chatPending: '' })

  const design = artDesign(E)
  if (design) {
    const { say, ops } = change && design.id === asked.id ? change : { say: OTHER_LETTERING, ops: [] }
    const chat = [...(design.chat ?? []), { who: 'me', text: words }, { who: 'ai', text: say }].slice(-MOST_KEPT)
    E.settle()
    E.doc.design = { ...(ops.length ? QFTitleArt.withOps(design, ops) : design), chat }
    E.commit(true)
    E.repaint()
  } else QF.toast(OTHER_LETTERING)
  E.paintSide()
}

const said = ({ who, text }: Message) => h('p', { class: who === 'me' ? 'mine' : '' }, text)

function conversation(E: Editor) {
  const messages = (artDesign(E)?.chat ?? []).slice(-MOST_SHOWN).map(said)
  if (E.chatBusy)
    messages.push(said({ who: 'me', text: E.chatPending }), h('p', icon('loader-circle', 'sm spin'), ' Changing it…'))
  if (!messages.length) return null
  const log = h('div.cover-said', { role: 'log', 'aria-label': 'What was asked', tabindex: 0 }, messages)
  requestAnimationFrame(() => log.scrollTo(0, log.scrollHeight))
  return log
}

/** Answers the function that draws the box. Its field is made once, so that what is typed outlives a redraw. */
export function chatBox(E: Editor) {
  const field = h('textarea', { rows: 2, maxlength: 600, 'aria-label': 'Ask for a change to the lettering' })

  async function send() {
    const words = field.value
    if (!words.trim()) return
    field.value = ''
    await askChange(E, words)
    // It lost the keyboard while it was disabled.
    if (!document.activeElement?.matches('input, textarea, select, .cover-part, .sheet *'))
      field.focus({ preventScroll: true })
  }

  field.addEventListener('keydown', event => {
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return
    event.preventDefault()
    send()
  })

  return () => {
    const { writer } = E.ai
    field.placeholder = writer
      ? 'Gold title with a soft glow, author name smaller…'
      : 'Make the title bigger, gold, arched…'
    field.disabled = E.chatBusy
    return h(
      'div.cover-chat',
      h(
        'div.cover-chat-head',
        icon('speech-bubble'),
        h('div', h('b', 'Ask for changes'), h('small', writer ? 'The AI changes it' : 'In your own words')),
        QF.btn('sm', null, 'Send', send, { disabled: E.chatBusy }),
      ),
      conversation(E),
      field,
    )
  }
}
