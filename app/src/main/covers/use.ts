// Puts a finished cover on a Write book or an audiobook, and remembers who wears it.

import { rmSync } from 'node:fs'
import { PersonError } from '../../common/errors.ts'
import { writeFileAtomic } from '../../common/files/atomic-file.ts'
import { asBytes, asText, cutText } from '../../common/given.ts'
import type { BookRef } from '../../common/records/route.ts'
import { refusal } from '../../common/result.ts'
import { recordOf } from '../../common/values.ts'
import type { Context } from '../context.ts'
import { isSameThing, isThingId } from './clean.ts'
import { type CoverStore, ifPossible, WORN } from './store.ts'
import type { CoverDoc, UseAnswer } from './types.ts'
import { uploadCover } from './upload.ts'

const LEAST_BYTES = 1000
const MOST_BYTES = 10 * 1024 * 1024

interface Wearing {
  bookId: string
  jpeg: Uint8Array
  square: Uint8Array | null
  /** The path of a file in the project's folder. */
  fileOf(name: string): string
}

const isJpeg = (bytes: Uint8Array) => bytes[0] === 0xff && bytes[1] === 0xd8

async function putOnAudiobook(ctx: Context, { bookId, jpeg, fileOf }: Wearing) {
  if (!isThingId(bookId)) throw new PersonError('That audiobook is no longer here.')
  writeFileAtomic(fileOf(WORN.audiobook), jpeg)
  try {
    await ctx.audio.setCover(bookId, fileOf(WORN.audiobook))
  } catch (cause) {
    throw new PersonError('That audiobook is no longer on this computer.', { cause })
  }
}

async function putOnBook(ctx: Context, { bookId, jpeg, square, fileOf }: Wearing) {
  if (!/^\d{1,12}$/.test(bookId)) throw new PersonError('That book couldn’t be found.')
  await uploadCover(ctx, bookId, jpeg)
  ctx.libraryChanged('write')
  ifPossible(() => {
    // First, so that an older square picture never wins over the new tall one.
    rmSync(fileOf(WORN.square), { force: true })
    writeFileAtomic(fileOf(WORN.tall), jpeg)
    if (square && square.length > LEAST_BYTES && isJpeg(square)) writeFileAtomic(fileOf(WORN.square), square)
  })
}

/**
 * The files of a title in Publish are made with the cover that its book wears. One that another title wears stays there:
 * answers that one's name.
 */
function putOnTitle({ records }: Context, id: string, bookId: string) {
  const cover = `cover:${id}`
  const [title, holder] = [records.byKey(`write:${bookId}`), records.byKey(cover)]
  if (title && !holder) records.save(title.id, { parts: { cover } })
  return holder && holder.id !== title?.id ? { heldBy: holder.title || 'Untitled' } : {}
}

/** A book's cover that is put on its audiobook stays the book's; otherwise it is the newest wearer's. */
function linksWith({ book, also }: CoverDoc, link: BookRef): Pick<CoverDoc, 'book' | 'also'> {
  const others = (links: BookRef[]) => links.filter(other => !isSameThing(other, link))
  if (book?.ws === 'write' && link.ws !== 'write') return { book, also: [link, ...others(also)] }
  return { book: link, also: others(book ? [book, ...also] : also) }
}

export async function useCover(ctx: Context, store: CoverStore, id: string, asked: unknown): Promise<UseAnswer> {
  const options = recordOf(asked)
  const jpeg = asBytes(options.bytes)
  if (!store.read(id) || !jpeg || jpeg.length < LEAST_BYTES)
    return refusal('There is nothing to use yet. Create the cover first.')
  if (jpeg.length > MOST_BYTES) return refusal('The picture is too large for a cover (over 10 MB).')
  if (!isJpeg(jpeg)) return refusal('The cover couldn’t be prepared. Try again.')
  const { ws } = options
  if (ws !== 'write' && ws !== 'audio') return refusal('Unknown choice.')

  const [bookId, title] = [asText(options.bookId), cutText(options.title, 200)]
  const putOn = ws === 'audio' ? putOnAudiobook : putOnBook
  await putOn(ctx, { bookId, jpeg, square: asBytes(options.square), fileOf: name => store.fileOf(id, name) })

  // Read again: the editor may have saved during the upload.
  const doc = store.read(id)
  if (!doc) return { ok: true, ws, bookId, title }
  const { book, also } = store.write({ ...doc, ...linksWith(doc, { ws, id: bookId, title: title || doc.title }) })
  return { ok: true, ws, bookId, title, book, also, ...(ws === 'write' && putOnTitle(ctx, id, bookId)) }
}
