// Everything that the service sends is shaped before a window sees it.

import { isRecord, listOf, recordOf } from '../../common/values.ts'
import { parse } from '../core/link-policy.ts'
import { count, cut, serviceAddress } from '../core/service-answers.ts'
import type { Json } from '../core/service-calls.ts'
import type { Follower, Note, Pass, ReadersPage, ReadersState, Role } from './types.ts'

const PLAIN_EMAIL = /^[^\s@,;"<>]+@[^\s@,;"<>]+\.[^\s@,;"<>]+$/
const STOP = /^(?:https:\/\/[a-z0-9.-]+|https?:\/\/(?:localhost|127\.0\.0\.1)(?::\d{1,5})?)\/r\/u\/[\w-]{16,80}$/

/** An https address without a user name or password, else ''. */
export function secureAddress(value: unknown) {
  const url = typeof value === 'string' ? parse(value) : null
  return url?.protocol === 'https:' && !url.username && !url.password ? url.href : ''
}

export const roleOf = (role: unknown): Role => (role === 'editor' ? 'editor' : 'reader')

const first = (list: unknown, most?: number) => listOf(list).slice(0, most).filter(isRecord)

export function pageOut(page: Json): ReadersPage {
  const direct = recordOf(page.direct)
  const checkout = secureAddress(direct.url)
  return {
    item: count(page.item),
    links: first(page.links, 16)
      .map(link => ({ store: cut(link.store, 30), label: cut(link.label, 40), url: secureAddress(link.url) }))
      .filter(link => link.url),
    direct: checkout ? { url: checkout, host: cut(direct.host, 80) } : null,
    follow: !!page.follow,
    gate: page.gate === 'email' ? 'email' : '',
  }
}

export const passOut = (pass: Json): Pass => ({
  id: count(pass.id),
  item: count(pass.item),
  name: cut(pass.name, 60),
  role: roleOf(pass.role),
  url: serviceAddress(pass.url),
  expires: cut(pass.expires, 40),
  opened: count(pass.opened),
  last: cut(pass.last, 40),
  revoked: !!pass.revoked,
  ended: !!pass.ended,
  created: cut(pass.created, 40),
})

const noteOut = (note: Json): Note => ({
  id: count(note.id),
  item: count(note.item),
  pass: count(note.pass),
  from: cut(note.from, 60),
  role: roleOf(note.role),
  chapter: count(note.chapter),
  chapterTitle: cut(note.chapter_title, 200),
  quote: cut(note.quote, 300),
  text: cut(note.text, 2000),
  created: cut(note.created, 40),
  read: !!note.read,
})

export function stateOut({ pages, passes, feedback, followers, limits }: Json): ReadersState {
  return {
    ok: true,
    pages: first(pages).map(pageOut),
    passes: first(passes).map(passOut),
    notes: first(feedback).map(noteOut),
    followers: { confirmed: count(recordOf(followers).confirmed), pending: count(recordOf(followers).pending) },
    limits: { passes: count(recordOf(limits).passes) || 40, links: count(recordOf(limits).links) || 12 },
  }
}

export const followersOut = (list: unknown): Follower[] =>
  first(list)
    .map(one => ({
      id: count(one.id),
      item: count(one.item),
      email: cut(one.email, 254),
      created: cut(one.created, 40),
      confirmed: cut(one.confirmed, 40),
      stop: typeof one.stop === 'string' && STOP.test(one.stop) ? one.stop : '',
    }))
    .filter(({ email }) => PLAIN_EMAIL.test(email))

/** What a spreadsheet would read as a formula. */
const FORMULA = /^[=+\-@]/
const dayOf = (time: string) => (/^\d/.test(time) ? time.slice(0, 10) : '')

/** The list for the author's own mailing service. */
export function followersFile(followers: Follower[]) {
  const rows = followers
    .filter(({ email }) => !FORMULA.test(email))
    .map(({ email, created, confirmed, stop }) => [email, dayOf(created), dayOf(confirmed), stop])
  const lines = [['Email', 'Asked on', 'Confirmed on', 'Link to stop'], ...rows].map(
    values => `${values.map(value => `"${value.replaceAll('"', '""')}"`).join(',')}\r\n`,
  )
  return { bytes: Buffer.from(`\ufeff${lines.join('')}`), count: rows.length }
}
