// The chapter's text in Listen, with the sentence being read lit and kept in view.

import { h } from '../../../shell/kit/elements.ts'
import { failure } from '../kit/controls.ts'
import {
  type Chapter,
  isLongTitle,
  isWellInside,
  type Line,
  paragraphsOf,
  sceneBreak,
  scrollPane,
  sentenceUnder,
} from './prose.ts'
import { unfold } from './unfold.ts'

const EDGE = 60

/** `chosen` gets the recorded sentence that was clicked. */
export function listenText(chosen: (id: string) => void) {
  const column = h('div.prose')
  const pane = h('div.listen-text.text-pane', { role: 'region', 'aria-label': 'Chapter text', tabindex: 0 }, column)
  const sentences = new Map<string, HTMLElement>()
  let lit: HTMLElement[] = []
  // With no blocks this answer does nothing, so `light` can run before the first `draw`.
  let reveal = unfold([])

  pane.addEventListener('click', event => {
    const id = sentenceUnder(event)
    if (id) chosen(id)
  })

  function sentence({ id, text, take }: Line) {
    // It gets no `data-line` and no place in `sentences`, so `light` can never find it.
    if (!take) return h('span.sentence.skipped', { title: 'Not recorded yet: skipped' }, text)
    const span = h('span.sentence', { 'data-line': id }, text)
    sentences.set(id, span)
    return span
  }

  function draw(chapter: Chapter) {
    sentences.clear()
    lit = []
    const blocks = paragraphsOf(chapter).flatMap(({ opensScene, lines, blanks }) => {
      const paragraph = h(
        'p',
        lines.map((line, place) => [blanks[place], sentence(line)]),
      )
      return opensScene ? [sceneBreak(), paragraph] : [paragraph]
    })
    // Hides the later blocks before they enter the page, so the first layout has only the first
    // slice to do.
    reveal = unfold(blocks)
    column.replaceChildren(h('h1', { class: isLongTitle(chapter.title) && 'long' }, chapter.title), h('div', blocks))
    pane.scrollTop = 0
  }

  function light(ids: readonly string[]) {
    const before = lit
    // Ids without a span here, such as the title's, drop out; an empty list puts out whatever was
    // lit.
    lit = ids.flatMap(id => sentences.get(id) ?? [])
    const read = lit.at(-1)
    for (const span of [...before, ...lit]) {
      span.classList.toggle('lit', lit.includes(span))
      span.ariaCurrent = span === read ? 'true' : null
    }
    // The pane moves only when the last lit sentence changes. Further calls for the same one leave
    // alone a place the reader has scrolled to.
    if (!read || read === before.at(-1)) return
    // Has to come before the measuring below, as a sentence in a hidden block has no box.
    reveal(read)
    if (!isWellInside(pane, read, EDGE)) scrollPane(pane, read, pane.clientHeight / 3)
  }

  return { pane, draw, light, showFailure: (error: unknown) => column.replaceChildren(failure(error)) }
}
