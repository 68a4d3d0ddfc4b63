// Vector lettering as a whole: its look, typefaces, metal, place, size and shading.

import { QFCover } from '../../../covers/classic/index.ts'
import { type Composition, type Design, type Op, type Part, QFTitleArt } from '../../../covers/title-art/index.ts'
import { h } from '../../../kit/elements.ts'
import { segments } from '../../../kit/segments.ts'
import { asPercent, slider } from '../../../kit/slider.ts'
import { addButton, chip, group, row, SHADING, tip } from '../controls.ts'
import type { Editor } from '../editor/types.ts'
import { FOR_TITLE_ART, typefaceButton } from '../typefaces.ts'
import { artDesign, change, changeSoftly, formatOf, hasOwnWords, here, partName } from './changes.ts'
import { chatBox } from './chat.ts'
import { metalSwatches } from './metals.ts'

/** So many of the looks, in a genre's order, are marked as suiting it. */
const FITTING = 5

const ZONES = [
  { id: 'top', label: 'Top' },
  { id: 'middle', label: 'Middle' },
  { id: 'bottom', label: 'Bottom' },
]

const SHADES = [
  ['top', 'Top'],
  ['bottom', 'Bottom'],
  ['all', 'Whole cover'],
] as const

function looks({ doc }: Editor, comp: Composition, setKnobs: (knobs: Op['knobs']) => void) {
  const chips = QFTitleArt.looksFor(doc.genre).map((look, i) => {
    const { name, about } = QFTitleArt.LOOKS[look]
    const choose = () => look !== comp.look && setKnobs({ look })
    return chip(name, choose, { title: about, pressed: look === comp.look, class: i < FITTING && 'fits' })
  })
  return group(
    ['Look', ` · the first ones suit ${QFCover.genre(doc.genre).name.toLowerCase()}`],
    h('div.cover-looks', chips),
  )
}

function addWords(E: Editor, { knobs, pal }: Composition, text: string, upper: boolean) {
  const id = `extra-${Date.now().toString(36)}`
  const style = { fill: { kind: 'solid', color: pal.light || '#ffffff' }, shadow: 0.7 }
  const type = { font: knobs.authorFont, weight: 600, size: 0.03, tracking: 0.2, upper }
  E.sel = id
  change(E, { add: { id, role: 'extra', text, ...type, group: '', x: 0.5, y: 0.5, style } })
}

/** Without words it can't be pressed on the cover, just as if it were hidden. */
const isEmptied = ({ role, text }: Part) => hasOwnWords(role) && !text.trim()

function show(E: Editor, design: Design, part: Part) {
  const adding = { ...design, ops: design.ops.filter(op => op.add) }
  const atFirst = () => QFTitleArt.compose(adding, E.doc, null, formatOf(E)).items.find(({ id }) => id === part.id)
  change(E, { to: part.id, set: { hidden: false, ...(isEmptied(part) && { text: atFirst()?.text }) } })
}

export function wholePanel(E: Editor) {
  const chat = chatBox(E)
  const setKnobs = (knobs: Op['knobs']) => change(E, { knobs })

  // Both are worked out with the lettering, and follow it without the panel being drawn again.
  const notes = h('div.cover-notes', { role: 'status' })
  const shading = () => ({ ...E.lettering?.comp.scrim, ...(artDesign(E)?.scrimAuto === false && artDesign(E)?.scrim) })
  // All three go along: once one is set by hand, none is worked out any more.
  const shades = SHADES.map(([key, label]) =>
    slider(label, SHADING, 0, value => changeSoftly(E, { scrim: { ...shading(), [key]: value } })),
  )

  function follow() {
    const said = [...new Set(E.lettering?.notes)].join(' ')
    if (said !== notes.textContent) notes.replaceChildren(...(said ? [tip('triangle-alert', said)] : []))
    for (const [i, [key]] of SHADES.entries()) shades[i].show(shading()[key] ?? 0)
  }

  function draw(design: Design, comp: Composition) {
    const { titleFont, authorFont, zone } = comp.knobs
    const hidden = comp.items.filter(part => part.hidden || isEmptied(part))
    const resize = (scale: number) => changeSoftly(E, here(E, { layer: { scale } }))
    const showAgain = hidden.map(part =>
      chip(partName(part), () => show(E, design, part), {
        icon: 'eye',
        title: 'Show it again',
      }),
    )
    follow()
    return [
      chat(),
      tip(
        'info',
        'Click any words on the cover to restyle them; drag to move them. “Move lettering” moves and sizes it all.',
      ),
      design.why && h('p.cover-note', design.source === 'ai' && h('b', 'The AI’s idea: '), design.why),
      notes,
      looks(E, comp, setKnobs),
      group(
        'Title typeface',
        typefaceButton('Title typeface', titleFont, FOR_TITLE_ART, titleFont => setKnobs({ titleFont })),
      ),
      group(
        'Other words',
        typefaceButton('Typeface for the other words', authorFont, FOR_TITLE_ART, authorFont =>
          setKnobs({ authorFont }),
        ),
      ),
      group(
        'Metal and colour',
        row(
          metalSwatches(design.knobs.metal, metal => setKnobs({ metal })),
          chip('Match the picture', () => setKnobs({ metal: '' }), {
            icon: 'sparkles',
            title: 'The metal that suits the picture’s light',
            pressed: !design.knobs.metal,
          }),
        ),
      ),
      group(
        'The title goes at the',
        segments<string>('Place', ZONES, zone, zone => setKnobs({ zone })),
      ),
      slider('Size of it all', { min: 0.5, max: 1.6, step: 0.01, says: asPercent }, comp.layer.scale, resize),
      group('Shading behind the words', shades),
      hidden.length > 0 && group('Hidden', row(showAgain)),
      addButton('Add words', ['A NOVEL', 'BOOK ONE', 'USA TODAY BESTSELLING AUTHOR'], (text, upper) =>
        addWords(E, comp, text, upper),
      ),
    ]
  }

  return { draw, follow }
}
