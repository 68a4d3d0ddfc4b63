// "Create my cover" goes on when the person leaves: drawn artwork then gets its lettering without the editor.

import { QF } from '../../../lib.ts'
import { firstDesigns } from '../lettering/designs.ts'
import { loadArt } from '../pictures.ts'
import { saveApart } from './saving.ts'

/** `isOpen`: an editor has the cover again, and letters it itself. */
export async function letterApart(id: string, isOpen: () => boolean) {
  const answer = isOpen() ? null : await QF.call('covers.get', id)
  if (!answer?.ok || answer.doc.design || !answer.doc.title.trim()) return
  const { doc } = answer
  const art = await loadArt(id, doc.art)
  if (!art) return
  const made = firstDesigns(doc, art)
  const lettered = { ...doc, design: structuredClone(made[0]), designs: [...doc.designs, ...made], turn: doc.turn + 1 }
  await saveApart(lettered, art, () => !isOpen())
}
