// The two wands: taglines, and an idea for the picture, from the writer on this computer.

import type { QuestionData, QuestionKind, Suggestion } from '../../../../main/covers/types.ts'
import { QFCover } from '../../../covers/classic/index.ts'
import { icon } from '../../../kit/elements.ts'
import { QF } from '../../../lib.ts'
import type { Editor } from './types.ts'

/** A request that fails outright counts as no answer. */
export const askWriter = (kind: QuestionKind, data: QuestionData) =>
  QF.call('covers.suggest', kind, data).catch((): Suggestion => ({ ok: false }))

export const busyText = ({ busy }: { busy?: string }) =>
  busy === 'art'
    ? 'The AI is drawing a picture just now. Ask again when it is done.'
    : 'The AI is writing something else just now. Ask again in a moment.'

/** The writer's text, or ''; that it is busy elsewhere is said. */
export function textOrBusy(answer: Suggestion) {
  if (!answer.ok && answer.code === 'busy') QF.toast(busyText(answer))
  return (answer.ok && answer.text) || ''
}

export const aboutBook = ({ doc }: Editor) => ({
  title: doc.title,
  genreName: QFCover.genre(doc.genre).name,
  about: doc.about,
})

/** Says so when it has none. */
export function hasTitle(E: Editor) {
  if (E.doc.title.trim()) return true
  QF.toast('Give the cover a title first.')
  E.focusField('title')
  return false
}

const WANDS = {
  tagline: {
    noWriter: 'Taglines are suggested by a writing AI on this computer. Set one up in AI set-up.',
    nothing: 'No tagline came back. Try again.',
  },
  art: {
    noWriter: 'Ideas are suggested by a writing AI on this computer. Set one up in AI set-up.',
    nothing: 'No idea came back. Try again.',
  },
}

/** What the writer suggests while the wand turns; nothing, after a word on why, when there is none. */
async function suggested(E: Editor, wand: HTMLElement, kind: keyof typeof WANDS, more: QuestionData) {
  if (!E.ai.writer) QF.toast(WANDS[kind].noWriter)
  if (!E.ai.writer || wand.ariaBusy || !hasTitle(E)) return []
  const atRest = [...wand.childNodes]
  wand.ariaBusy = 'true'
  wand.replaceChildren(icon('loader-circle', 'spin'))
  const answer = await askWriter(kind, { ...aboutBook(E), ...more })
  wand.ariaBusy = null
  wand.replaceChildren(...atRest)
  if (!E.alive) return []
  const ideas = answer.ok ? (answer.options ?? [answer.text ?? '']).filter(Boolean) : []
  if (!ideas.length) QF.toast(!answer.ok && answer.code === 'busy' ? busyText(answer) : WANDS[kind].nothing)
  return ideas
}

function take(E: Editor, key: 'tagline' | 'artNote', text: string) {
  E.settle()
  E.doc[key] = text
  E.putTextsBack()
  E.commit(true)
  E.repaint()
}

export async function suggestTaglines(E: Editor, wand: HTMLElement) {
  const taglines = await suggested(E, wand, 'tagline', { about: E.doc.about || E.doc.artNote })
  if (!taglines.length) return
  E.showSide('words')
  QF.menu(
    wand,
    taglines.map(label => ({ label, run: () => take(E, 'tagline', label) })),
  )
}

export async function suggestPicture(E: Editor, wand: HTMLElement) {
  const { artNote } = E.doc
  const [idea] = await suggested(E, wand, 'art', { artNote })
  if (!idea) return
  if (E.doc.artNote === artNote) take(E, 'artNote', idea)
  // What was typed meanwhile stays, unless the person prefers the idea.
  else QF.toast(`The AI pictured: ${idea}`, { action: 'Use it', onAction: () => E.alive && take(E, 'artNote', idea) })
}
