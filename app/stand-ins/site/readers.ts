// The accounts service's Readers: each shared page and what it offers, passes with their notes, and followers. It sends
// no mail, so whoever asks for news counts as confirmed at once.

import { isRecord, listOf } from '../../src/common/values.ts'
import { API, answer, refuse, withAccount } from './accounts.ts'
import { type Ask, escapeHtml, type Json, page, type Routes } from './http.ts'
import type { Person } from './people.ts'
import type { Services } from './services.ts'
import { chaptersHtml, GONE, lastPart, NO_ROUTE, newToken, type Shared, shelves } from './shelf.ts'

/**
 * The owner isn't stored on a row; it is looked up through `item` each time, so a row whose item
 * is gone from the shelf belongs to nobody. Ids come from one counter, `last`, shared by all four
 * lists.
 */
interface Row extends Json {
  id: number
  item: number
}

/**
 * `expires` is an ISO time, or '' for a pass that never ends.
 */
interface Pass extends Row {
  token: string
  expires: string
  opened: number
}

/** Plain data: a test may change it. `off` makes it a service without Readers. */
export const readership = ({ store }: Pick<Services, 'store'>) =>
  store('readers', () => ({
    off: false,
    last: 0,
    pages: [] as Row[],
    passes: [] as Pass[],
    feedback: [] as Row[],
    followers: [] as Row[],
  }))

/**
 * `passes` is counted per person over all their items, with revoked and ended passes included
 * until they are deleted.
 */
const LIMITS = { passes: 40, links: 12 }
const NO_SUCH = refuse('That is not there any more.', 404, { field: 'id' })

/**
 * ISO times in UTC sort as text in the order of time, which lets `hasEnded` compare strings.
 */
const timeIn = (days = 0) => new Date(Date.now() + days * 86_400_000).toISOString()
/**
 * 7 or '7' ends a week from now; 0, a negative number, a missing value or a word gives '', which
 * is no end.
 */
const endIn = (days: unknown) => (Number(days) > 0 ? timeIn(Number(days)) : '')
/**
 * The test for '' has to be there, since '' sorts before every date and an endless pass would
 * count as ended.
 */
const hasEnded = ({ expires }: Pass) => expires !== '' && expires < timeIn()
/**
 * `url` and `ended` are worked out for each answer and not stored, so they fit the origin asked
 * and the present moment.
 */
const passOut = (pass: Pass, { url }: Ask) => ({
  ...pass,
  url: `${url.origin}/r/p/${pass.token}`,
  ended: hasEnded(pass),
})

