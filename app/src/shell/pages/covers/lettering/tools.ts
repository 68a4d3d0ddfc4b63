// The editor's tools for vector lettering, made once for each open cover.

import { coverSize } from '../../../covers/cover-sizes.ts'
import { QFLetters } from '../../../covers/letters.ts'
import type { Editor, LetteringTools } from '../editor/types.ts'
import { coverAt, jpegAddress, wholeLettering } from '../pictures.ts'
import { artDesign, composed } from './changes.ts'
import { askChange } from './chat.ts'
import { choicesStrip } from './choices.ts'
import { newLettering, readArt, retune } from './designs.ts'
import { keyOnLettering, pressLettering } from './moving.ts'
import { partPanel } from './part-panel.ts'
import { wholePanel } from './whole-panel.ts'

async function svgFile(E: Editor, part: 'cover' | 'lettering') {
  const doc = structuredClone(E.doc)
  const { design, size } = doc
  if (design?.kind !== 'art' || (part === 'cover' && E.artLost)) return null
  const art = part === 'cover' ? jpegAddress(coverAt(coverSize(size).w, doc, null, E.art), 0.92) : undefined
  if (art === '') return null
  const made = await wholeLettering(() => QFLetters.render(doc, design, size, { art }))
  return made && { svg: made.svg, untitled: made.untitled }
}

export function letteringTools(E: Editor): LetteringTools {
  const whole = wholePanel(E)

  function panel() {
    const [design, comp] = [artDesign(E), composed(E)]
    if (!design || !comp) return null
    const part = comp.items.find(({ id }) => id === E.sel)
    return part ? partPanel(E, part, comp.pal) : whole.draw(design, comp)
  }

  return {
    ...choicesStrip(E),
    panel,
    shown: whole.follow,
    isArt: () => artDesign(E) !== null,
    newLettering: options => newLettering(E, options),
    retune: () => retune(E),
    readArt: () => readArt(E),
    pointer: (event, overlay) => pressLettering(E, event, overlay),
    key: event => keyOnLettering(E, event),
    svgFile: part => svgFile(E, part),
    askChange: words => askChange(E, words),
  }
}
