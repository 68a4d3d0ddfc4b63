// What the person has made, for the sidebar, the Homes and the Library: books, manga and comics from their account,
// audiobooks and covers from this computer. It only reads.

import { messageOf } from '../../common/errors.ts'
import { asText } from '../../common/given.ts'
import { namesImpressum } from '../../common/language/impressum.ts'
import { type KeyedItem, type LibraryItem, MOST_LISTED } from '../../common/records/library-item.ts'
import type { Workspace } from '../../common/records/route.ts'
import type { Context } from '../context.ts'
import { isSite, studioUrl } from '../core/link-policy.ts'
import type { CoverRow } from '../covers/types.ts'
import { addForget } from '../hooks.ts'
import { answerMedia } from './api-library-media.ts'
import { openingOf } from './api-library-opening.ts'
import { isSiteId, siteLists } from './api-library-site.ts'

type Opening = { ok: true; title: string; text: string } | { ok: false; error: string }

declare module '../context.ts' {
  interface Context {
    /** A workspace's lists may have changed. */
    libraryChanged: (ws: Workspace) => void
  }
  interface Api {
    /** At most 30, newest first; `force` asks the site again. */
    'library.recent': (ws: Workspace, force?: boolean) => Promise<LibraryItem[]>
    /** All of one workspace, newest first: without the covers, whose pictures make `library.all` long. */
    'library.every': (ws: Workspace) => Promise<LibraryItem[]>
    'library.all': (force?: boolean) => Promise<{ items: KeyedItem[]; signedIn: boolean }>
    /** Books, manga and comics are missing from the lists because the account could not be read. */
    'library.unread': () => boolean
    /** A Write book's title and how its first written chapter begins. */
    'library.bookOpening': (id: string) => Promise<Opening>
  }
  interface Events {
    library: { ws: Workspace }
  }
}

const RECENT = 30
const MOST_AUDIOBOOKS = 500
const OPENING = 6000
const SITE_LIMIT_MS = 30_000

type AudiobookRow = Awaited<ReturnType<Context['audio']['recent']>>[number]

/** What an audiobook's own file says of addresses and books is checked before it is used. */
function audiobookItem({ title, fromBook, listenUrl, ...row }: AudiobookRow): LibraryItem {
  const address = studioUrl(listenUrl)
  return {
    ...row,
    kind: 'audiobook',
    title: title.trim() || 'Untitled audiobook',
    fromBook: isSiteId(fromBook) ? fromBook : '',
    listenUrl: isSite(address) ? address : '',
  }
}

const coverItem = ({ id, title, author, updated, thumb, size, book, also, hasArt }: CoverRow): KeyedItem => ({
  key: `cover:${id}`,
  ws: 'cover',
  kind: 'cover',
  id,
  title: title.trim() || 'Untitled cover',
  sub: author,
  updated,
  cover: thumb,
  fromBook: '',
  listenUrl: '',
  size,
  book,
  also,
  hasArt,
})

const keyed =
  (ws: Workspace) =>
  (item: LibraryItem): KeyedItem => ({ key: `${ws}:${item.id}`, ws, ...item })

export function apiLibrary(ctx: Context) {
  const { logger } = ctx
  const signedIn = () => !!ctx.account?.token.get()
  const session = () => ctx.account!.siteSession()

  const site = siteLists(async () => {
    const answer = await session().fetch(ctx.siteUrl(`/api/suite-library.php?n=${MOST_LISTED}`), {
      headers: { Accept: 'application/json' },
      cache: 'no-store',
      signal: AbortSignal.timeout(SITE_LIMIT_MS),
    })
    return answer.status === 200 ? answer.json() : null
  }, cameLate)

  function cameLate() {
    for (const ws of ['write', 'manga'] as const) ctx.send('library', { ws })
  }

  async function listOf(ws: Workspace, force: boolean, all = false): Promise<LibraryItem[]> {
    if (ws === 'audio') {
      const most = all ? MOST_AUDIOBOOKS : RECENT
      return (await ctx.audio.recent(most)).map(audiobookItem)
    }
    if (!signedIn()) return []
    const list = (await site.lists(force))[ws]
    return all ? list : list.slice(0, RECENT)
  }

  async function covers() {
    const list = await ctx.api['covers.list']?.()
    return Array.isArray(list) ? list.map(coverItem) : []
  }

  async function orNone(list: Promise<KeyedItem[]>) {
    try {
      return await list
    } catch (error) {
      logger.log('warn', 'library', `Library: ${messageOf(error)}`)
      return []
    }
  }

  async function bookOpening(id: string): Promise<Opening> {
    if (!isSiteId(id)) return { ok: false, error: 'That book couldn’t be found.' }
    try {
      const book = await ctx.audio.textBook(id, 1, 3)
      const chapter = book.chapters?.find(({ title, text }) => text?.trim() && !namesImpressum(title))
      return { ok: true, title: book.title ?? '', text: openingOf(chapter?.text ?? '', OPENING) }
    } catch (error) {
      const message = messageOf(error)
      logger.log('warn', 'library', `Book opening: ${message}`)
      const again = /sign|401|pair/i.test(message)
      return {
        ok: false,
        error: again
          ? 'Sign in again to read your books.'
          : 'That book couldn’t be read. Check your connection, then try again.',
      }
    }
  }

  async function ofWorkspace(asked: unknown, force: boolean, all = false) {
    const ws = ctx.config.WORKSPACES.find(name => name === asked)
    if (!ws) return []
    try {
      return await listOf(ws, force, all)
    } catch (error) {
      logger.log('warn', 'library', `Recent ${ws}: ${messageOf(error)}`)
      return []
    }
  }

  Object.assign(ctx.api, {
    'library.recent': (ws, force) => ofWorkspace(ws, force === true),
    'library.every': ws => ofWorkspace(ws, false, true),
    'library.all': async force => {
      const own = ctx.config.WORKSPACES.map(ws =>
        orNone(listOf(ws, force === true, true).then(list => list.map(keyed(ws)))),
      )
      const lists = await Promise.all([...own, orNone(covers())])
      return { items: lists.flat(), signedIn: signedIn() }
    },
    'library.unread': () => signedIn() && site.isUnread(),
    'library.bookOpening': id => bookOpening(asText(id)),
  } satisfies Context['api'])

  ctx.libraryChanged = ws => {
    if (ws !== 'audio') site.markStale()
    ctx.send('library', { ws })
  }
  addForget(ctx, site.forget)

  ctx.desktop.partition('').handleScheme('qf-media', request =>
    answerMedia(request, {
      fetchPicture: address => session().fetch(address, { headers: { Accept: 'image/*' } }),
      sample: path => ctx.audioSample(path),
    }),
  )
}
