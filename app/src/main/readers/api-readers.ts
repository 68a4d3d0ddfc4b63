// Readers: where a shared book can be bought, who asked for news, and private links for advance readers and editors.

import { listOf, recordOf, stringOf } from '../../common/values.ts'
import type { Context } from '../context.ts'
import { requestGuard } from '../core/guard.ts'
import { accepted, count, cut, failureOf, lastRead, type Sentences } from '../core/service-answers.ts'
import type { Json } from '../core/service-calls.ts'
import { addForget } from '../hooks.ts'
import { followersFile, followersOut, pageOut, passOut, roleOf, secureAddress, stateOut } from './shapes.ts'
import type { Failure, Follower, ReadersState } from './types.ts'

const FRESH_MS = 20_000
const MOST_LINKS = 12
const MOST_DAYS = 365

const OFF: Failure = { ok: false, code: 'off', error: 'This isn’t available yet.' }
const NOT_SHARED: Failure = { ok: false, error: 'Share the book first.' }
const NO_NAME: Failure = { ok: false, field: 'name', error: 'Say who it is for: a name, or a few words that tell you.' }
const NOT_CHANGED = 'That couldn’t be changed. Try again.'

const SENTENCES: Sentences = {
  signIn: 'Sign in again.',
  off: ({ json }) =>
    json.code === 'rest_no_route' || /available yet/i.test(stringOf(json.error))
      ? 'This isn’t available yet. It arrives with a coming update.'
      : '',
}

const daysOf = (days: unknown) => Math.min(MOST_DAYS, count(days))

const linksOf = (links: unknown) =>
  listOf(links)
    .slice(0, MOST_LINKS)
    .map(recordOf)
    .map(link => ({ store: cut(link.store, 30), url: secureAddress(link.url) }))
    .filter(({ store, url }) => store && url)

const withPage = ({ page }: Json) => ({ page: pageOut(recordOf(page)) })
const withPass = ({ pass }: Json) => ({ pass: passOut(recordOf(pass)) })
const bare = () => ({})

export function apiReaders(ctx: Context) {
  const { api, logger } = ctx
  const { guarded } = requestGuard(logger, 'readers')
  const account = () => ctx.account!
  const copy = lastRead<ReadersState>(FRESH_MS)
  let off = false

  async function state(force?: unknown): Promise<ReadersState | Failure> {
    const token = account().token.get()
    if (!token) return { ok: false, code: 'signin', error: 'Sign in first.' }
    const known = !force && (off ? OFF : copy.fresh())
    if (known) return known

    const keep = copy.begin()
    const answer = await account().accounts('/readers')
    if (account().token.get() !== token) return state(force)
    if (answer.status === 404) {
      off = true
      return OFF
    }
    if (!accepted(answer)) return failureOf(answer, SENTENCES, 'Your readers couldn’t be read.')
    off = false
    return keep(stateOut(answer.json))
  }

  /** Without a body it is a removal. */
  async function change<More>(path: string, body: Json | null, otherwise: string, read: (answer: Json) => More) {
    const answer = await account().accounts(`/readers/${path}`, body, { method: body ? 'POST' : 'DELETE' })
    if (!accepted(answer)) return failureOf(answer, SENTENCES, otherwise)
    copy.drop()
    ctx.send('readers', { type: 'change' })
    return { ok: true as const, ...read(answer.json) }
  }

  const removing = (kind: 'passes' | 'feedback' | 'followers') =>
    guarded((id: unknown) => change(`${kind}/${count(id)}`, null, 'It couldn’t be removed. Try again.', bare))

  async function followers(): Promise<{ ok: true; followers: Follower[] } | Failure> {
    const answer = await account().accounts('/readers/followers')
    if (!accepted(answer)) return failureOf(answer, SENTENCES, 'The list couldn’t be read.')
    return { ok: true, followers: followersOut(answer.json.followers) }
  }

  ctx.readers = { state }
  api['readers.state'] = guarded(state)

  api['readers.page'] = guarded(async (id: unknown, patch: unknown) => {
    const { links, direct, follow, gate } = recordOf(patch)
    const body = {
      item: count(id),
      ...(links !== undefined && { links: linksOf(links) }),
      ...(direct !== undefined && { direct: secureAddress(direct) }),
      ...(follow !== undefined && { follow: !!follow }),
      ...(gate !== undefined && { gate: gate === 'email' ? 'email' : '' }),
    }
    return body.item ? change('page', body, 'That couldn’t be saved. Try again.', withPage) : NOT_SHARED
  })

  api['readers.pass'] = guarded(async (what: unknown) => {
    const { item, name, role, days } = recordOf(what)
    const body = { item: count(item), name: cut(name, 60).trim(), role: roleOf(role), days: daysOf(days) }
    if (!body.name) return NO_NAME
    return body.item ? change('passes', body, 'The link couldn’t be made. Try again.', withPass) : NOT_SHARED
  })

  api['readers.passEdit'] = guarded((id: unknown, patch: unknown) => {
    const { name, revoked, days } = recordOf(patch)
    const whom = cut(stringOf(name).trim(), 60)
    const body = {
      ...(whom && { name: whom }),
      ...(typeof revoked === 'boolean' && { revoked }),
      ...(days !== undefined && { days: daysOf(days) }),
    }
    return change(`passes/${count(id)}`, body, NOT_CHANGED, withPass)
  })

  api['readers.noteRead'] = guarded((id: unknown, read: unknown) =>
    change(`feedback/${count(id)}`, { read: read !== false }, NOT_CHANGED, bare),
  )
  api['readers.passRemove'] = removing('passes')
  api['readers.noteRemove'] = removing('feedback')
  api['readers.followerRemove'] = removing('followers')
  api['readers.followers'] = guarded(followers)

  api['readers.followersSave'] = guarded(async () => {
    const list = await followers()
    if (!list.ok) return list
    const file = followersFile(list.followers)
    if (!file.count) return { ok: false as const, code: 'none', error: 'Nobody has confirmed yet.' }
    const saved = await ctx.manuscript.saveAs('Readers who asked for news', 'csv', file.bytes)
    if (!saved.ok) return saved
    logger.log('info', 'readers', `The list of followers was saved (${file.count}).`)
    return { ...saved, count: file.count }
  })

  addForget(ctx, () => {
    copy.drop()
    off = false
  })
}
