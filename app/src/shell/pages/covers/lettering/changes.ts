// Every change to vector lettering is a list of ops, and makes a new design: the old one is never touched.

import { QFLetters } from '../../../covers/letters.ts'
import { type Op, type Part, QFTitleArt } from '../../../covers/title-art/index.ts'
import type { Editor } from '../editor/types.ts'

export const artDesign = ({ doc: { design } }: Editor) => (design?.kind === 'art' ? design : null)

export const formatOf = ({ doc }: Editor) => QFLetters.fmtOf(doc.size)

/** The design in use, set out for the cover's shape; null when it is no vector lettering. */
export function composed(E: Editor) {
  const design = artDesign(E)
  return design && QFTitleArt.compose(design, E.doc, null, formatOf(E))
}

export const partName = ({ role }: Pick<Part, 'role'>) => QFTitleArt.ROLES[role] ?? 'Words'

/** The others take theirs from the fields on the left. */
export const hasOwnWords = (role: Part['role']) => role === 'title' || role === 'extra' || role === 'number'

/** What is moved or sized by hand holds on this shape of the cover only. */
export const here = (E: Editor, op: Op): Op => ({ ...op, fmt: formatOf(E) })

function apply(E: Editor, ops: Op[]) {
  const design = artDesign(E)
  if (design) E.doc.design = QFTitleArt.withOps(design, ops)
}

/** A choice: a step at once, and the panel follows. */
export function change(E: Editor, ...ops: Op[]) {
  apply(E, ops)
  E.repaint()
  E.commit(true)
  E.paintSide()
}

/** A slider, a field or a key that may go on: a step when it rests, and the panel that holds it stays. */
export function changeSoftly(E: Editor, ...ops: Op[]) {
  apply(E, ops)
  E.commit()
  E.soon()
}

export function hidePart(E: Editor, id: string) {
  E.sel = ''
  change(E, { to: id, set: { hidden: true } })
}
