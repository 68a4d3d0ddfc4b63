// Classic lettering as a whole: its layout, colours, shading and frame.

import { type ClassicDesign, type FrameKind, QFCover } from '../../../covers/classic/index.ts'
import { h } from '../../../kit/elements.ts'
import { type Segment, segments } from '../../../kit/segments.ts'
import { slider } from '../../../kit/slider.ts'
import { addButton, chip, group, row, SHADING, swatch, tip } from '../controls.ts'
import { useDesign } from '../editor/kept-designs.ts'
import type { Editor } from '../editor/types.ts'
import { classicOf, edits, lineName } from './lines.ts'

const SHADES = [
  ['top', 'Top'],
  ['bottom', 'Bottom'],
  ['all', 'Whole cover'],
  ['vignette', 'Edges'],
] as const

const FRAMES: Segment<FrameKind>[] = [
  { id: 'none', label: 'None' },
  { id: 'line', label: 'Line' },
  { id: 'double', label: 'Double' },
  { id: 'corners', label: 'Corners' },
]

function layouts(E: Editor, design: ClassicDesign) {
  function use(template: string) {
    const font = design.blocks.find(({ role }) => role === 'title')?.font
    const titleFont = template === 'script' || QFCover.isScript(font) ? undefined : font
    const choice = { template, palette: design.palette, titleFont }
    // Without the note: its wishes would overrule the layout that was just pressed.
    const made = QFCover.makeDesign({ ...E.doc, textNote: '' }, { choice, analysis: E.analysis, source: 'preset' })
    useDesign(E, made, [made])
  }
  const own = QFCover.genre(E.doc.genre).templates.flatMap(id => QFCover.TEMPLATES.filter(each => each.id === id))
  return [...new Set([...own, ...QFCover.TEMPLATES])].map(({ id, name, hint }) =>
    chip(name, () => use(id), { title: hint, pressed: id === design.template }),
  )
}

function addLine(E: Editor, design: ClassicDesign, text: string, upper: boolean) {
  const { blocks, colors } = design
  const like = blocks.find(({ role }) => role === 'author') ?? blocks.find(({ role }) => role !== 'rule')
  const font = like?.font || 'Montserrat'
  const line = QFCover.B('extra', {
    ...{ text, font, weight: QFCover.weightFor(font, 500), size: 0.032, tracking: 0.2, upper, color: colors.accent },
    ...{ group: '', x: 0.5, y: 0.5 },
  })
  blocks.push(line)
  E.sel = line.id
}

export function designPanel(E: Editor) {
  const design = classicOf(E)
  if (!design)
    return h(
      'p.cover-note',
      'The lettering appears here once the cover is created. Click any line on the cover to change it.',
    )
  const { chosen, moved } = edits(E)
  const hidden = design.blocks.filter(line => line.hidden)

  const palettes = QFCover.PALETTES.map(({ id, name, text, accent }) =>
    swatch(name, `linear-gradient(135deg, ${text} 50%, ${accent} 50%)`, id === design.palette, () =>
      chosen(() => QFCover.recolour(design, id)),
    ),
  )
  const shades = SHADES.map(([key, label]) =>
    slider(label, SHADING, design.scrim[key], value => moved(() => Object.assign(design.scrim, { [key]: value }))),
  )
  const showAgain = hidden.map(line =>
    chip(lineName(line), () => chosen(() => Object.assign(line, { hidden: false })), {
      icon: 'eye',
      title: 'Show it again',
    }),
  )

  return [
    tip('info', 'Click a line on the cover to restyle it. Drag it to move it.'),
    group('Layout', h('div.cover-looks', layouts(E, design))),
    group('Colours', row(palettes)),
    group('Shading behind the words', shades),
    group(
      'Frame',
      segments('Frame', FRAMES, design.frame || 'none', frame => chosen(() => Object.assign(design, { frame }))),
    ),
    // No more than a project keeps.
    design.blocks.length < 24 &&
      addButton('Add a line of text', ['A NOVEL', 'BOOK ONE', 'A MEMOIR', 'Bestselling author'], (text, upper) =>
        chosen(() => addLine(E, design, text, upper)),
      ),
    hidden.length > 0 && group('Hidden lines', row(showAgain)),
  ]
}
