// A picture at the head of a chapter names it by its number, and has to follow it.

import type { ArtEntry } from '../../../common/records/book-record.ts'
import { headsNow, type KnownChapter, placesNow } from '../../../common/records/same-chapters.ts'
import type { Context } from '../../context.ts'

/** From the number of each chapter in `pictured` to its place now, -1 when it has left the book. */
export function placesOf(pictured: ReadonlySet<number>, old: readonly KnownChapter[], now: readonly KnownChapter[]) {
  const places = placesNow(old, now)
  const headOf = headsNow(old, now, places)
  const isSame = (at: number) => now[places[at]]?.hash === old[at].hash
  const chapters = [...pictured].map(chapter => chapter - 1).filter(at => old[at])
  const found = new Map<number, number>()
  // Where several are one chapter now, it has the picture that stands first.
  const taken = new Set<number>()
  for (const at of chapters.sort((a, b) => Number(isSame(b)) - Number(isSame(a)) || a - b)) {
    const place = headOf(at)
    found.set(at + 1, taken.has(place) ? -1 : place)
    taken.add(place)
  }
  return { found, held: new Set([...places, ...taken]) }
}

/** The number now of the chapter that had this one in `old`; 0 when it has left the book. */
export function numberIn(now: readonly KnownChapter[], old: readonly KnownChapter[], number: number) {
  if (!old[number - 1]) return 0
  const places = placesNow(old, now)
  const place = headsNow(old, now, places)(number - 1)
  // Written anew where it stood, among chapters that all stay.
  const isAnew = place < 0 && old.length === now.length && places.every((one, at) => one < 0 || one === at)
  return isAnew ? number : place + 1
}

/**
 * From the chapters as they were to those of `now`. `heads` says where the pictures stood in this book when it takes
 * another's place: those of the other wait without a chapter.
 */
export function movePictures(
  { records }: Context,
  id: string,
  old: readonly KnownChapter[],
  now: readonly KnownChapter[],
  heads?: ReadonlyMap<string, number>,
) {
  const record = records.read(id)
  if (!record?.art.length) return
  const stood = record.art.map(picture => (heads ? (heads.get(picture.id) ?? 0) : picture.chapter))
  // Taken out for a while, as before an undo: the same words are there again, or others under its name. In another book
  // a name says nothing.
  const out = record.art.map(({ away = '', title }) => ({ hash: away, sig: [], title: away && !heads ? title : '' }))
  const known = out.some(({ hash }) => hash) ? placesNow([...old, ...out], now) : []
  const back = known.slice(old.length).map(place => place + 1)
  // What was joined to a short chapter and is apart again holds most of the words that both had.
  const others = now.map((chapter, at) => (back.includes(at + 1) ? { hash: '', sig: [] } : chapter))
  const { found, held } = placesOf(new Set(stood), old, others)
  function numberNow(chapter: number) {
    // Where the last chapter went, its picture waits under a number that none has.
    const place = found.get(chapter) ?? -1
    // Written anew where it stood, it is still the one that the picture was made for.
    return place < 0 && !held.has(chapter - 1) ? chapter : place + 1
  }
  const art = record.art.map((picture, at) => {
    const { away, ...one } = picture
    if (back[at]) return { ...one, chapter: back[at] }
    const number = numberNow(stood[at])
    // A new last chapter with a name of its own is not the one that it waits for.
    const isOther = !!away && !!one.title && !old[stood[at] - 1] && now[number - 1]?.title !== one.title
    const chapter = isOther || back.includes(number) ? 0 : number
    const left = now[chapter - 1] ? away : (old[stood[at] - 1]?.hash ?? away)
    return { ...one, chapter, ...(left && { away: left }) }
  })
  const isMoved = ({ chapter, away }: ArtEntry, at: number) =>
    chapter !== record.art[at].chapter || away !== record.art[at].away
  if (art.some(isMoved)) records.save(id, { art })
}
