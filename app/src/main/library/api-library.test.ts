import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { testContext } from '../../../test/context.ts'
import { SITE } from '../core/config.ts'
import { qaPreview } from '../preview/qa-preview.ts'
import { apiLibrary } from './api-library.ts'
import { answerMedia } from './api-library-media.ts'
import { openingOf } from './api-library-opening.ts'
import { picture, readLists } from './api-library-site.ts'

type Reply = () => Promise<Response> | Response

/** The library over a site that answers as told. */
function library() {
  const made = testContext()
  const { ctx } = made
  const site = { asked: 0, reply: (() => listing('The Salt Road')) as Reply }
  let token = 'held'
  const fetch = async () => {
    site.asked++
    return site.reply()
  }
  const account = { token: { get: () => token }, siteSession: () => ({ fetch }) }
  ctx.account = account as unknown as typeof ctx.account
  apiLibrary(ctx)
  return {
    ...made,
    site,
    titles: async (force = false) => (await ctx.api['library.recent']!('write', force)).map(({ title }) => title),
    signOut() {
      token = ''
      return ctx.onSignOut?.()
    },
    signIn() {
      token = 'another'
    },
  }
}

const listing = (title: string) =>
  Response.json({ success: true, items: { text: [{ id: 7, title, updated_at: '2024-03-01 10:00:00' }], manga: [] } })

let made: ReturnType<typeof library>
beforeEach(() => {
  made = library()
})

test('the newest are for the sidebar; whoever looks for an older one is given all', async () => {
  const { site, titles, ctx } = made
  const text = Array.from({ length: 45 }, (_, n) => ({ id: n + 1, title: `Story ${n + 1}` }))
  site.reply = () => Response.json({ success: true, items: { text, manga: [] } })
  expect(await titles()).toHaveLength(30)
  expect((await ctx.api['library.every']!('write')).at(-1)).toMatchObject({ id: '45', title: 'Story 45' })
})

test('the site is asked once for callers close together, and its last list outlives a failure', async () => {
  const { site, titles, ctx, events } = made
  expect(await Promise.all([titles(), titles(true)])).toEqual([['The Salt Road'], ['The Salt Road']])
  await titles()
  expect(site.asked).toBe(1)
  site.reply = () => new Response('no', { status: 500 })
  expect(await titles(true)).toEqual(['The Salt Road'])

  ctx.libraryChanged('audio')
  await titles()
  expect(site.asked).toBe(2)
  ctx.libraryChanged('manga')
  await titles()
  expect(site.asked).toBe(3)
  expect(events()).toEqual([
    ['library', { ws: 'audio' }],
    ['library', { ws: 'manga' }],
  ])
})

test('an empty list tells whether the site could be read', async () => {
  const { site, titles, ctx } = made
  const unread = () => ctx.api['library.unread']!()
  site.reply = () => new Response('no', { status: 500 })
  expect([await titles(), unread()]).toEqual([[], true])
  site.reply = () => Response.json({ success: true, items: {} })
  expect([await titles(), unread()]).toEqual([[], false])
})

test('a silent site keeps nobody waiting; its lists are told of when they come, and had without asking again', async () => {
  const { site, titles, ctx, events } = made
  vi.useFakeTimers()
  try {
    let answer: (reply: Response) => void = () => {}
    site.reply = () => new Promise(resolve => (answer = resolve))
    const impatient = titles()
    await vi.advanceTimersByTimeAsync(5000)
    expect([await impatient, ctx.api['library.unread']!()]).toEqual([[], true])
    expect(events()).toEqual([])
    answer(listing('The Salt Road'))
    await vi.advanceTimersByTimeAsync(1)
    expect(events()).toEqual([
      ['library', { ws: 'write' }],
      ['library', { ws: 'manga' }],
    ])
    expect([await titles(true), site.asked]).toEqual([['The Salt Road'], 1])

    await vi.advanceTimersByTimeAsync(30_000)
    const known = titles()
    await vi.advanceTimersByTimeAsync(5000)
    expect([await known, events().length]).toEqual([['The Salt Road'], 2])
    answer(listing('The Lamp'))
    await vi.advanceTimersByTimeAsync(1)
    expect([await titles(true), events().length, site.asked]).toEqual([['The Lamp'], 4, 2])
  } finally {
    vi.useRealTimers()
  }
})