export function readers(services: Services): Routes {
  const held = readership(services)
  const shelf = shelves(services)
  const signedIn = withAccount(services.people)
  // `off` is read at each request, so a test can switch it while the server runs. The public pages
  // under /s and /r don't pass through here.
  const offered: typeof signedIn = work => ask => (held.off ? NO_ROUTE : signedIn(work)(ask))
  // The comparison is strict: an item sent as '5' doesn't match the id 5.
  const owns = (person: Person, item: unknown) => shelf.items.some(one => one.id === item && one.owner === person.id)
  // Gives a new array, so the overview may reverse its feedback without turning the stored list
  // round.
  const own = <One extends Row>(rows: One[], person: Person) => rows.filter(({ item }) => owns(person, item))
  // Searches the person's own rows only, so somebody else's id is answered just like one that
  // doesn't exist.
  const named = <One extends Row>(rows: One[], person: Person, ask: Ask) =>
    own(rows, person).find(({ id }) => id === Number(lastPart(ask)))

  // The DELETE routes take their list once, when the routes are made. Change these lists in place:
  // a new array put in `held` would not be the one they remove from.
  const removing = (rows: Row[]) =>
    offered((person, ask) => {
      const row = named(rows, person, ask)
      if (row) rows.splice(rows.indexOf(row), 1)
      return row ? answer({ ok: true }) : NO_SUCH
    })

  // Gives the pass with its item, or undefined. An unknown, revoked or ended pass looks the same
  // to the callers, which answer GONE.
  function openPass(ask: Ask) {
    const pass = held.passes.find(one => one.token === lastPart(ask) && !one.revoked && !hasEnded(one))
    const item = shelf.items.find(({ id }) => id === pass?.item)
    return pass && item && { pass, item }
  }

  function sharedPage(item: Shared) {
    const { token, title, blurb, adult, link, cover, audio } = item
    // Undefined until the page is first saved; the item then shows without gate, shop links or
    // follow form.
    const offers = held.pages.find(one => one.item === item.id)
    const isGated = offers?.gate === 'email'
    const direct = isRecord(offers?.direct) ? [{ label: 'Buy it from the author', url: offers.direct.url }] : []
    const places = [...(link ? [{ label: 'All of it', url: link }] : []), ...direct, ...listOf(offers?.links)]
    // Drops the `false` that saving a page leaves in place of a link that is no record.
    const links = places.filter(isRecord).map(({ label, url }) => {
      return `<li><a href="${escapeHtml(String(url))}">${escapeHtml(String(label))}</a></li>`
    })
    // With the gate on, a book of three chapters shows only its first. The shortened list sits in
    // a copy, so the shelf keeps all three.
    return `<main><p>A stand-in for the shared page.</p><h1>${escapeHtml(title)}</h1><p>${escapeHtml(blurb)}</p>
${adult ? '<p>For adults: the real page asks for your age first.</p>' : ''}
${cover && `<img src="/s/${token}/cover" alt="" height="320">`}
${audio && `<audio controls src="/s/${token}/listen"></audio>`}
<ul>${links.join('')}</ul>
${chaptersHtml(isGated ? { ...item, chapters: item.chapters.slice(0, 1) } : item)}
${isGated ? '<p>The rest opens for a confirmed email address.</p>' : ''}
${offers?.follow ? `<form method="post" action="/r/follow/${token}"><input name="email" aria-label="Email"><button>Send me news</button></form>` : ''}</main>`
  }

  // An exact path wins over one that ends in `*`, so a POST to passes makes one and a POST to
  // passes/12 changes number 12.
  return {
    [`GET ${API}/readers`]: offered((person, ask) =>
      answer({
        ok: true,
        pages: own(held.pages, person),
        passes: own(held.passes, person).map(pass => passOut(pass, ask)),
        feedback: own(held.feedback, person).reverse(),
        followers: { confirmed: own(held.followers, person).length, pending: 0 },
        limits: LIMITS,
      }),
    ),
    [`POST ${API}/readers/page`]: offered((person, { fields: { item, links, direct, ...more } }) => {
      if (!owns(person, item)) return NO_SUCH
      // The row is made at the first save, which is why the lookup after it can't fail.
      if (!held.pages.some(one => one.item === item))
        held.pages.push({ id: ++held.last, item: Number(item), links: [] })
      const offers = Object.assign(held.pages.find(one => one.item === item)!, more)
      // A link arrives with `store` and is shown by `label`, so the name is copied over. An empty
      // list clears the links; leaving the field out keeps them.
      if (links) offers.links = listOf(links).map(link => isRecord(link) && { ...link, label: link.store })
      // Left out, it stays as it was; empty or null removes it.
      if (direct !== undefined) offers.direct = direct ? { url: direct, host: new URL(String(direct)).host } : null
      return answer({ ok: true, page: offers })
    }),
    [`POST ${API}/readers/passes`]: offered((person, ask) => {
      const { item, name, role, days } = ask.fields
      if (!owns(person, item)) return NO_SUCH
      // With 39 passes the fortieth is made; with 40 the next is refused.
      if (own(held.passes, person).length >= LIMITS.passes) return refuse('You have as many links as you can have.')
      const fresh = { token: newToken(), opened: 0, revoked: false, created: timeIn(), expires: endIn(days) }
      const pass = { id: ++held.last, item: Number(item), name, role, ...fresh }
      held.passes.push(pass)
      return answer({ ok: true, pass: passOut(pass, ask) })
    }),
    [`POST ${API}/readers/passes/*`]: offered((person, ask) => {
      const pass = named(held.passes, person, ask)
      if (!pass) return NO_SUCH
      const { days, ...more } = ask.fields
      // Without `days` the end stays, as Object.assign skips `false`. With 7 it moves to a week
      // from now, not from the old end, and 0 takes it away.
      Object.assign(pass, more, days !== undefined && { expires: endIn(days) })
      return answer({ ok: true, pass: passOut(pass, ask) })
    }),
    [`POST ${API}/readers/feedback/*`]: offered((person, ask) => {
      const note = named(held.feedback, person, ask)
      if (note) note.read = ask.fields.read
      return note ? answer({ ok: true }) : NO_SUCH
    }),
    [`GET ${API}/readers/followers`]: offered(person => answer({ ok: true, followers: own(held.followers, person) })),
    [`DELETE ${API}/readers/passes/*`]: removing(held.passes),
    [`DELETE ${API}/readers/feedback/*`]: removing(held.feedback),
    [`DELETE ${API}/readers/followers/*`]: removing(held.followers),

    'GET /s/*'({ url }) {
      // '/s/abc/cover' splits into '', 's', 'abc' and 'cover', hence the two skipped places.
      const [, , token, part] = url.pathname.split('/')
      const item = shelf.items.find(one => one.token === token && !one.removed)
      if (!item) return GONE
      const file = (type: string, base64: string) =>
        base64 ? { headers: { 'Content-Type': type }, body: Buffer.from(base64, 'base64') } : GONE
      if (part) return part === 'cover' ? file('image/jpeg', item.cover) : file('audio/mp4', item.audio)
      // Counted after the files have returned, so the cover and the sound of a page don't add
      // views of their own.
      item.views++
      return page(item.title, sharedPage(item))
    },
    'GET /r/p/*'(ask) {
      const { pass, item } = openPass(ask) ?? {}
      if (!pass || !item) return GONE
      Object.assign(pass, { opened: pass.opened + 1, last: timeIn() })
      // The form names no action, so it posts to the address of the pass itself, which the next
      // route takes.
      const form =
        '<form method="post"><textarea name="text" aria-label="What you think"></textarea><button>Send</button></form>'
      return page(item.title, `<main><h1>${escapeHtml(item.title)}</h1>${chaptersHtml(item)}${form}</main>`)
    },
    'POST /r/p/*'(ask) {
      const { pass } = openPass(ask) ?? {}
      if (!pass) return GONE
      // Name and role are copied, so a note still says who wrote it after its pass is renamed or
      // deleted.
      const from = { item: pass.item, pass: pass.id, from: pass.name, role: pass.role }
      // The reader's fields come first, so that none of them can replace the item, the pass, the
      // id or the read mark.
      held.feedback.push({ ...ask.fields, ...from, id: ++held.last, created: timeIn(), read: false })
      return page('Sent', '<h1>Thank you</h1>')
    },
    'POST /r/follow/*'(ask) {
      const item = shelf.items.find(({ token }) => token === lastPart(ask))
      if (!item || !held.pages.some(one => one.item === item.id && one.follow)) return GONE
      const times = { created: timeIn(), confirmed: timeIn() }
      // The whole address is stored and later compared whole, so it matches only on the origin
      // where the person signed up.
      const stop = `${ask.url.origin}/r/u/${newToken()}`
      held.followers.push({ id: ++held.last, item: item.id, email: ask.fields.email, ...times, stop })
      return page('On the list', '<h1>You are on the list</h1>')
    },
    'GET /r/u/*'({ url }) {
      const at = held.followers.findIndex(({ stop }) => stop === url.href)
      // Without the check, an address that matches nobody would give -1, and splice would remove
      // the last follower.
      if (at >= 0) held.followers.splice(at, 1)
      return page('Off the list', '<h1>You are off the list</h1>')
    },
  }
}
