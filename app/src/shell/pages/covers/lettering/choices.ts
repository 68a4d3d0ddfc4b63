// The strip under the cover in which the newest designs are offered.

import type { AnyDesign } from '../../../covers/classic/index.ts'
import { h } from '../../../kit/elements.ts'
import { QF } from '../../../lib.ts'
import { useDesign } from '../editor/kept-designs.ts'
import { tiles } from '../editor/tiles.ts'
import type { Editor } from '../editor/types.ts'
import { artDesign } from './changes.ts'

const HEADING = 'Choose the lettering'

export function choicesStrip(E: Editor) {
  const choices = h('div.cover-choices', { role: 'group', 'aria-label': HEADING, hidden: true })
  const tile = tiles(E, 96)

  function choice(design: AnyDesign) {
    const why = design.kind === 'art' && design.why
    return h(
      'button.cover-choice',
      {
        type: 'button',
        title: why ? `${design.name}: ${why}` : design.name,
        'aria-pressed': String(design.id === E.doc.design?.id),
        onclick: () => useDesign(E, design),
      },
      tile(E.doc.art, design),
      h('span', design.name),
    )
  }

  function hide() {
    E.options = []
    E.setStatus('')
    paintChoices()
  }

  function paintChoices() {
    const offered = E.doc.designs.filter(({ id }) => E.options.includes(id))
    choices.hidden = offered.length < 2 || !artDesign(E)
    if (choices.hidden) return
    QF.redraw(choices, () => [
      h('div.cover-label', HEADING),
      h('div.cover-offers', offered.map(choice)),
      QF.btn('quiet sm', null, 'Hide these', hide),
    ])
  }

  return { choices, paintChoices }
}
