// Only what can be seen on the cover is changed: a step that shows nothing would be in the way of the next one.

import { type Lettering, QFLetters } from '../../../covers/letters.ts'
import { type Composition, type Design, type Op, type Part, QFTitleArt } from '../../../covers/title-art/index.ts'
import { QF } from '../../../lib.ts'
import type { Editor } from '../editor/types.ts'
import { artDesign, change, formatOf } from './changes.ts'

/** The writer may ask for so little more that it never shows. */
const MOST_STEPS = 20
const OVER_EDGE = 'That would push words over the edge of the cover, so I left them there.'
export const NO_DIFFERENCE = 'That makes no difference on this cover, so I left it as it is.'

/**
 * Wishes make the lettering as big as the cover has room for, and no bigger. By hand it may reach over the edge. `stored`
 * is the scale that the op goes by, which other words may have had room for.
 */
function withinCover(op: Op, stored: number, { comp, most }: Lettering): Op {
  const now = comp.layer.scale
  const scale = (now * Number(op.layer?.scale)) / stored
  if (!op.layer || !scale) return op
  return {
    layer: { ...op.layer, scale: scale > now ? Math.max(now, Math.min(scale, most)) : scale, fits: now <= most },
  }
}

/** In letter sizes. */
const LEAST_SPACING = 0.05

/** Where letters stand close, a share of the room between them is nothing that anybody sees. */
function closeLines({ to, set }: Op, comp: Composition): Op[] {
  const asked = String(set?.tracking)
  const lines = QFTitleArt.targets(comp, asked.startsWith('+') && to)
  // What holds for the whole title holds for a line that it gets later.
  const areAlike = lines.every(({ tracking }) => tracking === lines[0]!.tracking)
  return lines.flatMap(({ id, tracking }) =>
    (tracking * Number.parseFloat(asked)) / 100 < LEAST_SPACING
      ? [{ to: areAlike ? to : id, set: { tracking: Math.max(0, tracking) + LEAST_SPACING } }]
      : [],
  )
}

/** Shading keeps light words readable; dark ones without an edge that a wish would lose in the picture get one. */
const EDGE = { outline: { w: 0.05 } }

function isLost({ to, set }: Op, { comp, notes }: Lettering) {
  const isDark = !!set?.color && QFTitleArt.contrast(String(set.color), comp.pal.dark) < 1.5
  return isDark && notes.includes(QFTitleArt.LOST_IN_DARK) && QFTitleArt.targets(comp, to).some(isBare)
}
const isBare = ({ style }: Part) => !style.strokes.length

const isCut = (made: Lettering) => QFTitleArt.overEdge(made, made.W, made.H).length > 0
const leaves = ({ set }: Op, before: Lettering, after: Lettering) =>
  ['dx', 'dy', 'x', 'y'].some(key => set?.[key]) && isCut(after) && !isCut(before)

export const lettered = (E: Editor, design: Design) => QFLetters.render(E.doc, design, E.doc.size)

/** The steps that a change takes until it shows. `why` is null when it does, else the reason as far as there is one. */
export async function seenChange(E: Editor, made: Design, seen: Lettering, asked: Op) {
  const op = withinCover(asked, made.layer?.[formatOf(E)]?.scale || 1, seen)
  const covers = ['book', 'square'].map(format => QFTitleArt.compose(made, E.doc, null, format))
  const steps = [
    op,
    ...closeLines(op, seen.comp),
    ...covers.flatMap(cover => QFTitleArt.undragged(op, cover, isCut(seen))),
  ]
  const taken = () => lettered(E, QFTitleArt.withOps(made, steps))
  let then = await taken()
  if (isLost(op, then)) {
    steps[0] = { ...op, set: { ...EDGE, ...op.set } }
    then = await taken()
  }
  while (
    steps.length < MOST_STEPS &&
    QFTitleArt.isOutdone(op, then.comp) &&
    QFTitleArt.whyUnchanged(op, seen, then) !== null
  ) {
    steps.push(op)
    then = await taken()
  }
  const why = leaves(op, seen, then) ? OVER_EDGE : QFTitleArt.whyUnchanged(op, seen, then)
  return { steps, then, why }
}

/** A press of a button: a step at once, or the reason why there is none. Each of several quick presses counts. */
export async function changeSeen(E: Editor, op: Op) {
  for (let design = artDesign(E); design && E.alive; design = artDesign(E)) {
    const { steps, why } = await seenChange(E, design, await lettered(E, design), op)
    if (!E.alive || artDesign(E) !== design) continue
    return why === null ? change(E, ...steps) : QF.toast(why || NO_DIFFERENCE)
  }
}
