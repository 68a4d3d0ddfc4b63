// Every artwork and every lettering that the cover has had.

import type { ArtEntry } from '../../../../main/covers/types.ts'
import type { AnyDesign } from '../../../covers/classic/index.ts'
import { type Child, h, icon } from '../../../kit/elements.ts'
import { QF } from '../../../lib.ts'
import { group } from '../controls.ts'
import { useDesign } from './kept-designs.ts'
import { shapeOf, tiles } from './tiles.ts'
import type { Editor } from './types.ts'

/**
 * Works on the list of artworks, which Undo snapshots leave out, so no step can bring the entry
 * back.
 */
async function removeArtwork(E: Editor, file: string) {
  const sure = await QF.sheet({
    title: 'Remove this artwork?',
    text: 'It can’t be brought back.',
    buttons: [
      { label: 'Cancel', value: false },
      { label: 'Remove', kind: 'danger', value: true },
    ],
  })
  if (!sure || !E.alive) return
  // The main process keeps a new artwork until it has seen it in a save.
  await E.save()
  // Turns a waiting change into its own step first. Otherwise forgetChange below would swallow it,
  // and Undo could no longer take it back.
  E.settle()
  // Read only after the waits, since Undo may have replaced the whole object meanwhile.
  const { doc } = E
  doc.arts = doc.arts.filter(art => art.file !== file)
  // When the artwork in use goes, the last one left in the list takes its place: from a, b, c with
  // c in use, b follows. '' stands for none.
  if (doc.art === file) await E.useArt(doc.arts.at(-1)?.file ?? '')
  if (!E.alive) return
  // Snapshots do hold the name of the artwork in use, so without this the switch would become an
  // Undo step at the next commit.
  E.forgetChange()
  E.save()
  E.repaint()
  E.paintSide()
}

export function versions(E: Editor) {
  // Made once for the panel, outside the returned function, so that tiles already drawn are reused
  // each time the panel is built again.
  const tile = tiles(E, 120)

  const choice = (name: string, title: string, pressed: boolean, onclick: () => void, picture: Child) =>
    h(
      'button.cover-tile',
      { type: 'button', title, 'aria-label': name, 'aria-pressed': String(pressed), onclick },
      picture,
    )

  function artwork({ file, own, prompt }: ArtEntry, i: number) {
    const title = own ? 'Your own picture' : prompt || 'Artwork'
    // The remove button appears only while there is more than one artwork, so the last one can't
    // be removed here.
    return h(
      'div.cover-version',
      choice(`Artwork ${i + 1}`, title, file === E.doc.art, () => E.takeArt(file), tile(file, null)),
      E.doc.arts.length > 1 && QF.iconBtn('x', 'Remove this artwork', () => removeArtwork(E, file)),
    )
  }

  function lettering(design: AnyDesign, i: number) {
    const use = () => useDesign(E, design)
    const inUse = design.id === E.doc.design?.id
    return choice(`Lettering ${i + 1}: ${design.name}`, design.name, inUse, use, tile(E.doc.art, design))
  }

  const adding = () =>
    h(
      'button.cover-tile.adding',
      {
        type: 'button',
        title: 'Use a picture of your own',
        style: { aspectRatio: shapeOf(E) },
        // The wrapper keeps the click event from being passed on as the path.
        onclick: () => E.ownPicture(),
      },
      icon('upload'),
      'My own picture',
    )

  // Numbers are given before the order is turned round: three artworks show as 3, 2, 1, newest
  // entry first. reverse() works on the new array from map, so the project's own lists keep their
  // order.
  return () => [
    group('Artwork', h('div.cover-tiles', E.doc.arts.map(artwork).reverse(), adding())),
    group(
      'Lettering',
      E.doc.designs.length
        ? h('div.cover-tiles', E.doc.designs.map(lettering).reverse())
        : h('p.cover-note', 'Every lettering you try is kept here.'),
    ),
  ]
}
