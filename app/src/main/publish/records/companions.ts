// What a title takes from the cover maker and the audio studio. When one fails, only what it would have added is left out.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { readProject } from '../../../audio/book/project/project-read.ts'
import { UNKNOWN_LANGUAGE } from '../../../common/language/foreign.ts'
import type { BookRecord } from '../../../common/records/book-record.ts'
import { stringOf } from '../../../common/values.ts'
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

/** Keys of the audiobooks made from a title's book, the newest first, when the one that it had is in the bin; else none. */
export async function newAudiobooks(ctx: Context, { parts: { book, audio } }: BookRecord) {
  if (!audio || !book) return []
  try {
    const { projects } = ctx.audio.folders()
    if (!existsSync(projects) || existsSync(join(projects, idInKey(audio)))) return []
    const made = (await ctx.audio.recent(500)).filter(({ fromBook }) => fromBook === idInKey(book))
    return made.map(({ id }) => `audio:${id}`)
  } catch {
    return []
  }
}

/** The author that an audiobook names, and its language when the title is of that audiobook alone: it may be translated. */
export function audiobookFacts(ctx: Context, { book, comic, audio }: BookRecord['parts']) {
  const none = { author: '', language: '' }
  if (!audio) return none
  try {
    const project = readProject(join(ctx.audio.folders().projects, idInKey(audio)))
    const language = stringOf(project?.settings?.lang)
    // An audiobook is taken for English where nothing tells its language.
    const isTold = !book && !comic && language !== 'en' && language !== UNKNOWN_LANGUAGE
    return { author: stringOf(project?.author).trim(), language: isTold ? language : '' }
  } catch {
    return none
  }
}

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

/** One that can't be read may be finished. */
export function isOnlyBegun(ctx: Context, key?: string) {
  const project = coverProject(ctx, key)
  return !!project && !project.art && !project.design
}