test('signed out, the site is not asked, and what is on this computer stays listed', async () => {
  const { site, ctx, signOut } = made
  Object.assign(ctx, {
    audio: {
      recent: () => [{ id: 'p1', title: ' ', recorded: 100, fromBook: 'x', listenUrl: 'https://else.example' }],
    },
  })
  Object.assign(ctx.api, { 'covers.list': () => [{ id: 'c1', title: '', author: 'Nora', size: 'ebook', book: null }] })
  await signOut()
  const { items, signedIn } = await ctx.api['library.all']!()
  expect([signedIn, site.asked]).toEqual([false, 0])
  expect(items).toMatchObject([
    {
      key: 'audio:p1',
      title: 'Untitled audiobook',
      recorded: 100,
      fromBook: '',
      listenUrl: '',
    },
    { key: 'cover:c1', title: 'Untitled cover', sub: 'Nora', size: 'ebook', book: null },
  ])
})

test('a list that was asked for before the sign-out is for nobody', async () => {
  const { site, titles, signOut, signIn } = made
  let answer: (reply: Response) => void = () => {}
  site.reply = () => new Promise(resolve => (answer = resolve))
  const late = titles()
  await expect.poll(() => site.asked).toBe(1)
  await signOut()
  signIn()
  site.reply = () => listing('Another person’s')
  const theirs = titles()
  answer(listing('The last person’s'))
  expect(await late).toEqual([])
  expect(await theirs).toEqual(['Another person’s'])
  expect(await titles()).toEqual(['Another person’s'])
})

test('what the site lists is checked entry by entry', () => {
  const manga = [
    { id: '1', app_link: '/x?a=1&studio=comic', sub: '12 pages' },
    { id: '2', app_link: '/x?studio=comics', kind: 'Webtoon' },
    { id: '1234567890123' },
    { id: 'a1' },
    null,
  ]
  const lists = readLists({ success: true, items: { text: 'none', manga } })
  expect(lists?.write).toEqual([])
  expect(lists?.manga).toMatchObject([
    { kind: 'comic', sub: 'Comic · 12 pages', target: { path: '/tools/ai-comic-studio?manga_project_id=1' } },
    { kind: 'manga', sub: 'Webtoon', title: 'Untitled', updated: 0 },
  ])
  expect(readLists({ items: {} })).toBeNull()
})

const data = (length: number) => 'data:image/png;base64,'.padEnd(length, 'A')

test.each([
  ['a small picture as data', data(399_999), data(399_999)],
  ['a large one', data(400_000), ''],
  ['a path on the site', '/a b.png', `qf-media://thumb/?u=${encodeURIComponent(`${SITE}/a b.png`)}`],
  ['another host without a scheme', '//host.example/x.png', ''],
  ['another host', 'https://host.example/x.png', ''],
  ['a script', 'javascript:alert(1)', ''],
  ['nothing', undefined, ''],
])('the picture of a thing: %s', (_, thumb, cover) => {
  expect(picture(thumb)).toBe(cover)
})

