// New designs for a cover, and the one in use fitted to new artwork.

import type { CoverDoc } from '../../../../main/covers/types.ts'
import { type AnyDesign, QFCover } from '../../../covers/classic/index.ts'
import { canBeSpelt } from '../../../covers/cover-fonts.ts'
import { type Knobs, QFTitleArt, type Reading } from '../../../covers/title-art/index.ts'
import { useDesign } from '../editor/kept-designs.ts'
import { askWriter, textOrBusy } from '../editor/suggestions.ts'
import type { Editor, NewLettering } from '../editor/types.ts'
import { type Art, readingOf, readPixels } from '../pictures.ts'
import { artDesign } from './changes.ts'

const OFFERED = 3
const PICK_ONE = 'Pick one under the cover, then click any words to change them.'

export const readArt = (E: Editor) => readingOf(E.doc, E.art)

/** What a reader makes of the writer's text; null where the text is past reading. */
export function strictly<Read>(read: () => Read) {
  try {
    return read()
  } catch {
    return null
  }
}

async function askDesigns(E: Editor): Promise<Knobs[]> {
  E.setBusy('text', 'The AI is designing the lettering for this picture…')
  const brief = QFTitleArt.designAsk(E.doc, readArt(E), { count: OFFERED, genreName: QFCover.genre(E.doc.genre).name })
  const answer = await askWriter('lettering', { brief })
  if (!E.alive) return []
  E.setBusy('')
  const text = textOrBusy(answer)
  const filled = () => QFTitleArt.readDesigns(text, E.doc).filter(knobs => QFTitleArt.fillKnobs(E.doc, null, knobs))
  return strictly(filled)?.slice(0, OFFERED) ?? []
}

function designFrom(doc: CoverDoc, an: Reading | null, knobs: Knobs, source: string) {
  return { ...QFTitleArt.newDesign(QFTitleArt.fillKnobs(doc, an, knobs), { source }), ...(an && { an }) }
}

const spelt = ({ title, subtitle, author, tagline, series, narrator }: CoverDoc) =>
  [title, subtitle, author, tagline, series, narrator].every(canBeSpelt)

/** The writer's own come first; the rest are in the genre's styles, as the wishes for the lettering ask. */
function designsFor(doc: CoverDoc, an: Reading | null, written: Knobs[]) {
  const { presets, ops, missed } = QFTitleArt.notedPresets(doc, an, 8, doc.turn)
  const others = presets.filter(({ look }) => !written.some(knobs => knobs.look === look))
  const noted = (knobs: Knobs) => {
    const design = designFrom(doc, an, knobs, 'look')
    return ops.length ? { ...QFTitleArt.withOps(design, ops), source: design.source } : design
  }
  const made = [
    ...written.map(knobs => designFrom(doc, an, knobs, 'ai')),
    ...others.slice(0, OFFERED - written.length).map(noted),
  ]
  return { made, missed }
}

/** The first lettering of a cover that no editor shows. */
export function firstDesigns(doc: CoverDoc, art: Art): AnyDesign[] {
  if (spelt(doc)) return designsFor(doc, readingOf(doc, art), []).made
  const analysis = readPixels(doc, art, 40, QFCover.analysePixels)
  return [QFCover.makeDesign(doc, { turn: doc.turn, analysis })]
}

/** For letters that none of the cover typefaces has, Japanese and Arabic among them: it takes the computer's own. */
function newClassic(E: Editor) {
  E.settle()
  const fresh = E.doc.textNote !== E.heededNote
  E.heededNote = E.doc.textNote
  const made = QFCover.makeDesign(E.doc, { turn: E.doc.turn++, analysis: E.analysis, fresh })
  useDesign(E, made, [made])
  E.setStatus('')
}

export async function newLettering(E: Editor, { quick, quiet }: NewLettering = {}) {
  if (!spelt(E.doc)) return newClassic(E)
  // While artwork is being drawn, the working line is the drawing's and the writer would refuse.
  const written = E.ai.writer && !quick && !E.busy ? await askDesigns(E) : []
  if (!E.alive) return
  // Read now: the artwork may have changed during the wait.
  const an = readArt(E)
  const { made, missed } = designsFor(E.doc, an, written)
  E.settle()
  E.doc.turn++
  E.options = made.map(({ id }) => id)
  useDesign(E, made[0], made)
  if (quiet) return
  const unread = missed.map(piece => `“${piece}”`).join(' and ')
  if (written.length) E.setStatus(`The AI designed ${made.length} letterings for this picture. ${PICK_ONE}`)
  else if (unread) E.setStatus(`${made.length} letterings. I couldn’t tell what to do about ${unread}. ${PICK_ONE}`)
  else E.setStatus(`${made.length} letterings in this genre’s styles. ${PICK_ONE}`)
}

export function retune(E: Editor) {
  const design = artDesign(E)
  const an = design && readArt(E)
  if (!design || !an) return !!design
  // Unless its place was chosen, the title moves to where the new picture is calm.
  const open = { ...design.knobs, zone: QFTitleArt.notedZone(E.doc.textNote) }
  E.doc.design = {
    ...design,
    an,
    knobs: design.source === 'edited' ? design.knobs : QFTitleArt.fillKnobs(E.doc, an, open),
  }
  return true
}
