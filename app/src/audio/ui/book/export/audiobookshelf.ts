// Sends the book's last M4B to the person's own Audiobookshelf server.

import { messageOf } from '../../../../common/errors.ts'
import { btn, type Child, h } from '../../../../shell/kit/elements.ts'
import type { AbsState } from '../../../host/abs/abs.ts'
import { ALREADY_THERE } from '../../../host/abs/abs-words.ts'
import type { Book } from '../../frame/page-state.ts'
import { A } from '../../kit/lib.ts'
import { link } from '../shared.ts'

export async function sendToServer(book: Book, overwrite = false): Promise<void> {
  const card = A.library.busy(`Sending “${book.data.title}” to Audiobookshelf…`)
  try {
    const { folder } = await A.call('abs.send', book.id, { overwrite }).finally(card.close)
    await A.project.reload()
    const where = folder ? ` (${folder})` : ''
    A.toast(`Sent. It shows in Audiobookshelf once the server has looked at the folder${where}.`, 'good', 8000)
  } catch (error) {
    if (!messageOf(error).includes(ALREADY_THERE)) return void A.showFailure(error, 12_000)
    if (await A.confirm('It’s already in Audiobookshelf', 'Replace the copy there with this export?', 'Replace it'))
      await sendToServer(book, true)
  }
}

/** `server` is null when its state could not be read. `changed` is told after a send. */
export function serverLine({ data: { lastExport, abs } }: Book, server: AbsState | null, changed: () => void): Child {
  if (!server?.connected || !server.library)
    return h(
      'p',
      'Send finished books to your own Audiobookshelf server. ',
      link('Set it up', () => A.go('settings:folders')),
    )
  const library = server.libraryName || 'your library'
  if (lastExport?.format !== 'm4b')
    return h('p', `Export the book as one audiobook file (M4B), then send it to ${library}.`)
  const sent = abs?.export === lastExport.at
  const send = () => {
    const book = A.project.summary()
    if (book) sendToServer(book).then(changed)
  }
  return [
    h(
      'p',
      sent
        ? `Sent ${A.ago(Number(abs.at))} to ${library}.`
        : `Your last M4B goes to ${library}, with its cover and details.`,
    ),
    btn('sm', 'upload', sent ? 'Send again' : 'Send to Audiobookshelf', send, { 'data-key': 'send' }),
  ]
}
