// Lettering over a plain gradient looks finished. So while a cover has no artwork, it says so, and why, with the way on.

import { h } from '../../../kit/elements.ts'
import { QF } from '../../../lib.ts'
import { row, tip } from '../controls.ts'
import type { Editor } from './types.ts'

/** Opens the models that draw, and leads back here. */
export async function setUpPainter(E: Editor) {
  await E.save()
  // biome-ignore lint/suspicious/noThenProperty: a route's field, never awaited
  if (E.alive) QF.go({ page: 'ai', tab: 'manga', then: 'cover', back: QF.S.route })
}

function reasonOf({ doc, ai, aiKnown, artFailed }: Editor) {
  if (artFailed) return `${doc.art ? 'The new artwork' : 'The artwork'} couldn’t be drawn. ${artFailed}`
  if (doc.art || !doc.design || !aiKnown) return ''
  if (ai.art) return 'The artwork is still missing: what you see is a stand-in.'
  return ai.downloading
    ? 'The artwork is still missing: the AI that draws it is downloading. What you see is a stand-in.'
    : 'The artwork is still missing: no AI that draws is set up on this computer. What you see is a stand-in.'
}

export function missingArt(E: Editor) {
  const reason = E.busy === 'art' ? '' : reasonOf(E)
  if (!reason) return null
  const own = QF.btn('sm', 'upload', 'Choose a picture', () => E.ownPicture())
  const draw = E.ai.art
    ? QF.btn('sm', 'image', E.artFailed ? 'Try again' : 'Draw it now', E.newArtwork)
    : QF.btn('sm', null, E.ai.downloading ? 'See the download' : 'Set up the AI', () => setUpPainter(E))
  return h('div.cover-missing', { role: 'status' }, tip('triangle-alert', reason), row(draw, own))
}
