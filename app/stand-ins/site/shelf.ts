// The accounts service's shelf: what people share, and their public pages. Each thing's own page is in `readers.ts`.

import { randomBytes } from 'node:crypto'
import { API, answer, refuse, withAccount } from './accounts.ts'
import { type Answer, type Ask, escapeHtml, page, type Routes } from './http.ts'
import type { Person } from './people.ts'
import type { Services } from './services.ts'

/**
 * A later post finds the item again by `owner` and `ref`; `token` goes into its addresses, and
 * `id` is what a delete names.
 */
export interface Shared {
  id: number
  owner: Person['id']
  token: string
  kind: string
  ref: string
  title: string
  blurb: string
  visibility: string
  adult: boolean
  link: string
  views: number
  /** Taken down by the service. */
  removed: boolean
  /** Both in base64. */
  cover: string
  audio: string
  chapters: { title: string; text: string }[]
}

interface Profile {
  handle: string
  name: string
  bio: string
  public: boolean
}

/** Plain data: a test may change it. `off` makes it a service without a shelf. */
export const shelves = ({ store }: Pick<Services, 'store'>) =>
  store('shelves', () => ({ off: false, last: 0, items: [] as Shared[], profiles: {} as Record<string, Profile> }))

export const NO_ROUTE = answer({ code: 'rest_no_route', message: 'No route was found.' }, 404)
/**
 * Given both for an unknown handle and for a profile that is not public, so a visitor can't tell
 * which it was.
 */
export const GONE: Answer = { ...page('Not shared', '<h1>This page is not shared</h1>'), status: 404 }
export const newToken = () => randomBytes(15).toString('base64url')
export const lastPart = ({ url }: Ask) => url.pathname.split('/').at(-1)!

const KB = 1024
const JPEG = 'data:image/jpeg;base64,'

/**
 * Escaping comes first, or the paragraph tags put in for empty lines would be escaped too. A
 * single line break stays as it is.
 */
export const chaptersHtml = ({ chapters }: Shared) =>
  chapters
    .map(({ title, text }) => `<h2>${escapeHtml(title)}</h2><p>${escapeHtml(text).replaceAll('\n\n', '</p><p>')}</p>`)
    .join('')

/**
 * The named fields are held back and the others go out as they are, so a field added to Shared is
 * sent unless it is named here too.
 */
const itemOut = ({ owner, token, cover, audio, chapters, ...said }: Shared, { url: { origin } }: Ask) => ({
  ...said,
  url: `${origin}/s/${token}`,
  cover_url: cover && `${origin}/s/${token}/cover`,
  audio_url: audio && `${origin}/s/${token}/listen`,
  has_body: chapters.length > 0,
})

/**
 * Gives the first fault as a field and a message, or null. It runs before liveItem, so a refused
 * post neither makes nor changes an item.
 */
function faultIn({ kind, title, cover, audio, body }: Ask['fields']) {
  const size = (base64: unknown) => Buffer.byteLength(String(base64 ?? ''), 'base64')
  if (!['book', 'comic', 'audiobook', 'cover'].includes(String(kind))) return ['kind', 'That can’t go on a shelf.']
  if (typeof title !== 'string' || !title || [...title].length > 140) return ['title', 'Give it a shorter title.']
  if (cover !== undefined && !String(cover).startsWith(JPEG)) return ['cover', 'The picture must be a JPEG.']
  if (size(cover) > 900 * KB) return ['cover', 'The picture is too large.']
  if (size(audio) > 2.5 * KB * KB) return ['audio', 'The listen is too long.']
  return Buffer.byteLength(JSON.stringify(body ?? '')) > 3 * KB * KB ? ['body', 'The book is too long.'] : null
}

