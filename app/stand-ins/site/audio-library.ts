// The studio site's audio endpoint: the person's written books to be read aloud, and the library that keeps their
// audiobooks, voices and listening links. Only the suite's app token opens it. Sound is kept for one run only.

import { randomBytes } from 'node:crypto'
import { words } from '../../src/audio/book/speech/segment.ts'
import { shelf } from './books.ts'
import { type Answer, type Ask, escapeHtml, type Json, json, page, type Routes } from './http.ts'
import type { Person } from './people.ts'
import type { Services } from './services.ts'

export interface KeptBook {
  owner: number
  pid: string
  title: string
  author: string
  updated: number
  data: string
  /** Of its listening link, or ''. */
  token: string
  isPublic: boolean
}

interface KeptVoice {
  owner: number
  key: string
  card: unknown
  wav: string
}

type Action = (person: Person, ask: Ask) => Answer

/** What the library holds; a test may change its limits. */
export const audioShelf = ({ store }: Pick<Services, 'store'>) =>
  store('audio', () => ({
    books: [] as KeptBook[],
    voices: [] as KeptVoice[],
    partMax: 6 * 1024 * 1024,
    audioLimit: 2 * 1024 ** 3,
  }))

const done = (more: Json = {}) => json({ success: true, ...more })
const refuse = (status: number, code: string, error: string) =>
  json({ success: false, error, error_code: code }, status)
const malformed = (what: string) => refuse(400, 'bad_request', `The request’s ${what} is not as it should be.`)

const isKey = (value: unknown): value is string => typeof value === 'string' && /^[a-z\d]{1,64}$/i.test(value)
const isGzip = (bytes: Buffer) => bytes[0] === 0x1f && bytes[1] === 0x8b

function writtenBooks(services: Services): Record<string, Action> {
  const own = shelf(services)
  return {
    'GET me': person => done({ name: person.name, email: person.email, text_books: own.of(person).length }),
    'GET books': person =>
      done({
        books: own.of(person).map(({ id, title, updated, chapters }) => {
          const written = chapters.filter(({ content }) => content.trim())
          return {
            id,
            title,
            chapters: written.length,
            words: written.reduce((sum, { content }) => sum + words(content), 0),
            updated: new Date(updated).toISOString().slice(0, 19).replace('T', ' '),
            first: written.at(0)?.chapter_number ?? 0,
            last: written.at(-1)?.chapter_number ?? 0,
          }
        }),
      }),
    'GET book'(person, { url: { searchParams: query } }) {
      const book = own.of(person).find(({ id }) => String(id) === query.get('id'))
      if (!book) return refuse(404, 'not_found', 'This book was not found.')
      const [from, to] = [Number(query.get('from')), Number(query.get('to')) || Number.POSITIVE_INFINITY]
      const chapters = book.chapters
        .map(({ chapter_number, title, content }) => ({ n: chapter_number, title, text: content }))
        .filter(({ n }) => n >= from && n <= to)
      return done({ title: book.title, author: person.name, chapters, tone: null })
    },
  }
}

