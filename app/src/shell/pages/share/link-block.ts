// The top of the sheet of a thing that is shared: its link, its QR code, and who sees it.

import type { ShelfItem } from '../../../main/share/types.ts'
import { btn, h, icon } from '../../kit/elements.ts'
import { QF } from '../../lib.ts'
import { copyLink, seeButton } from './parts.ts'

const seen = (views: number) => (views === 1 ? 'Seen once' : views ? `Seen ${views} times` : 'Not seen yet')

function qrCode(address: string) {
  const box = h('div.share-qr', icon('qr-code', 'xl'))
  QF.call('share.qr', address).then(
    answer => answer.ok && box.replaceChildren(h('img', { src: answer.png, alt: 'QR code of the link' })),
    () => {},
  )
  return box
}

export function linkBlock({ url, listed, views }: ShelfItem, title: string) {
  const address = h('input', { readonly: true, 'aria-label': 'The link', value: url, onfocus: () => address.select() })
  async function saveQr() {
    const saved = await QF.call('share.saveQr', url, title).catch(() => null)
    if (saved?.ok) QF.toast('QR code saved.')
    else if (saved && 'error' in saved && saved.error) QF.toast(saved.error)
  }
  return h(
    'div.share-link',
    qrCode(url),
    h(
      'div.share-link-parts',
      h(
        'div.share-row',
        address,
        btn('primary', 'copy', 'Copy link', () => copyLink(url)),
      ),
      h(
        'p.share-who',
        icon(listed ? 'globe' : 'link', 'sm'),
        listed
          ? 'On your public page, and open to anyone with this link.'
          : 'Only people you give this link to can see it.',
      ),
      h(
        'div.share-row',
        seeButton('See the page', url),
        btn('sm', 'download', 'Save the QR code', saveQr),
        h('small.share-note.share-seen', seen(views)),
      ),
    ),
  )
}
