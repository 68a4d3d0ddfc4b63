// A link that plays the book's last M4B in any browser: the card that offers it, and the dialog that makes it.

import { messageOf } from '../../../../common/errors.ts'
import { btn, type Child, h } from '../../../../shell/kit/elements.ts'
import { redraw } from '../../../../shell/kit/redraw.ts'
import type { Book } from '../../frame/page-state.ts'
import { MB } from '../../kit/format.ts'
import { A } from '../../kit/lib.ts'
import { copy, link, optionCard } from '../shared.ts'

const COPYING = 'Copying the audiobook to your library…'

const holdsLastExport = ({ library, lastExport }: Book['data']) =>
  !!lastExport && library?.audioExport === lastExport.at

/** The link that a person gave out is to be had, and to be ended, whatever was exported since. */
const linkOf = (data: Book['data']) =>
  ((holdsLastExport(data) || data.lastExport?.format !== 'm4b') && data.library?.shareUrl) || ''

export async function shareDialog({ id: pid, data }: Book) {
  let url = linkOf(data)
  let isPublic = data.library?.sharePublic === true
  const box = h('div.stack')

  async function readBookAndDraw() {
    const book = await A.call('project.get', pid).catch(() => null)
    A.project.set(book)
    data = book?.data ?? data
    const hadFocus = box.contains(document.activeElement) || document.activeElement === document.body
    redraw(box, () => (url ? withLink() : withoutLink()))
    if (hadFocus) box.querySelector('button')?.focus()
  }

  async function makeLink(button: HTMLButtonElement, status: HTMLElement) {
    const asked = isPublic
    button.disabled = true
    status.className = 'dim'
    status.textContent = COPYING
    const stopHearing = A.on('library', news => {
      if (news.pid === pid && news.upload !== undefined)
        status.textContent = `${COPYING} ${Math.round(news.upload * 100)}%`
    })
    try {
      url = (await A.call('library.share', pid, { public: asked }).finally(stopHearing)).url
      isPublic = asked
      await readBookAndDraw()
    } catch (error) {
      // Whoever closed the dialog meanwhile must still hear of it.
      if (!box.isConnected) A.showFailure(error)
      status.className = 'problem'
      status.textContent = messageOf(error)
      button.disabled = false
      if (document.activeElement === document.body) button.focus()
    }
  }

  async function stopSharing() {
    const text = 'The link stops working. The audiobook stays in your library and on this computer.'
    if (!(await A.confirm('Stop sharing?', text, 'Stop sharing'))) return
    if (await A.try('library.unshare', pid)) url = ''
    await readBookAndDraw()
  }

  function withoutLink(): Child {
    const there = holdsLastExport(data) || (data.lastExport?.format !== 'm4b' && !!data.library?.audioAt)
    const size = there ? Math.round(Number(data.library?.audioBytes) / MB) : 0
    const status = h('small.dim', { role: 'status' }, size > 0 && `${size} MB in your library`)
    const make = btn('primary', 'link', 'Make the link', () => makeLink(make, status))
    const choice = (forAll: boolean, title: string, text: string) =>
      optionCard('share-reach', title, text, forAll === isPublic, () => (isPublic = forAll))
    return [
      h(
        'p.dim',
        `The audiobook is copied to your library ${there ? '(it is there already)' : '(your last export)'}, then you get a link. Your recordings stay on this computer either way.`,
      ),
      h(
        'div.stack.close',
        { role: 'radiogroup', 'aria-label': 'Who can listen' },
        choice(false, 'Anyone with the link', 'Not listed anywhere; search engines are asked to leave it out.'),
        choice(true, 'Public', 'Search engines may list it. Only for books you have the right to share.'),
      ),
      h('div.share-line', make, status),
      data.library?.shareUrl && [
        h('p.dim', 'Until then your link plays the older export.'),
        h('div', btn('sm', null, 'Stop sharing', stopSharing)),
      ],
    ]
  }

  function withLink(): Child {
    const address = h('input', { type: 'text', readonly: true, value: url, 'aria-label': 'The link' })
    address.addEventListener('focus', () => address.select())
    return [
      h('p.dim', isPublic ? 'Public: anyone can find and play it.' : 'Anyone with this link can listen.'),
      h(
        'div.share-line',
        address,
        btn('', 'copy', 'Copy', () => copy(url, 'Link copied.')),
        btn('', 'external-link', 'Open', () => A.try('app.openExternal', url)),
      ),
      h('div', btn('sm', null, 'Stop sharing', stopSharing)),
    ]
  }

  redraw(box, () => (url ? withLink() : withoutLink()))
  await A.modal({
    title: 'Share a link to listen',
    icon: 'link',
    class: 'export-result',
    body: box,
    buttons: [{ label: 'Done' }],
    onMount: () => box.querySelector('button')?.focus(),
  })
}

/** `changed` is told when the card may have to say something else. */
export function shareCard({ data }: Book, changed: () => void): Child {
  const { library, lastExport } = data
  const signIn = () => A.welcome.signIn().then(changed)
  if (!A.state.account.signedIn)
    return h(
      'p',
      'Sign in to keep your audiobooks in your library and share a link anyone can listen to. ',
      link('Sign in', signIn),
    )
  const isBook = lastExport?.format === 'm4b'
  if (!isBook && !library?.shareUrl)
    return h(
      'p',
      'Export the book as one audiobook file (M4B), then share a link to it: it plays in any browser, with the text following along.',
    )
  const share = () => {
    const book = A.project.summary()
    if (book) shareDialog(book).then(changed)
  }
  const button = (label: string) => btn('sm', 'link', label, share, { 'data-key': 'share' })
  if (!library?.shareUrl)
    return [
      h('p', 'A link that plays the book in any browser, with the text following along.'),
      button('Share a link to listen'),
    ]
  const update = isBook ? '; share again to update it' : ''
  const older = library.audioExport && !holdsLastExport(data) ? ` (an older export${update})` : ''
  return [
    h('p', `${library.sharePublic ? 'Shared publicly' : 'Anyone with the link can listen'}${older}.`),
    button('Sharing…'),
  ]
}