export function audioLibrary(services: Services): Routes {
  const held = audioShelf(services)
  const sounds = new Map<KeptBook, Buffer>()
  const uploads = new Map<KeptBook, { bytes: number; parts: Buffer[] }>()

  const booksOf = (person: Person) => held.books.filter(({ owner }) => owner === person.id)
  const voicesOf = (person: Person) => held.voices.filter(({ owner }) => owner === person.id)
  const used = (books: KeptBook[]) => books.reduce((sum, book) => sum + (sounds.get(book)?.length ?? 0), 0)
  const linkOf = (book: KeptBook, { url }: Ask) => book.token && `${url.origin}/audiobook.php?t=${book.token}`

  const ofBook =
    (work: (book: KeptBook, ask: Ask, person: Person) => Answer): Action =>
    (person, ask) => {
      const pid = ask.url.searchParams.get('pid') ?? ask.fields.pid
      const book = booksOf(person).find(one => one.pid === pid)
      return book ? work(book, ask, person) : refuse(404, 'not_found', 'That book isn’t in your library.')
    }

  function unshare(book: KeptBook) {
    Object.assign(book, { token: '', isPublic: false })
    return done()
  }

  const actions: Record<string, Action> = {
    ...writtenBooks(services),
    'GET lib_list': (person, ask) =>
      done({
        books: booksOf(person).map(book => ({
          pid: book.pid,
          title: book.title,
          author: book.author,
          updated: book.updated,
          audio_bytes: used([book]),
          share_url: linkOf(book, ask),
          share_public: book.isPublic,
        })),
        usage: { audio: used(booksOf(person)), voices: voicesOf(person).length },
        limits: { audio: held.audioLimit },
      }),
    'POST lib_save'(person, { fields: { pid, title, author, updated, data } }) {
      if (!isKey(pid) || typeof title !== 'string' || typeof author !== 'string' || typeof updated !== 'number')
        return malformed('book')
      if (typeof data !== 'string' || !isGzip(Buffer.from(data, 'base64'))) return malformed('copy')
      const known = booksOf(person).find(book => book.pid === pid)
      if (known) Object.assign(known, { title, author, updated, data })
      else held.books.push({ owner: person.id, pid, title, author, updated, data, token: '', isPublic: false })
      return done()
    },
    'GET lib_get': ofBook(({ data }) => done({ data })),
    'POST lib_delete': ofBook(book => {
      held.books = held.books.filter(other => other !== book)
      sounds.delete(book)
      return done()
    }),
    'POST voice_save'(person, { fields: { key, card, wav } }) {
      if (!isKey(key) || !card || typeof wav !== 'string') return malformed('voice')
      held.voices = held.voices.filter(voice => voice.owner !== person.id || voice.key !== key)
      held.voices.push({ owner: person.id, key, card, wav })
      return done()
    },
    'GET voice_get'(person, { url }) {
      const voice = voicesOf(person).find(({ key }) => key === url.searchParams.get('key'))
      if (!voice) return refuse(404, 'not_found', 'That voice isn’t in your library.')
      return done({ card: voice.card, wav: voice.wav })
    },
    'POST audio_begin': ofBook((book, { fields: { bytes, secs } }, person) => {
      if (!Number.isInteger(bytes) || !Number.isInteger(secs)) return malformed('size or length')
      if (used(booksOf(person)) - used([book]) + Number(bytes) > held.audioLimit)
        return refuse(413, 'quota', 'Your library has no room for this audiobook.')
      uploads.set(book, { bytes: Number(bytes), parts: [] })
      return done({ part_max: held.partMax })
    }),
    'POST audio_part': ofBook((book, { url, headers, body }) => {
      const parts = uploads.get(book)?.parts
      const n = Number(url.searchParams.get('n') ?? Number.NaN)
      // The last part may come again.
      if (!parts || (n !== parts.length && n !== parts.length - 1)) return malformed('part number')
      if (headers['content-type'] !== 'application/octet-stream') return malformed('content type')
      if (body.length > held.partMax) return refuse(413, 'too_large', 'That part is too large.')
      parts[n] = body
      return done()
    }),
    'POST audio_end': ofBook(book => {
      const upload = uploads.get(book)
      const sound = Buffer.concat(upload?.parts ?? [])
      if (sound.length !== upload?.bytes) return refuse(400, 'incomplete', 'The upload is not whole. Try again.')
      uploads.delete(book)
      sounds.set(book, sound)
      return done()
    }),
    'POST audio_timings': ofBook((_book, { body }) => (isGzip(body) ? done() : malformed('timings'))),
    'POST audio_delete': ofBook(book => {
      sounds.delete(book)
      return unshare(book)
    }),
    'POST share': ofBook((book, ask) => {
      if (typeof ask.fields.public !== 'boolean') return malformed('choice of who may listen')
      if (!sounds.has(book)) return refuse(409, 'no_audio', 'This stand-in forgets sound when it ends. Export again.')
      book.token ||= randomBytes(12).toString('hex')
      book.isPublic = ask.fields.public
      return done({ url: linkOf(book, ask) })
    }),
    'POST unshare': ofBook(unshare),
  }

  function byAction(ask: Ask) {
    const person = !ask.cookies.size && services.people.byAppToken(ask.bearer)
    if (!person) return refuse(401, 'signin', 'Sign in again.')
    const name = `${ask.method} ${ask.url.searchParams.get('action')}`
    return Object.hasOwn(actions, name) ? actions[name](person, ask) : refuse(400, 'bad_action', 'Unknown action.')
  }

  function listen({ url: { searchParams: query } }: Ask): Answer {
    const book = held.books.find(({ token }) => token && token === query.get('t'))
    const sound = book && sounds.get(book)
    if (!book || !sound) return { ...page('Not found', '<h1>This link leads nowhere any more</h1>'), status: 404 }
    if (query.has('sound')) return { headers: { 'Content-Type': 'audio/mp4' }, body: sound }
    const player = `<audio controls src="?t=${book.token}&amp;sound"></audio>`
    return page(book.title, `<h1>${escapeHtml(book.title)}</h1>${player}<p>A stand-in for the listening page.</p>`)
  }

  return {
    'GET /api/desktop-audio.php': byAction,
    'POST /api/desktop-audio.php': byAction,
    'GET /audiobook.php': listen,
  }
}