export function shelf(services: Services): Routes {
  const held = shelves(services)
  const signedIn = withAccount(services.people)
  // `off` is read on each request, so a test can switch it at any time, and before the sign-in, so
  // the answer is 404 with or without an account.
  const offered: typeof signedIn = work => ask => (held.off ? NO_ROUTE : signedIn(work)(ask))
  // Made on first use and kept. Callers get the stored object itself, which the handle check
  // compares by identity and the profile route writes to.
  const profileOf = ({ id }: Person) => (held.profiles[id] ??= { handle: '', name: '', bio: '', public: false })
  const profileOut = (profile: Profile, { url }: Ask) => ({
    ...profile,
    url: profile.handle && `${url.origin}/u/${profile.handle}`,
  })

  // A second post with the same `ref` gets the same item, with its id, token and views. A removed
  // one is passed over, so its `ref` starts a new item with a new address.
  function liveItem({ id: owner }: Person, ref: string) {
    const found = held.items.find(item => item.owner === owner && item.ref === ref && !item.removed)
    if (found) return found
    const words = { kind: '', title: '', blurb: '', visibility: 'link', adult: false, link: '' }
    const contents = { cover: '', audio: '', chapters: [] }
    const item: Shared = {
      id: ++held.last,
      owner,
      token: newToken(),
      ref,
      views: 0,
      removed: false,
      ...words,
      ...contents,
    }
    held.items.push(item)
    return item
  }

  return {
    [`GET ${API}/shelf`]: offered((person, ask) =>
      answer({
        ok: true,
        profile: profileOut(profileOf(person), ask),
        items: held.items.filter(item => item.owner === person.id).map(item => itemOut(item, ask)),
      }),
    ),
    [`POST ${API}/shelf/items`]: offered((person, ask) => {
      const [field, error] = faultIn(ask.fields) ?? []
      if (error) return refuse(error, 400, { field })
      const { kind, ref, title, blurb, visibility, adult, link, cover, audio, body } = ask.fields
      // These five are replaced by each post, sent or not; link, cover, audio and body below keep
      // their old value when left out.
      const item = Object.assign(liveItem(person, String(ref)), { kind, title, blurb, visibility, adult })
      if (link !== undefined) item.link = String(link)
      if (cover !== undefined) item.cover = String(cover).slice(JPEG.length)
      if (audio !== undefined) item.audio = String(audio ?? '')
      // Null empties the chapters, while leaving `body` out keeps them.
      if (body !== undefined) item.chapters = (body as Pick<Shared, 'chapters'> | null)?.chapters ?? []
      return answer({ ok: true, item: itemOut(item, ask) })
    }),
    [`DELETE ${API}/shelf/items/*`]: offered((person, ask) => {
      // Another person's item gives the same 404 as an unknown id.
      const at = held.items.findIndex(item => item.owner === person.id && item.id === Number(lastPart(ask)))
      if (at < 0) return refuse('No such item.', 404, { field: 'id' })
      held.items.splice(at, 1)
      return answer({ ok: true })
    }),
    [`POST ${API}/shelf/profile`]: offered((person, ask) => {
      const own = profileOf(person)
      // Stored values fill in what was not sent, so a post with just a `bio` keeps the handle.
      const { handle, name, bio, public: open } = { ...own, ...ask.fields }
      // One character, 1 to 28 more and a last one make 3 to 30, with no hyphen at either end. A
      // private profile may do without a handle.
      if ((handle || open) && !/^[a-z0-9][a-z0-9-]{1,28}[a-z0-9]$/.test(handle)) {
        return refuse('Choose an address of 3 to 30 letters, digits and hyphens.', 400, { field: 'handle' })
      }
      // `own` is left out, so a person can save the handle they already have.
      if (handle && Object.values(held.profiles).some(other => other !== own && other.handle === handle)) {
        return refuse('Somebody has that address already.', 409, { field: 'handle' })
      }
      return answer({ ok: true, profile: profileOut(Object.assign(own, { handle, name, bio, public: open }), ask) })
    }),

    'GET /u/*'(ask) {
      const [owner, profile] = Object.entries(held.profiles).find(([, one]) => one.handle === lastPart(ask)) ?? []
      if (!profile?.public) return GONE
      const links = held.items
        .filter(item => String(item.owner) === owner && item.visibility === 'public' && !item.removed)
        .map(({ token, title }) => `<li><a href="/s/${token}">${escapeHtml(title)}</a></li>`)
      const name = profile.name || profile.handle
      return page(
        name,
        `<main><h1>${escapeHtml(name)}</h1><p>${escapeHtml(profile.bio)}</p><ul>${links.join('')}</ul></main>`,
      )
    },
  }
}
