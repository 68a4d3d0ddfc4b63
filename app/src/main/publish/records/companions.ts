// What a title takes from the cover maker. When that fails, only what it would have added is left out.

import { existsSync } from 'node:fs'
import type { BookRecord } from '../../../common/book-record.ts'
import type { Context } from '../../context.ts'
import { idInKey } from '../title.ts'

/** Keys of the covers made for Library things, thing by thing and the newest first; square ones, an audiobook's, come last. */
export function companions(ctx: Context, ...things: (string | undefined)[]) {
  try {
    // The list reads every cover from disk.
    const covers = things.some(Boolean) ? ctx.covers.list() : []
    return things.flatMap(key => {
      const made = covers.filter(({ book }) => book && `${book.ws}:${book.id}` === key)
      const upright = made.filter(cover => cover.size !== 'square')
      return [...new Set([...upright, ...made])].map(cover => `cover:${cover.id}`)
    })
  } catch {
    return []
  }
}

/** The covers made for a title's book, comic and audiobook, in that order. */
export const companionsOfTitle = (ctx: Context, { parts }: BookRecord) =>
  companions(ctx, parts.book, parts.comic, parts.audio)

/** Until its folder is gone, a cover that can't be read stays the title's. */
export function isCoverThere(ctx: Context, key?: string) {
  try {
    return !!key && existsSync(ctx.covers.dirOf(idInKey(key)))
  } catch {
    return false
  }
}

/** The cover project behind a key. */
export function coverProject(ctx: Context, key?: string) {
  try {
    return (key && ctx.covers.read(idInKey(key))) || null
  } catch {
    return null
  }
}
