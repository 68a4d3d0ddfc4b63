// One line of classic lettering.

import { type Block, type Effect, QFCover } from '../../../covers/classic/index.ts'
import { type Segment, segments } from '../../../kit/segments.ts'
import { asPercent, type SliderRange, slider } from '../../../kit/slider.ts'
import { chip, choiceList, group } from '../controls.ts'
import type { Editor } from '../editor/types.ts'
import { FOR_CLASSIC } from '../typefaces.ts'
import {
  asDegrees,
  capitalsSwitch,
  colourRow,
  sliderStack,
  typefaceGroup,
  wordsField,
  wordsHead,
} from '../word-controls.ts'
import { chosenLine, classicOf, edits, hideLine, LINE_SIZE, lineName, resize } from './lines.ts'

const COLOURS = ['#ffffff', '#fbf6ea', '#e6c27a', '#ffe94a', '#ef3b3b', '#7fd4ff', '#ffb3c4', '#17171c']

const ALIGNS: Segment<Block['align']>[] = [
  { id: 'left', label: 'Left', icon: 'align-left' },
  { id: 'center', label: 'Centre', icon: 'align-center' },
  { id: 'right', label: 'Right', icon: 'align-right' },
]

type Slid = [label: string, key: 'w' | 'size' | 'tracking' | 'leading' | 'rotate', range: SliderRange]

const RULE_SLIDERS: Slid[] = [
  ['Length', 'w', { min: 0.04, max: 0.9, step: 0.01 }],
  ['Thickness', 'size', { min: 0.002, max: 0.02, step: 0.001 }],
]

const WORD_SLIDERS: Slid[] = [
  ['Width', 'w', { min: 0.2, max: 1, step: 0.01, says: asPercent }],
  ['Letter spacing', 'tracking', { min: -0.05, max: 0.6, step: 0.005 }],
  ['Line spacing', 'leading', { min: 0.75, max: 1.8, step: 0.01 }],
  ['Tilt', 'rotate', { min: -20, max: 20, step: 0.5, says: asDegrees }],
]

const inFace = ({ weight, italic, upper, tracking }: Block, font: string): Partial<Block> => ({
  font,
  weight: QFCover.weightFor(font, weight),
  italic: italic && QFCover.canItalic(font),
  // Joined letters bear neither capitals nor spacing.
  ...(QFCover.isScript(font) ? { upper: false, tracking: Math.min(0.02, tracking) } : { upper }),
})

/** The line stays where it is: its x becomes the edge, or the middle, that it now hangs from. */
function alignedTo(E: Editor, line: Block, align: Block['align']) {
  const box = E.placed.find(({ block }) => block.id === line.id)
  return { align, x: box ? { left: box.x0, center: box.cx, right: box.x1 }[align] / (E.cw * E.dpr) : line.x }
}

function typeControls(E: Editor, line: Block, set: (change: Partial<Block>) => void) {
  const { font, weight, italic } = line
  const turnItalic = () => set({ italic: !italic, weight: italic ? weight : QFCover.weightFor(font, 400) })
  const italics = { title: 'Italic', 'aria-label': 'Italic', pressed: italic, class: 'italic' }
  return typefaceGroup(
    line,
    FOR_CLASSIC,
    change => set(change.font ? inFace(line, change.font) : change),
    QFCover.canItalic(font) && chip('I', turnItalic, italics),
    capitalsSwitch(line, set, { disabled: QFCover.isScript(font) }),
    segments('Alignment', ALIGNS, line.align, align => set(alignedTo(E, line, align))),
  )
}

export function linePanel(E: Editor) {
  const [design, line] = [classicOf(E), chosenLine(E)]
  if (!design || !line) return null
  const { chosen, moved } = edits(E)
  const set = (change: Partial<Block>) => chosen(() => Object.assign(line, change))
  const slide = (change: Partial<Block>) => moved(() => Object.assign(line, change))
  const sliders = (all: Slid[]) =>
    all.map(([label, key, range]) => slider(label, range, line[key], value => slide({ [key]: value })))

  function remove() {
    E.sel = ''
    chosen(now => Object.assign(now, { blocks: now.blocks.filter(each => each !== line) }))
  }

  const head = wordsHead(lineName(line), {
    back: ['The whole lettering', () => E.select('')],
    hide: ['Hide this line', () => hideLine(E, line)],
    remove: (line.role === 'extra' || line.role === 'rule') && remove,
  })
  const offered = [design.colors.text, design.colors.accent, ...COLOURS, E.analysis?.accent ?? '']
  const colours = group(
    'Colour',
    colourRow(
      offered,
      line.fill === 'solid' ? line.color : '',
      color => set({ color, fill: 'solid' }),
      color => slide({ color, fill: 'solid' }),
    ),
  )
  if (line.role === 'rule') return [head, sliderStack(sliders(RULE_SLIDERS)), colours]

  const typed = { maxlength: 300, placeholder: 'A NOVEL' }
  const size = slider('Size', { ...LINE_SIZE, step: 0.002 }, line.size, value => moved(() => resize(line, value)))
  const finishes = choiceList('Finish', Object.entries(QFCover.FILL_NAMES), line.fill, fill => set({ fill }))
  const effects = choiceList('Effect', Object.entries(QFCover.EFFECTS), line.effect, id =>
    set({ effect: id as Effect }),
  )
  return [
    head,
    line.role === 'extra' && wordsField('Words', line.text ?? '', text => slide({ text }), typed),
    typeControls(E, line, set),
    sliderStack([size, sliders(WORD_SLIDERS)]),
    colours,
    group('Finish', finishes),
    group('Effect', effects),
  ]
}
