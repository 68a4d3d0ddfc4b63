// The suite's only link to the person's shelf on the accounts service. Nothing goes there until they press Share on
// that one thing, and then only what the window showed them.

import { createHash } from 'node:crypto'
import { isRecord, listOf, recordOf } from '../../common/values.ts'
import type { Context } from '../context.ts'
import { requestGuard } from '../core/guard.ts'
import { accepted, count, cut, failureOf, lastRead, type Sentences, serviceAddress } from '../core/service-answers.ts'
import type { Json } from '../core/service-calls.ts'
import { addForget } from '../hooks.ts'
import { answerAddresses } from './addresses.ts'
import { chapters, listen } from './contents.ts'
import { picture } from './picture.ts'
import type { Failure, ShareKind, ShareProfile, Shelf, ShelfItem } from './types.ts'

const KIND = new Map<unknown, string>(
  Object.entries({
    book: 'book',
    manga: 'comic',
    comic: 'comic',
    audiobook: 'audiobook',
    cover: 'cover',
  } satisfies Record<ShareKind, string>),
)
const KEY = /^(write|manga|audio|cover):[A-Za-z0-9_-]{1,64}$/

const FRESH_MS = 30_000
/** How long a service without a shelf is not asked again. */
const OFF_FOR = { look: 6 * 60 * 60_000, act: 60_000 }
const PUT_LIMIT_MS = 120_000

const SENTENCES: Sentences = {
  signIn: 'Sign in again to share.',
  off: ({ json }) => (json.error && json.field ? '' : 'Sharing isn’t available yet. Try again after the next update.'),
}

const itemOut = (item: Json): ShelfItem => ({
  id: count(item.id),
  kind: cut(item.kind, 20),
  ref: cut(item.ref, 120),
  title: cut(item.title, 200),
  blurb: cut(item.blurb, 700),
  listed: item.visibility === 'public',
  adult: !!item.adult,
  url: serviceAddress(item.url),
  hasCover: !!item.cover_url,
  hasBody: !!item.has_body,
  hasAudio: !!item.audio_url,
  link: cut(item.link, 500),
  views: count(item.views),
  removed: !!item.removed,
})

const profileOut = (profile: Json): ShareProfile => ({
  handle: cut(profile.handle, 30),
  name: cut(profile.name, 60),
  bio: cut(profile.bio, 300),
  open: !!profile.public,
  url: serviceAddress(profile.url),
})

/** A field that is left out keeps what the page has; null takes it away. */
async function contentsOf(ctx: Context, asked: Json): Promise<{ body?: unknown; audio?: unknown } | Failure> {
  const { kind, read } = asked
  const id = cut(asked.id, 120)
  if (kind === 'audiobook') return asked.listen === true ? listen(ctx, id) : { audio: null }
  if (kind !== 'book' || read === 'keep') return {}
  return read === 'first' || read === 'all' ? chapters(ctx, id, read) : { body: null }
}

