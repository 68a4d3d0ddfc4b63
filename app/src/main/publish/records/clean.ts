// The book record as it is stored and handed out. A value that breaks its rule falls back: no record is ever refused.

import type {
  ArtEntry,
  BookRecord,
  BuyLink,
  KitItem,
  PartSlot,
  StoreEntry,
  StoreStatus,
} from '../../../common/records/book-record.ts'
import { KEPT } from '../../../common/records/record-lengths.ts'
import { isWrittenIn } from '../../../common/records/written-title.ts'
import { isRecord, listOf, recordOf } from '../../../common/values.ts'
import { roundTo } from '../../../shell/pub-rules/sums.ts'
import {
  asin,
  day,
  flags,
  hexColour,
  httpsUrl,
  isbn,
  line,
  list,
  matching,
  money,
  num,
  one,
  str,
  trimSize,
} from './value-rules.ts'

export const ID = /^r[a-z0-9]{6,24}$/
export const KEY = /^(write|manga|audio|cover):[A-Za-z0-9_-]{1,64}$/

/** Each slot with the workspace that its key must belong to. */
export const SLOTS: readonly (readonly [slot: PartSlot, ws: string])[] = [
  ['book', 'write'],
  ['comic', 'manga'],
  ['audio', 'audio'],
  ['cover', 'cover'],
]

export const STATUS = ['', 'todo', 'ready', 'sent', 'live'] as const
export const AI_USES = ['', 'none', 'assisted', 'generated'] as const
/** The answers about AI that a title starts with, always as "generated". */
const AI_STARTS = ['text', 'images'] as const
/** The first is the default. */
export const ART_KINDS = ['other', 'chapter', 'map', 'cast', 'page'] as const
export const MOST_PICTURES = 240

const LATEST = 9e15
const MOST_COVERS_OFF = 200

export interface KeptRecord extends BookRecord {
  /** Covers that the person took off the title, so that it doesn't take them up again; absent when there are none. */
  coversOff?: string[]
  /** The pages and the typed spine of the text that the title had before this one, and the setting they are true of. */
  otherPrint?: { of: string; as: string; pages: number; spineIn: number }
  /** The suite began it, and nobody has written in it since. */
  begun: boolean
}

type Given = Record<string, unknown>

const ids = (given: Given): BookRecord['ids'] => ({
  isbnEbook: isbn(given.isbnEbook),
  isbnPrint: isbn(given.isbnPrint),
  isbnHard: isbn(given.isbnHard),
  isbnAudio: isbn(given.isbnAudio),
  asin: asin(given.asin),
})

const price = (given: Given): BookRecord['price'] => ({
  ebook: money(given.ebook),
  print: money(given.print),
  hard: money(given.hard),
  audio: money(given.audio),
  currency: matching(given.currency, /^[A-Z]{3}$/, 'USD'),
})

const ai = (given: Given): BookRecord['ai'] => ({
  text: one(given.text, AI_USES),
  images: one(given.images, AI_USES),
  translation: one(given.translation, AI_USES),
  narration: one(given.narration, ['', 'human', 'ai']),
  edited: one(given.edited, ['', 'minimal', 'extensive']),
  note: str(given.note, 600),
  unseen: AI_STARTS.filter(part => given[part] === 'generated' && listOf(given.unseen).includes(part)),
})

const print = (given: Given): BookRecord['print'] => ({
  trim: trimSize(given.trim),
  paper: one(given.paper, ['cream', 'white', 'colour']),
  pages: Math.round(num(given.pages, 2000)),
  finish: one(given.finish, ['matte', 'glossy']),
  binding: one(given.binding, ['paperback', 'hardcover']),
  large: !!given.large,
  printer: one(given.printer, ['kdp', 'ingram', 'bn', 'd2d']),
  spineIn: roundTo(num(given.spineIn, 4), 3),
  largeTrim: trimSize(given.largeTrim),
  reads: one(given.reads, ['', 'ltr', 'rtl']),
  ...(typeof given.counted === 'number' && { counted: Math.round(num(given.counted, 2000)) }),
})

const wrap = (given: Given): BookRecord['wrap'] => ({
  back: str(given.back, KEPT.backWords),
  bio: given.bio !== false,
  barcode: given.barcode !== false,
  spine: given.spine !== false,
  bg: one(given.bg, ['art', 'colour']),
  colour: hexColour(given.colour),
  ink: hexColour(given.ink),
  price: line(given.price, KEPT.backPrice),
})

