// What the Share sheet holds, and how it goes to the shelf.

import type { BookRecord } from '../../../common/records/book-record.ts'
import type { KeyedItem } from '../../../common/records/library-item.ts'
import type { ShareAsked, ShelfItem } from '../../../main/share/types.ts'
import { QF } from '../../lib.ts'
import { withoutStars } from '../../pub-rules/store-words.ts'
import { coverRows } from '../hand-overs/next-craft.ts'
import { isSame } from '../hand-overs/things.ts'
import { wholeThing } from '../hand-overs/whole-thing.ts'
import { chaptersShared, noteChaptersShared, notePictureSent, pictureSent } from './chapters-shared.ts'

export type Form = Required<Pick<ShareAsked, 'blurb' | 'read' | 'listen' | 'listed' | 'adult' | 'link'>>

export const MOST_WORDS = 600

/** The shared page is plain text: the stars that make italics and bold in a store's description would stand there. */
function shortened(description: string) {
  const text = withoutStars(description).trim()
  return text.length > MOST_WORDS ? `${text.slice(0, MOST_WORDS - 3).replace(/\s+\S*$/, '')}…` : text
}

/** `record`: of the title that the thing belongs to. */
export function formFor(thing: KeyedItem, current: ShelfItem | undefined, record: BookRecord | null): Form {
  const isForAdults = !!record?.adult
  if (current) {
    const { blurb, link, hasAudio, hasBody } = current
    const [adult, listed] = [current.adult || isForAdults, current.listed && !isForAdults]
    return { blurb, listed, adult, link, listen: hasAudio, read: hasBody ? chaptersShared(current.ref) : 'none' }
  }
  const listen = thing.kind === 'audiobook'
  const blurb = shortened(record?.short || record?.blurb || '')
  return { blurb, read: 'none', listen, listed: false, adult: isForAdults, link: listen ? thing.listenUrl : '' }
}

const drawn = (coverId: string) => QF.coverPicture(coverId).catch(() => '')

/** The newest cover made for a thing that has no picture of its own. */
async function madeCover({ cover, ws, id }: KeyedItem) {
  if (cover || ws === 'cover') return ''
  const made = (await coverRows()).filter(row => isSame(row.book, { ws, id }))
  const [newest] = made.sort((a, b) => b.updated - a.updated)
  return newest ? drawn(newest.id) : ''
}

/** A comic that was drawn since the lists were last read has no picture in them yet. */
const shownPicture = async (thing: KeyedItem) =>
  thing.cover || thing.ws !== 'manga' ? thing.cover : (await wholeThing(thing)).cover

export const hasChapters = ({ read }: Form) => read === 'first' || read === 'all'

function workOf({ kind }: KeyedItem, form: Form) {
  if (kind === 'audiobook' && form.listen) return 'Preparing the listen…'
  return kind === 'book' && hasChapters(form) ? 'Copying the chapters…' : 'Sharing…'
}

/** The share as it is on the shelf, with the amount of chapters that the sheet compares against. */
export interface Before {
  item: ShelfItem | undefined
  /** Null: they are out of date, whatever the amount. */
  read: Form['read'] | null
}

export async function put(thing: KeyedItem, form: Form, { item, read }: Before, say: (status: string) => void) {
  const { key, kind, id, title } = thing
  const sameListen = kind !== 'audiobook' || form.listen === item?.hasAudio
  const listed = form.listed && !form.adult
  // Another computer may have sent more than this one knows of: before all can see it, the page gets what is said here.
  const isOpened = listed && !item?.listed && form.read === 'first'
  const quick = !!item && form.read === read && sameListen && kind !== 'cover' && !isOpened
  say(quick ? 'Saving…' : workOf(thing, form))
  const cover = await (kind === 'cover' ? drawn(id) : madeCover(thing))

  const sentPicture = item?.hasCover ? pictureSent(item.id) : undefined
  const asked = { key, kind, id, title, ...form, listed, cover, shown: await shownPicture(thing), quick, sentPicture }
  const answer = await QF.call('share.put', asked).catch(() => null)
  if (answer?.ok && kind === 'book' && form.read !== 'keep') noteChaptersShared(key, form.read)
  if (answer?.ok && answer.picture) notePictureSent(answer.item.id, answer.picture)
  return answer
}