export function apiShare(ctx: Context) {
  const { guarded } = requestGuard(ctx.logger, 'share')
  const account = () => ctx.account!
  const copy = lastRead<Shelf>(FRESH_MS)
  let offSince: number | null = null

  function changed() {
    copy.drop()
    ctx.send('share', { type: 'change' })
  }

  async function state(force: unknown): Promise<Shelf | Failure> {
    const token = account().token.get()
    if (!token) return { ok: false, code: 'signin', error: 'Sign in to share.' }
    if (offSince !== null && Date.now() - offSince < OFF_FOR[force === 'act' ? 'act' : 'look']) {
      return { ok: false, code: 'off', error: 'Sharing isn’t available yet.' }
    }
    const fresh = !force && copy.fresh()
    if (fresh) return fresh

    const keep = copy.begin()
    const answer = await account().accounts('/shelf')
    if (account().token.get() !== token) return state(force)
    if (!accepted(answer)) {
      const failure = failureOf(answer, SENTENCES, 'Your shared things couldn’t be read.')
      if (failure.code === 'off') offSince = Date.now()
      return failure
    }
    offSince = null
    const { profile, items } = answer.json
    return keep({
      ok: true,
      profile: profileOut(recordOf(profile)),
      items: listOf(items).filter(isRecord).map(itemOut),
    })
  }

  async function put(given: unknown): Promise<{ ok: true; item: ShelfItem; picture: string } | Failure> {
    // Taken now: making the picture and the listen takes a while, and it goes to no other person's shelf.
    const token = account().token.get()
    const asked = recordOf(given)
    const kind = KIND.get(asked.kind)
    const ref = cut(asked.key, 120)
    if (!kind || !KEY.test(ref)) return { ok: false, error: 'That can’t be shared.' }
    const title = cut(asked.title, 140).trim()
    if (!title) return { ok: false, field: 'title', error: 'Give it a title first.' }

    // What its author calls so in Publish is so wherever it is shared from.
    const adult = !!asked.adult || !!ctx.records?.byKey(ref)?.adult
    const visibility = asked.listed === true && !adult ? 'public' : 'link'
    const body: Json = { kind, ref, title, blurb: cut(asked.blurb, 600), visibility, adult }
    if (typeof asked.link === 'string') body.link = cut(asked.link.trim(), 500)
    const cover = await picture(ctx, asked)
    const mark = cover && createHash('sha256').update(cover).digest('hex').slice(0, 16)
    // With new words goes only a new one: the page may have a newer one from another computer.
    const { sentPicture } = asked
    const staysAsItIs = asked.quick === true && (sentPicture === '' || sentPicture === mark)
    const contents = asked.quick ? {} : await contentsOf(ctx, asked)
    if ('error' in contents) return contents
    Object.assign(body, cover && !staysAsItIs && { cover }, contents)

    const answer = await account().accounts('/shelf/items', body, { token, timeoutMs: PUT_LIMIT_MS })
    const { item } = answer.json
    if (!accepted(answer) || !isRecord(item)) return failureOf(answer, SENTENCES, 'It couldn’t be shared. Try again.')
    changed()
    ctx.logger.log('info', 'share', `Shared: ${kind} (${visibility === 'public' ? 'public page' : 'private link'})`)
    return { ok: true, item: itemOut(item), picture: mark }
  }

  async function remove(given: unknown): Promise<{ ok: true } | Failure> {
    const id = count(given)
    if (!id) return { ok: false, error: 'That isn’t shared.' }
    const answer = await account().accounts(`/shelf/items/${id}`, null, { method: 'DELETE' })
    if (!accepted(answer)) return failureOf(answer, SENTENCES, 'It couldn’t be taken down. Try again.')
    changed()
    return { ok: true }
  }

  async function saveProfile(patch: unknown): Promise<{ ok: true; profile: ShareProfile } | Failure> {
    const { handle, name, bio, open } = recordOf(patch)
    const answer = await account().accounts('/shelf/profile', {
      ...(typeof handle === 'string' && { handle: cut(handle.trim().toLowerCase(), 30) }),
      ...(typeof name === 'string' && { name: cut(name.trim(), 60) }),
      ...(typeof bio === 'string' && { bio: cut(bio.trim(), 300) }),
      ...(typeof open === 'boolean' && { public: open }),
    })
    if (!accepted(answer)) return failureOf(answer, SENTENCES, 'Your page couldn’t be saved. Try again.')
    changed()
    return { ok: true, profile: profileOut(recordOf(answer.json.profile)) }
  }

  ctx.api['share.state'] = guarded(state)
  ctx.api['share.put'] = guarded(put)
  ctx.api['share.remove'] = guarded(remove)
  ctx.api['share.profile'] = guarded(saveProfile)
  answerAddresses(ctx)

  addForget(ctx, () => {
    copy.drop()
    offSince = null
  })
}
