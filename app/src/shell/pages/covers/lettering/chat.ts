// Changes asked for in plain words: the writer carries them out, or the suite's own reading of common wishes does.

import { type Lettering, QFLetters } from '../../../covers/letters.ts'
import { type Design, type Message, type Op, QFTitleArt } from '../../../covers/title-art/index.ts'
import { h, icon } from '../../../kit/elements.ts'
import { QF } from '../../../lib.ts'
import { askWriter, textOrBusy } from '../editor/suggestions.ts'
import type { Editor } from '../editor/types.ts'
import { artDesign, composed, formatOf } from './changes.ts'
import { strictly } from './designs.ts'

const MOST_KEPT = 30
const MOST_SHOWN = 10
const NOT_UNDERSTOOD =
  'I couldn’t tell what to change. Name the words and the change, like “make the author’s name bigger” or “gold title with a glow”.'
const OTHER_LETTERING = 'Another lettering was chosen meanwhile, so I left it as it is. Ask again to change this one.'

const FILLS_COVER = 'The lettering fills the cover already, so I left its size as it is.'
const AT_EDGE = 'Those words stand at the edge of the cover already, so I left them there.'
/** Between words and the edge that they are moved to, in cover heights. */
const AIR = 0.015

/**
 * Wishes make the lettering as big as the cover has room for, and no bigger. By hand it may reach over the edge. `stored`
 * is the scale that the ops go by, which other words may have had room for.
 */
function withinCover(ops: Op[], stored: number, { comp, most }: Lettering) {
  const now = comp.layer.scale
  const fitted = ops.flatMap((op): Op[] => {
    const scale = (now * Number(op.layer?.scale)) / stored
    if (!op.layer || !scale) return [op]
    const layer = { ...op.layer, scale: Math.min(scale, most), fits: true }
    return scale > now && layer.scale <= now ? [] : [{ ...op, layer }]
  })
  return { ops: fitted, isFull: fitted.length < ops.length }
}

/** Wishes move words as far as the edge, and no further. */
function shortOfEdge(ops: Op[], { boxes, comp, H }: Lettering) {
  let isThere = false
  const moved = ops.flatMap((op): Op[] => {
    const { dy, ...set } = op.set ?? {}
    const own = boxes.filter(({ id, role }) => id === op.to || role === op.to)
    if (typeof dy !== 'number' || !dy || !own.length) return [op]
    const free = dy > 0 ? H - Math.max(...own.map(({ y1 }) => y1)) : Math.min(...own.map(({ y0 }) => y0))
    const room = (free / H - AIR) / comp.layer.scale
    if (room > 0.002) return [{ ...op, set: { ...set, dy: Math.sign(dy) * Math.min(Math.abs(dy), room) } }]
    isThere = true
    return Object.keys(set).length ? [{ ...op, set }] : []
  })
  return { ops: moved, isThere }
}

/** The writer's ops when it gave any that can be carried out, else what the words themselves say. */
function readChange(E: Editor, design: Design, words: string, written: string): { say: string; ops: Op[] } {
  const compose = (from: Design) => QFTitleArt.compose(from, E.doc, null, formatOf(E))
  const read = strictly(() => {
    const change = QFTitleArt.readChange(written)
    compose(QFTitleArt.withOps(design, change.ops))
    return change
  })
  if (read?.ops.length) return { ops: read.ops, say: read.say || 'Done.' }
  const { ops, missed } = QFTitleArt.readWish(words, compose(design))
  if (!ops.length) return { ops, say: NOT_UNDERSTOOD }
  if (!missed.length) return { ops, say: `Done: ${words.replace(/[.!]+$/, '')}.` }
  const unread = missed.map(piece => `“${piece}”`).join(' and ')
  return { ops, say: `I changed what I understood, but I couldn’t tell what to do about ${unread}.` }
}

function changeFor(E: Editor, design: Design, words: string, written: string) {
  const change = readChange(E, design, words, written)
  const shown = QFLetters.current(E.doc, design)
  if (!shown) return change
  const { ops: sized, isFull } = withinCover(change.ops, design.layer?.[formatOf(E)]?.scale || 1, shown)
  const { ops, isThere } = shortOfEdge(sized, shown)
  return { ops, say: isFull ? FILLS_COVER : isThere ? AT_EDGE : change.say }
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
  Object.assign(E, { chatBusy: false, chatPending: '' })

  // The design as it is now: what was done to it during the wait stays.
  const design = artDesign(E)
  if (design) {
    const written = answer ? textOrBusy(answer) : ''
    const { say, ops } =
      design.id === asked.id ? changeFor(E, design, words, written) : { say: OTHER_LETTERING, ops: [] }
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
