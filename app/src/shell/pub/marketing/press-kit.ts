// "The press kit": the contact, and everything in one folder.

import { KEPT } from '../../../common/records/record-lengths.ts'
import { canvasBytes } from '../../kit/canvas-bytes.ts'
import { h } from '../../kit/elements.ts'
import { dropToasts } from '../../kit/overlays.ts'
import { QF } from '../../lib.ts'
import type { Desk } from '../desk.ts'
import { busyButton } from '../kit/busy-button.ts'
import { field, group } from '../kit/fields.ts'
import { savedToast } from '../kit/files.ts'
import { coverIdOf } from '../overview/cover-for.ts'
import { withContact } from './marketing-words.ts'
import type { BookPictures } from './pictures.ts'
import type { PieceCard } from './piece.ts'
import { pressTexts } from './press-texts.ts'

async function pressPictures(coverId: string, pictures: BookPictures) {
  QF.toast('Gathering the pictures…')
  const cover = await QF.coverCanvas(coverId, { as: 'ebook' }).catch(() => null)
  // Without a cover to draw from, they would only say "Make the cover first" to the press.
  const mockups = (await pictures.options()).cover ? await pictures.drawn() : []
  const files = await Promise.all([
    { name: 'Cover.jpg', bytes: cover && (await canvasBytes(cover, 'image/jpeg', 0.93)) },
    ...mockups.map(async ({ kind, canvas }) => ({ name: `${kind.name}.png`, bytes: await canvasBytes(canvas) })),
  ])
  return files.flatMap(({ name, bytes }) => (bytes ? [{ name: `Pictures/${name}`, bytes }] : []))
}

export function pressKitGroup(desk: Desk, pictures: BookPictures, release: PieceCard | undefined) {
  const contact = field(desk, 'Who the press should write to', '', {
    placeholder: 'Your name and an email address',
    spell: false,
    keeps: KEPT.contact,
    get: () => desk.rec.kit.contact,
    put: contact => desk.set({ kit: { contact } }),
  })
  contact.input.autocomplete = 'off'
  contact.input.addEventListener('change', () => {
    if (!release) return
    const filled = withContact(release.box.value, contact.input.value)
    if (filled !== release.box.value) release.put(filled)
  })

  async function save() {
    await desk.flush()
    const { rec } = desk
    const coverId = coverIdOf(desk)
    const files = [...pressTexts(rec), ...(coverId ? await pressPictures(coverId, pictures) : [])]
    dropToasts()
    const name = `${rec.title || 'Book'} (press kit)`
    savedToast(await QF.call('pub.saveZip', rec.id, { name, files }).catch(() => null))
  }

  return group(
    'The press kit',
    'One folder with the facts of the book, the press release, the interview questions, the posts and ad copy you kept, the cover and the pictures above: ready to send to a blogger, a podcast or a bookshop.',
    h('div.market-press', contact, busyButton(null, 'package', 'Save the press kit', save)),
  )
}
