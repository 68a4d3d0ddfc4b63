// What lies under the words: the artwork in use, the part of it that shows, and the cover's shape. Lettering takes its
// colours and its shading from there, so whatever changes one of them, the same step fits the lettering to it.

import { QFCover } from '../../../covers/classic/index.ts'
import { reshade } from '../classic/lines.ts'
import { loadArt, overArt, readPixels } from '../pictures.ts'
import type { Editor, Ground } from './types.ts'

const groundOf = ({ doc: { art, fit, size } }: Editor) => ({ art, under: JSON.stringify([art, fit, size]) })

export function ground(E: Editor): Ground {
  // A stored cover stays as it is until one of them changes.
  let fitted = groundOf(E)
  /** The artwork that `E.art` is of; null while it is being read. */
  let loaded: string | null = null

  const read = () => {
    E.analysis = readPixels(E.doc, E.art, 40, QFCover.analysePixels)
  }

  function fitLettering() {
    const now = groundOf(E)
    if (now.under === fitted.under || loaded !== now.art) return
    const isNew = now.art !== fitted.art
    fitted = now
    read()
    E.soon()
    const { design } = E.doc
    // Only under a new picture does the title look for another place.
    if (isNew && E.tools.retune()) return
    if (design?.kind === 'art') E.doc.design = overArt(design, E.doc, E.art)
    else reshade(E)
  }

  async function useArt(file: string) {
    E.doc.art = file
    loaded = null
    const art = await loadArt(E.doc.id, file)
    if (E.doc.art !== file) return
    E.art = art
    loaded = file
    const lost = !!file && !art
    if (lost !== E.artLost) {
      E.artLost = lost
      E.setStatus('')
    }
    E.artMode &&= !!art
    read()
    fitLettering()
  }

  return {
    useArt,
    fitLettering,
    wasFitted() {
      fitted = groundOf(E)
    },
  }
}
