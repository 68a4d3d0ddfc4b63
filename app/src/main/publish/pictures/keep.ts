// A title's pictures: a file each in its art folder, and an entry in its record. A file goes only once the record that
// no longer names it is saved.

import { mkdir, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { PersonError } from '../../../common/errors.ts'
import { asNumber, asText, cutText } from '../../../common/given.ts'
import type { ArtEntry, BookRecord } from '../../../common/records/book-record.ts'
import { listOf, recordOf } from '../../../common/values.ts'
import type { Context } from '../../context.ts'
import { toBin } from '../../to-bin.ts'
import { newId } from '../ids.ts'
import { artFile } from '../manuscript/book-for.ts'
import { numberIn } from '../manuscript/chapter-pictures.ts'
import { ART_KINDS, MOST_PICTURES } from '../records/clean.ts'
import type { RecordPatch } from '../records/patch.ts'
import { one } from '../records/value-rules.ts'
import { titleOf } from '../title.ts'
import type { KeptPicture } from './types.ts'

/** What is said of a picture that comes in. */
export type Described = Omit<ArtEntry, 'id' | 'file' | 'at'> & {
  replace: string
  /** By picture that was another chapter's when this one was asked for, that chapter's hash. */
  others?: ReadonlyMap<string, string>
}

const CHANGED = 'The book has changed meanwhile. Open Pictures again to see its chapters as they are now.'

const chapterNumber = (value: unknown) => Math.max(0, Math.trunc(asNumber(value)))

/** A chapter was chosen on a screen that may be older than the book's last new chapter. */
function chapterMeant(ctx: Context, id: string, { chapter, title, list, replace }: Record<string, unknown>) {
  const number = chapterNumber(chapter)
  const { chapters } = ctx.manuscript.load(id)
  const shown = ctx.manuscript.shown(list)
  if (number && shown) {
    if (shown.length === chapters.length && shown.every(({ hash }, at) => hash === chapters[at].hash)) return number
    const now = numberIn(chapters, shown, number)
    // Joined to another, it may have a picture that the person doesn't see there.
    const hasOther = titleOf(ctx, id).art.some(
      one => one.kind === 'chapter' && one.chapter === now && one.id !== replace,
    )
    if (!now || hasOther) throw new PersonError(CHANGED, { code: 'changed' })
    return now
  }
  if (!number || !title) return number
  const named = chapters.flatMap((one, at) => (one.title === title ? [at + 1] : []))
  return named.length === 1 ? named[0] : number
}

/** As the person's own picture, until a drawing says otherwise. The record cuts each text to its length. */
export const described = (ctx: Context, { id }: BookRecord, asked: Record<string, unknown>): Described => ({
  kind: one(asked.kind, ART_KINDS),
  chapter: chapterMeant(ctx, id, asked),
  title: asText(asked.title),
  alt: asText(asked.alt),
  text: asText(asked.text),
  prompt: '',
  model: '',
  modelName: '',
  own: true,
  replace: cutText(asked.replace, 30),
})

const WORDS = ['title', 'alt', 'text'] as const

/** The old one's place and kind, and its words where none were given, or where they were changed since `asked`. */
function heirOf(old: ArtEntry, entry: ArtEntry, asked: readonly ArtEntry[]) {
  const before = asked.find(({ id }) => id === old.id) ?? old
  const words = WORDS.map(part => [part, (old[part] === before[part] && entry[part]) || old[part]])
  return { ...entry, kind: old.kind, chapter: entry.chapter || old.chapter, ...Object.fromEntries(words) }
}

function withPicture(
  before: readonly ArtEntry[],
  entry: ArtEntry,
  { replace, others }: Pick<Described, 'replace' | 'others'>,
  asked: readonly ArtEntry[],
) {
  const headsSameChapter = ({ kind, chapter, away }: ArtEntry) =>
    entry.kind === 'chapter' &&
    kind === 'chapter' &&
    (entry.chapter ? chapter === entry.chapter : !!away && away === entry.away)
  // Its chapter was joined to this one meanwhile, and may be apart again.
  const isOther = ({ id }: ArtEntry) => !!others?.has(id) && id !== replace
  const art = before.map(picture =>
    isOther(picture) && headsSameChapter(picture) ? { ...picture, chapter: 0, away: others?.get(picture.id) } : picture,
  )
  const old = art.find(({ id }) => id === replace)
  if (old) return { art: art.map(picture => (picture === old ? heirOf(old, entry, asked) : picture)), replaced: old.id }
  if (art.length >= MOST_PICTURES) throw new PersonError('A title keeps 240 pictures at most. Remove one first.')
  const goes = (picture: ArtEntry) => headsSameChapter(picture) && !isOther(picture)
  return { art: [...art.filter(picture => !goes(picture)), entry], replaced: art.find(goes)?.id ?? '' }
}

function saved(ctx: Context, id: string, patch: RecordPatch) {
  const answer = ctx.records.save(id, patch)
  if (!answer.ok) throw new PersonError(answer.error)
  return answer
}

const discard = (file: string) => rm(file, { force: true }).catch(() => {})

/** The files that the record named before and names no more go to the bin. */
async function sweep(ctx: Context, before: BookRecord, after: BookRecord) {
  const unnamed = before.art.filter(({ file }) => !after.art.some(picture => picture.file === file))
  await Promise.all(unnamed.map(picture => toBin(ctx, artFile(ctx, before.id, picture)).catch(() => {})))
}

/** `asked` is the record as it was when the picture was asked for, which may be minutes ago. */
export async function keepPicture(
  ctx: Context,
  { id, art: asked }: BookRecord,
  { bytes, ext }: { bytes: Uint8Array; ext: 'png' | 'jpg' },
  { replace, others, ...words }: Described,
): Promise<KeptPicture> {
  titleOf(ctx, id)
  const artId = newId('a')
  const entry = { ...words, id: artId, file: `${artId}.${ext}`, at: Date.now() }
  const file = artFile(ctx, id, entry)
  try {
    // Not its parents: a title that was just removed stays removed.
    await mkdir(dirname(file)).catch(() => {})
    await writeFile(file, bytes, { flush: true })
    const before = titleOf(ctx, id)
    const { art, replaced } = withPicture(before.art, entry, { replace, others }, asked)
    const { rec } = saved(ctx, id, { art })
    await sweep(ctx, before, rec)
    return { ok: true, art: rec.art.find(picture => picture.id === artId)!, rec, replaced }
  } catch (error) {
    await discard(file)
    throw error
  }
}

export async function removePicture(ctx: Context, record: BookRecord, artId: unknown) {
  const art = record.art.filter(({ id }) => id !== artId)
  if (art.length === record.art.length) return { ok: true, rec: record } as const
  const answer = saved(ctx, record.id, { art })
  await sweep(ctx, record, answer.rec)
  return answer
}

export function edited(art: readonly ArtEntry[], artId: unknown, change: unknown) {
  const { title, alt, text, chapter, own } = recordOf(change)
  const textOr = (given: unknown, old: string) => (typeof given === 'string' ? given : old)
  const changed = (old: ArtEntry) => ({
    ...old,
    title: textOr(title, old.title),
    alt: textOr(alt, old.alt),
    text: textOr(text, old.text),
    chapter: chapter === undefined ? old.chapter : chapterNumber(chapter),
    own: typeof own === 'boolean' ? own : old.own,
  })
  return art.map(picture => (picture.id === artId ? changed(picture) : picture))
}

/** The other pictures, then the pages named, then the pages not named. */
export function ordered(art: readonly ArtEntry[], ids: unknown) {
  const pages = new Map<unknown, ArtEntry>(art.filter(({ kind }) => kind === 'page').map(page => [page.id, page]))
  const named = listOf(ids).flatMap(id => pages.get(id) ?? [])
  return [...art.filter(({ kind }) => kind !== 'page'), ...new Set([...named, ...pages.values()])]
}
