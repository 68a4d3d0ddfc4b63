// A picture at the head of a chapter names it by its number, and has to follow it.

import type { Context } from '../../context.ts'

/**
 * `places` is where each chapter stands now, -1 for one that has left the book. `heads` says where the pictures stood in
 * this book when it takes another's place: those of the other wait without a chapter.
 */
export function movePictures(
  { records }: Context,
  id: string,
  places: readonly number[],
  heads?: ReadonlyMap<string, number>,
) {
  const record = records.read(id)
  if (!record) return
  const held = new Set(places)
  function numberNow(chapter: number) {
    const place = places[chapter - 1]
    if (place === undefined) return chapter
    // Written anew where it stood, it is still the one that the picture was made for.
    return place < 0 && !held.has(chapter - 1) ? chapter : place + 1
  }
  const art = record.art.map(picture => {
    const chapter = heads ? (heads.get(picture.id) ?? 0) : picture.chapter
    return { ...picture, chapter: numberNow(chapter) }
  })
  if (art.some(({ chapter }, at) => chapter !== record.art[at].chapter)) records.save(id, { art })
}
