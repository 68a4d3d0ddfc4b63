// The letterings that a cover keeps under Versions.

import type { CoverDoc } from '../../../../main/covers/types.ts'
import type { AnyDesign } from '../../../covers/classic/index.ts'
import { overArt } from '../pictures.ts'
import { roomFor } from './room-for.ts'
import type { Editor } from './types.ts'

/** What the person made of it, whichever artwork it was last fitted to. */
const workOf = (design: AnyDesign) => JSON.stringify({ ...design, id: '', an: null })

/** A copy of the design in use, when it holds work by hand that no kept one has. */
function handWork({ design, designs }: CoverDoc): AnyDesign[] {
  if (design?.source !== 'edited' || designs.some(kept => workOf(kept) === workOf(design))) return []
  return [{ ...structuredClone(design), id: `d${Date.now().toString(36)}${Math.random().toString(36).slice(2, 6)}` }]
}

/** Puts a copy of a design on the cover, as one step. `made` are new ones to keep. */
export function useDesign(E: Editor, design: AnyDesign, made: AnyDesign[] = []) {
  E.settle()
  const { doc } = E
  doc.designs = roomFor([...handWork(doc), ...structuredClone(made)], doc.designs)
  doc.design = structuredClone(overArt(design, doc, E.art))
  E.sel = ''
  E.layerMode &&= design.kind === 'art'
  E.commit(true)
  E.repaint()
  E.paintSide()
}
