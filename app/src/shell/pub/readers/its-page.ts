// The page that each part of the title has on the maker's site.

import { plural } from '../../../common/text.ts'
import type { ShelfItem } from '../../../main/share/types.ts'
import { btn, h } from '../../kit/elements.ts'
import { note, row } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import { chaptersShared } from '../../pages/share/chapters-shared.ts'
import { siteName } from '../../pages/share/parts.ts'
import { group } from '../kit/fields.ts'
import { PARTS, type Screen } from './heard.ts'

function readable({ hasBody, ref }: ShelfItem) {
  if (!hasBody) return 'no chapters shown'
  return chaptersShared(ref) === 'first' ? 'with its first chapter to read' : 'with chapters to read'
}

function factsOf(item: ShelfItem) {
  const { kind, listed, hasAudio, views } = item
  const facts = [
    listed ? 'On your public page' : 'Private link',
    kind === 'book' && readable(item),
    kind === 'audiobook' && hasAudio && 'with a listen',
    `seen ${plural(views, 'time')}`,
  ]
  return facts.filter(Boolean).join(' · ')
}

async function copyLink(address: string) {
  const answer = await QF.call('share.copy', address).catch(() => null)
  QF.toast(answer?.ok ? 'The link is copied.' : 'That couldn’t be copied.')
}

function partRow({ desk, heard, load }: Screen, key: string, name: string) {
  const [item, thing] = [heard.shelf[key], desk.item(key)]
  async function share() {
    if (!thing) return
    await desk.flush()
    await QF.share(thing)
    await load()
  }
  if (item?.removed) return row(name, h('small.to-check', 'Its page was taken down by Quillane Forge.'))
  if (item)
    return row(
      name,
      h('small.dim', factsOf(item)),
      btn('sm quiet', 'link', 'Copy link', () => copyLink(item.url)),
      btn('sm quiet', 'external-link', 'Open', () => QF.call('share.open', item.url).catch(() => {})),
      btn('sm', null, 'Change', share, { title: 'What the page shows and who can see it' }),
    )
  if (!thing) return row(name, h('small.dim', 'It is not listed in your Library now.'))
  const line = 'No page yet. Share it to give it one: a private link, or a place on your public page.'
  return row(name, h('small.dim', line), btn('sm primary', 'share-2', 'Share…', share))
}

export function itsPageGroup(screen: Screen) {
  const rows = PARTS.flatMap(([slot, name]) => {
    const key = screen.desk.rec.parts[slot]
    return key ? [partRow(screen, key, name)] : []
  })
  return group(
    'Its page',
    `A page for readers on ${siteName()}: the cover, your description and, if you choose, chapters to read or a listen.`,
    rows.length ? h('div.rows', rows) : note('', 'This title has no book, comic or audiobook yet.'),
  )
}
