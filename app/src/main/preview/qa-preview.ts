// The suite's own screens without an account or a network, in a copy run from source with QF_QA_PREVIEW set: a made-up
// person is signed in and the lists are samples. Loaded last, it takes the place of some requests.

import type { KeyedItem, LibraryItem } from '../../common/records/library-item.ts'
import type { AccountProfile, Workspace } from '../../common/records/route.ts'
import type { Context } from '../context.ts'
import { sampleAi } from './qa-preview-ai.ts'

const PERSON: AccountProfile = { id: 1, name: 'Nora Whitlock', email: 'nora.whitlock@example.com' }

const HOUR = 3_600_000
const DAY = 24 * HOUR

type Row = [kind: LibraryItem['kind'], title: string, sub: string, age: number]

const ROWS: Record<Workspace, Row[]> = {
  write: [
    ['book', 'The Salt Cartographer', 'Fantasy · 24 chapters', 5 * HOUR],
    ['book', 'A Winter for the Beekeeper', 'Mystery · 18 chapters', 2 * DAY],
    ['book', 'Letters to an Unlit House', 'Romance · 9 chapters', 9 * DAY],
  ],
  manga: [
    ['manga', 'Noodles for the Dead', 'Manga · 24 pages', 30 * HOUR],
    ['comic', 'Captain Oda’s Sleeping Engine', 'Comic · 150 pages', 12 * DAY],
  ],
  audio: [],
}

const TARGETS = { write: { page: 'books' }, manga: { page: 'library' }, audio: { route: 'library' } }

function samples(now: number): Record<Workspace, LibraryItem[]> {
  const list = (ws: Workspace) =>
    ROWS[ws].map(([kind, title, sub, age], at) => ({
      id: String(at + 1),
      kind,
      title,
      sub,
      updated: now - age,
      cover: '',
      fromBook: '',
      listenUrl: '',
      target: TARGETS[ws],
    }))
  return { write: list('write'), manga: list('manga'), audio: list('audio') }
}

/** 'signin' shows the suite signed out, 'sample-ai' replaces the AI's requests too; any other mode signs in. */
export function qaPreview(ctx: Context, mode = process.env.QF_QA_PREVIEW) {
  if (ctx.app.isPackaged || !mode) return
  const api = ctx.api as Record<string, unknown>
  const lists = samples(Date.now())
  const signedIn = mode !== 'signin'
  const keyed = (ws: Workspace) => lists[ws].map((item): KeyedItem => ({ key: `${ws}:${item.id}`, ws, ...item }))

  Object.assign(api, {
    'app.state': () => ({
      version: ctx.VERSION,
      platform: ctx.app.platform,
      build: ctx.BUILD,
      dark: ctx.desktop.theme.isDark(),
      prefs: { ...ctx.prefs.data },
      account: signedIn ? PERSON : null,
      signedIn,
      packaged: false,
      accountsHost: new URL(ctx.config.ACCOUNTS).host,
    }),
    'account.check': () => ({ signedIn: true, account: PERSON, offline: true }),
    'account.signOut': () => true,
    'account.now': () => null,
    'library.recent': (ws: unknown) => ctx.config.WORKSPACES.flatMap(name => (name === ws ? lists[name] : [])),
    'library.bookOpening': () => ({ ok: true, title: '', text: '' }),
    'library.all': () => ({ signedIn: true, items: ctx.config.WORKSPACES.flatMap(keyed) }),
  })
  if (!api['ai.options'] || mode === 'sample-ai') Object.assign(api, sampleAi())
}