test('only pictures of the site and the suite’s own clips are served', async () => {
  const clip = join(mkdtempSync(join(tmpdir(), 'clip-')), 'a.wav')
  writeFileSync(clip, 'RIFF')
  const ask = (address: string, type = 'image/png', method = 'GET') =>
    answerMedia(
      { address, method, headers: {}, page: null },
      {
        fetchPicture: async () => new Response('bytes', { headers: { 'content-type': type } }),
        sample: path => (path === 'voices/a b.wav' ? clip : null),
      },
    )
  const thumb = (address: string) => `qf-media://thumb/?u=${encodeURIComponent(address)}`
  const status = async (...asked: Parameters<typeof ask>) => (await ask(...asked)).status
  expect(await status(thumb(`${SITE}/a.png`))).toBe(200)
  expect(await status(thumb(`${SITE}.evil.example/a.png`))).toBe(403)
  expect(await status(thumb(`${SITE}/a.png`), 'image/svg+xml')).toBe(404)
  expect(await status(thumb(`${SITE}/a.png`), 'image/png', 'POST')).toBe(404)
  expect((await ask('qf-media://sample/voices/a%20b.wav')).headers).toMatchObject({ 'Content-Type': 'audio/wav' })
  expect(await status('qf-media://sample/voices/%2e%2e/secret')).toBe(404)
  expect(await status('qf-media://sample/%')).toBe(502)
})

const filled = (length: number, marks: Record<number, string>) => {
  let text = 'word '.repeat(length / 5)
  for (const [at, mark] of Object.entries(marks)) text = text.slice(0, +at) + mark + text.slice(+at + mark.length)
  return text
}

test('a book’s opening ends with a paragraph, else a sentence, else a word', () => {
  expect(openingOf(filled(10_000, { 5000: '\n\n' }), 6000)).toHaveLength(4999)
  const sentence = openingOf(filled(10_000, { 2000: '\n\n', 5500: '. ' }), 6000)
  expect([sentence.length, sentence.at(-1)]).toEqual([5500, '.'])
  expect(openingOf(filled(10_000, {}).replaceAll(' ', '  '), 6000)).toMatch(/word$/)
  expect(openingOf(' One \r\n\r\n\r\n\r\nTwo ', 6000)).toBe('One\n\nTwo')
})

test('a megabyte of blanks has an opening at once', () => {
  const started = process.cpuUsage()
  openingOf(`a${' '.repeat(1_000_000)}b`, 6000)
  expect(process.cpuUsage(started).user / 1000).toBeLessThan(2000)
})

test('book openings answer in sentences', async () => {
  const { ctx } = made
  const opening = (id: string) => ctx.api['library.bookOpening']!(id)
  expect(await opening('abc')).toEqual({ ok: false, error: 'That book couldn’t be found.' })
  const chapters = [{ text: '  ' }, { title: 'Impressum', text: '22303 Hamburg' }, { text: 'It began.' }]
  Object.assign(ctx, { audio: { textBook: async () => ({ title: 'Salt', chapters }) } })
  expect(await opening('7')).toEqual({ ok: true, title: 'Salt', text: 'It began.' })
  Object.assign(ctx, { audio: { textBook: () => Promise.reject(new Error('status 401')) } })
  expect(await opening('7')).toEqual({ ok: false, error: 'Sign in again to read your books.' })
})

test('the preview signs a made-up person in, never in a packaged copy', async () => {
  const { ctx } = made
  qaPreview({ ...ctx, app: { ...ctx.app, isPackaged: true } }, 'on')
  expect(ctx.api).not.toHaveProperty('account.now')
  qaPreview(ctx, 'sample-ai')
  const { items } = await ctx.api['library.all']!()
  expect(items.map(({ kind }) => kind)).toEqual(['book', 'book', 'book', 'manga', 'comic'])
  const api = ctx.api as Record<string, (...args: string[]) => { write?: { ready: boolean } }>
  api['ai.model']('write', 'download')
  expect(api['ai.overview']().write?.ready).toBe(true)
  api['ai.model']('write', 'remove')
  expect(api['ai.overview']().write?.ready).toBe(false)
})

test('after a sign-in that ended by itself, the next person never gets the last list', async () => {
  const { site, titles, ctx, signIn } = made
  await titles()
  signIn()
  ctx.onNewPerson?.()
  site.reply = () => new Response('no', { status: 500 })
  expect(await titles()).toEqual([])
})
