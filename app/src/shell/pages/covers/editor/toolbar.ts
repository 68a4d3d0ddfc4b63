/*
 * Builds the toolbar's parts from the editor's state and hands each press back to the editor. The
 * disabled and pressed states are read once, during the build, so a later change shows only when
 * the function runs again.
 */
import type { CoverSize } from '../../../../main/covers/types.ts'
import { QFCover } from '../../../covers/classic/index.ts'
import { h } from '../../../kit/elements.ts'
import { segments } from '../../../kit/segments.ts'
import { QF } from '../../../lib.ts'
import type { Editor } from './types.ts'

const SIZES = QFCover.SIZES.map(({ id, name, note }) => ({ id, label: name, hint: note }))

/** Undo and Redo, the cover's size, and the two ways of moving. */
export function toolbar(E: Editor) {
  // The commit comes before the repaint because it also fits the lettering to the new shape and
  // takes the Undo step at once.
  function resize(size: CoverSize) {
    E.doc.size = size
    E.commit(true)
    E.paintSide()
    E.repaint()
  }

  // Pressing the mode that is already on passes '' to setMode, which leaves both modes off.
  const mode = (id: 'art' | 'layer', on: boolean, iconName: string, label: string, title: string) =>
    QF.btn('quiet', iconName, label, () => E.setMode(on ? '' : id), {
      title,
      'aria-label': label,
      'aria-pressed': String(on),
      disabled: id === 'art' && !E.art,
    })

  const modes = h(
    'div.cover-modes',
    E.tools.isArt() &&
      mode(
        'layer',
        E.layerMode,
        'type',
        'Move lettering',
        'Drag all the lettering to move it; drag the corner to make it larger or smaller',
      ),
    mode('art', E.artMode, 'move', 'Move artwork', 'Drag the picture to choose which part shows, and zoom in'),
  )

  return [
    h(
      'div.cover-steps',
      QF.iconBtn('undo-2', 'Undo', E.stepBack, { disabled: !E.undo.length }),
      QF.iconBtn('redo-2', 'Redo', E.stepOn, { disabled: !E.redo.length }),
    ),
    segments('Size', SIZES, E.doc.size, resize),
    modes,
  ]
}