function parts(given: Given) {
  const kept: BookRecord['parts'] = {}
  for (const [slot, ws] of SLOTS) {
    const key = matching(given[slot], KEY)
    if (key.startsWith(`${ws}:`)) kept[slot] = key
  }
  return kept
}

const storeEntry = (given: Given): StoreEntry => ({
  on: !!given.on,
  status: one(given.status, STATUS),
  url: httpsUrl(given.url),
  date: day(given.date),
  notes: str(given.notes, KEPT.storeNotes),
  done: flags(given.done, 80),
})

const storeIds = (given: Given) =>
  Object.keys(given)
    .filter(id => /^[a-z0-9][a-z0-9-]{1,39}$/.test(id))
    .slice(0, 60)

const stores = (given: Given) => Object.fromEntries(storeIds(given).map(id => [id, storeEntry(recordOf(given[id]))]))

function link(entry: unknown): BuyLink | null {
  const given = recordOf(entry)
  const url = httpsUrl(given.url)
  const store = line(given.store, 30).toLowerCase()
  return url ? { store: store.replace(/[^a-z0-9-]/g, ''), label: line(given.label, 40), url } : null
}

const launch = (given: Given): BookRecord['launch'] => ({ date: day(given.date), done: flags(given.done, 120) })

function kitItem(entry: unknown): KitItem | null {
  const given = recordOf(entry)
  const kind = matching(given.kind, /^[a-z][a-z0-9-]{1,30}$/)
  const text = str(given.text, KEPT.kitPiece).trim()
  return kind && text ? { kind, text, at: num(given.at, LATEST) } : null
}

const kit = (given: Given): BookRecord['kit'] => ({
  at: num(given.at, LATEST),
  hooks: list(given.hooks, 12, hook => str(hook, 400).trim()),
  contact: line(given.contact, KEPT.contact),
  items: list(given.items, 40, kitItem),
})

const LANGUAGE = /^[a-z]{2,3}(-[A-Za-z]{2,4})?$/

const manuscript = (given: Given): BookRecord['manuscript'] => ({
  file: str(given.file, 1000),
  name: line(given.name, 200),
  language: matching(given.language, LANGUAGE) || undefined,
})

const front = (given: Given): BookRecord['front'] => ({
  dedication: str(given.dedication, KEPT.dedication),
  reviewAsk: str(given.reviewAsk, KEPT.reviewAsk),
  alsoBy: str(given.alsoBy, 1200),
  recto: given.recto !== false,
  curly: given.curly !== false,
})

function artEntry(entry: unknown): ArtEntry | null {
  const given = recordOf(entry)
  const id = matching(given.id, /^a[a-z0-9]{5,20}$/)
  const file = matching(given.file, /^[a-z0-9][a-z0-9._-]{0,80}\.(png|jpg)$/i)
  if (!id || !file) return null
  const away = matching(given.away, /^\w{1,40}$/)
  return {
    id,
    kind: one(given.kind, ART_KINDS),
    chapter: Math.round(num(given.chapter, 2000)),
    ...(away && { away }),
    title: line(given.title, KEPT.pictureTitle),
    alt: line(given.alt, KEPT.pictureAlt),
    text: str(given.text, KEPT.pictureText),
    prompt: str(given.prompt, KEPT.picturePrompt),
    model: line(given.model, 80),
    modelName: line(given.modelName, 120),
    file,
    own: !!given.own,
    at: num(given.at, LATEST),
  }
}

const picture = (given: Given): BookRecord['picture'] => ({
  on: !!given.on,
  layout: one(given.layout, ['under', 'full']),
  trim: trimSize(given.trim, '8.5x8.5'),
  style: line(given.style, 200),
})

const otherPrint = (given: Given): KeptRecord['otherPrint'] => ({
  of: str(given.of, 1000),
  as: str(given.as, 1000),
  pages: print(given).pages,
  spineIn: print(given).spineIn,
})

const rights = (given: Given): BookRecord['rights'] => ({
  notes: str(given.notes, KEPT.rightsNotes),
  registered: !!given.registered,
  done: flags(given.done, 40),
  models: list(given.models, 16, model => matching(model, /^[a-z0-9][a-z0-9.:_-]{1,60}$/i)),
})

