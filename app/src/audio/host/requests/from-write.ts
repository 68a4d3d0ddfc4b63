// What an audiobook takes from the Write book it is made of. None of it is needed: whatever fails or comes too late is
// done without.

import { inTime } from '../../../common/time.ts'
import { recordOf } from '../../../common/values.ts'
import type { Context } from '../../../main/context.ts'
import type { Book } from '../../studio/projects/book.ts'
import type { Studio } from '../../studio/studio.ts'
import type { PrepareView } from '../../studio/types.ts'

const PATIENCE_MS = 8_000
const LONGEST_BRIEF = 2_000

/** '' for a book that came from elsewhere. */
const writtenId = ({ data: { source } }: Book) => (source?.kind === 'xandrel-text' ? String(source.id ?? '') : '')

async function slowForChildren(ctx: Context, studio: Studio, book: Book) {
  if (book.data.settings.pace !== 'natural') return
  const age = await inTime(ctx.bookCheck.readers(writtenId(book)), PATIENCE_MS)
  if (typeof age !== 'number' || !(age > 0)) return
  await studio.update(book.id, { settings: { pace: 'relaxed' } })
  studio.addLessons(book, [
    `A book for readers up to ${age}: read at the relaxed pace. Change it under Listening pace.`,
  ])
  book.save()
  ctx.logger.log('info', 'audio', 'A book for children: relaxed pace')
}

async function wearCover(ctx: Context, studio: Studio, book: Book) {
  const cover = !book.data.cover && ctx.covers.forBook(writtenId(book))
  if (cover) await studio.setCover(book.id, cover)
}

/** The credits say the name on the book's cover, else in its title's Details: a pen name, which the account doesn't know. */
export async function nameAsOnCover(ctx: Context, studio: Studio, source: unknown, view: PrepareView) {
  const { kind, id } = recordOf(source)
  if (kind !== 'text-book') return view
  try {
    const cover = ctx.covers.list().find(({ book }) => book?.ws === 'write' && book.id === String(id))
    const author = cover?.author.replace(/^by\s+/i, '').trim() || ctx.records.byKey(`write:${id}`)?.author
    return author ? await studio.editDraft(view.draftId, { type: 'meta', author }) : view
  } catch {
    return view
  }
}

/** The cover that it wears in Write, and the relaxed pace for a children's book. */
export async function dressNewBook(ctx: Context, studio: Studio, book: Book) {
  if (!writtenId(book)) return
  for (const step of [slowForChildren, wearCover]) await step(ctx, studio, book).catch(() => {})
}

/** The story's brief helps the cast check tell who an unnamed speaker is. Asked until there is one. */
export async function fetchBrief(ctx: Context, book: Book) {
  if (!writtenId(book) || book.data.source?.brief) return
  try {
    const brief = await inTime(ctx.bookCheck.brief(writtenId(book)), PATIENCE_MS)
    if (!brief || !book.data.source) return
    book.data.source.brief = brief.slice(0, LONGEST_BRIEF)
    book.save()
  } catch {}
}
