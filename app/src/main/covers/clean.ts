// The one clean-up that every cover project passes, when it is read and before it is written.

import { asText } from '../../common/given.ts'
import type { BookRef } from '../../common/records/route.ts'
import { listOf, recordOf } from '../../common/values.ts'
import { GENRES } from '../../shell/covers/genres.ts'
import { cleanDesign } from './clean-design.ts'
import type { ArtEntry, CoverDoc } from './types.ts'
import { number, oneOf, share, text, time } from './value-rules.ts'

/** Artworks that a project keeps. What is one too many is deleted, so it is more than anybody draws for a cover. */
export const MOST_ARTS = 100
const MOST_DESIGNS = 16
const MOST_ALSO = 8
const GENRE_IDS = GENRES.map(({ id }) => id)

export const isCoverId = (id: unknown): id is string => typeof id === 'string' && /^c[a-z0-9]{6,24}$/.test(id)

export const isArtName = (name: unknown): name is string =>
  typeof name === 'string' && /^art-[a-z0-9]{1,16}\.(png|jpg)$/.test(name)

/** The id of a book, a comic or an audiobook. */
export const isThingId = (id: string) => /^[A-Za-z0-9_-]{1,64}$/.test(id)

export const isSameThing = (one: BookRef | null, other: BookRef | null) =>
  !!one && !!other && one.ws === other.ws && one.id === other.id

function cleanLink(value: unknown): BookRef | null {
  const link = recordOf(value)
  const ws = oneOf(link.ws, ['write', 'audio', 'manga'], null)
  const id = asText(link.id)
  return ws && isThingId(id) ? { ws, id, title: text(link.title, 200) } : null
}

export function cleanArt(value: unknown): ArtEntry | null {
  const art = recordOf(value)
  if (!isArtName(art.file)) return null
  return {
    file: art.file,
    w: number(art.w, 1, 20_000, 0),
    h: number(art.h, 1, 20_000, 0),
    prompt: text(art.prompt, 6000),
    seed: number(art.seed, -1, 4_294_967_295, -1),
    model: text(art.model, 120),
    own: !!art.own,
    at: time(art.at),
  }
}

/** The artwork that is named, when the list has it; else the newest. */
export const artInUse = (arts: readonly ArtEntry[], named: unknown) =>
  (arts.find(({ file }) => file === named) ?? arts.at(-1))?.file ?? ''

const cleanList = <Item>(value: unknown, clean: (each: unknown) => Item | null) =>
  listOf(value).flatMap(each => clean(each) ?? [])

/** `id` is the folder's: what the value says of itself doesn't count. */
export function cleanDoc(value: unknown, id: string): CoverDoc {
  const doc = recordOf(value)
  const fit = recordOf(doc.fit)
  const book = cleanLink(doc.book)
  const about = text(doc.about, 3000)
  const arts = cleanList(doc.arts, cleanArt).slice(-MOST_ARTS)
  return {
    v: 1,
    id,
    created: time(doc.created),
    updated: time(doc.updated),
    title: text(doc.title, 200),
    subtitle: text(doc.subtitle, 240),
    author: text(doc.author, 120),
    tagline: text(doc.tagline, 240),
    series: text(doc.series, 120),
    narrator: text(doc.narrator, 120),
    genre: oneOf(doc.genre, GENRE_IDS, book ? 'literary' : 'fantasy'),
    artNote: text(doc.artNote, 1500),
    artIdea: text(doc.artIdea, 600),
    textNote: text(doc.textNote, 600),
    about,
    aboutFrom: about && doc.aboutFrom === 'notes' ? 'notes' : '',
    form: oneOf(doc.form, ['story', 'novella'], ''),
    size: oneOf(doc.size, ['print', 'square'], 'ebook'),
    book,
    also: cleanList(doc.also, cleanLink)
      .filter(link => !isSameThing(link, book))
      .slice(0, MOST_ALSO),
    art: artInUse(arts, doc.art),
    arts,
    design: cleanDesign(doc.design),
    designs: cleanList(doc.designs, cleanDesign).slice(-MOST_DESIGNS),
    turn: number(doc.turn, 0, 100_000, 0),
    fit: { x: share(fit.x, 0.5), y: share(fit.y, 0.5), zoom: number(fit.zoom, 1, 3, 1) },
  }
}