const head = (given: Given, id: string, now = Date.now()) => ({
  id,
  updated: num(given.updated, LATEST, now),
  title: line(given.title, KEPT.title),
  subtitle: line(given.subtitle, KEPT.subtitle),
  series: line(given.series, KEPT.series),
  seriesNo: num(given.seriesNo, 999),
  author: line(given.author, KEPT.author),
  ids: ids(recordOf(given.ids)),
  parts: parts(recordOf(given.parts)),
})

/** As much of a record as the lists of all titles need: the whole of it takes twice as long to read. */
export interface Outline extends Pick<BookRecord, keyof ReturnType<typeof head>> {
  /** How many stores are switched on, and how many of those have it on sale or were sent it. */
  stores: number
  live: number
  sent: number
  /** YYYY-MM-DD or ''. */
  launch: string
  described: boolean
  /** Somebody has written in it; the suite only began the others. */
  written: boolean
}

export function outline(stored: unknown, id: string): Outline {
  const given = recordOf(stored)
  const stores = recordOf(given.stores)
  const on = storeIds(stores).flatMap(store => {
    const { on, status } = recordOf(stores[store])
    return on ? [status] : []
  })
  const count = (wanted: StoreStatus) => on.filter(status => status === wanted).length
  return {
    ...head(given, id),
    stores: on.length,
    live: count('live'),
    sent: count('sent'),
    launch: day(recordOf(given.launch).date),
    described: str(given.blurb, KEPT.blurb) !== '',
    written: isWrittenIn(given),
  }
}

/** Whatever `stored` says of its version and id, the record is of version 1 and has this id. */
export function clean(stored: unknown, id: string): KeptRecord {
  const given = recordOf(stored)
  const now = Date.now()
  const coversOff = list(given.coversOff, MOST_COVERS_OFF, key => matching(key, KEY))
  const { updated, title, subtitle, series, seriesNo, author, ids, parts } = head(given, id, now)
  return {
    v: 1,
    id,
    created: num(given.created, LATEST, now),
    updated,
    title,
    subtitle,
    series,
    seriesNo,
    author,
    bio: str(given.bio, KEPT.bio),
    bioNotes: str(given.bioNotes, KEPT.bioNotes),
    tagline: line(given.tagline, KEPT.tagline),
    short: str(given.short, KEPT.short),
    blurb: str(given.blurb, KEPT.blurb),
    premise: str(given.premise, KEPT.premise),
    genre: line(given.genre, KEPT.genre),
    keywords: list(given.keywords, 14, keyword => line(keyword, KEPT.keyword)),
    categories: list(given.categories, 6, heading => line(heading, KEPT.category)),
    audience: one(given.audience, ['', 'children', 'middle', 'ya', 'adult']),
    ageMin: num(given.ageMin, 18),
    ageMax: num(given.ageMax, 18),
    language: matching(given.language, LANGUAGE, 'en'),
    adult: !!given.adult,
    publisher: line(given.publisher, KEPT.publisher),
    copyrightHolder: line(given.copyrightHolder, KEPT.copyrightHolder),
    copyrightYear: num(given.copyrightYear, 2200),
    edition: line(given.edition, KEPT.edition),
    narrator: line(given.narrator, KEPT.narrator),
    ids,
    price: price(recordOf(given.price)),
    ai: ai(recordOf(given.ai)),
    print: print(recordOf(given.print)),
    wrap: wrap(recordOf(given.wrap)),
    parts,
    stores: stores(recordOf(given.stores)),
    links: list(given.links, 16, link),
    launch: launch(recordOf(given.launch)),
    kit: kit(recordOf(given.kit)),
    manuscript: manuscript(recordOf(given.manuscript)),
    front: front(recordOf(given.front)),
    art: list(given.art, MOST_PICTURES, artEntry),
    picture: picture(recordOf(given.picture)),
    rights: rights(recordOf(given.rights)),
    notes: str(given.notes, 4000),
    ...(coversOff.length > 0 && { coversOff }),
    ...(isRecord(given.otherPrint) && { otherPrint: otherPrint(given.otherPrint) }),
    begun: !isWrittenIn(given),
  }
}
