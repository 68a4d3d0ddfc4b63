// With the real Local AI on the stand-in engines, and the local studio site.

import { existsSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { bookCovers } from '../../../stand-ins/site/book-covers.ts'
import { shelf } from '../../../stand-ins/site/books.ts'
import { json } from '../../../stand-ins/site/http.ts'
import { ADA } from '../../../stand-ins/site/people.ts'
import type { Trouble } from '../../../stand-ins/site/services.ts'
import { services, startAi } from '../ai/ai.fixture.ts'

const { covers } = await import('./covers.ts')
const { records } = await import('../publish/records/records.ts')

const jpegOf = (fill: number) => Buffer.concat([Buffer.from([0xff, 0xd8]), Buffer.alloc(2000, fill)])
const [tall, square] = [jpegOf(13), jpegOf(10)]

async function start(models = false) {
  const suite = await startAi({ models })
  const setCover = vi.fn(async (id: string) => (id === 'gone' ? Promise.reject(new Error('No such book.')) : {}))
  const libraryChanged = vi.fn()
  Object.assign(suite.ctx, { libraryChanged, audio: { setCover, busy: () => '', work: () => ({}) } })
  covers(suite.ctx)
  records(suite.ctx)
  const { id } = suite.ctx.covers.create({ title: 'Salt' })
  const use = (ws: string, bookId: unknown, more = {}) =>
    suite.api['covers.use'](id, { ws, bookId, bytes: tall, ...more })
  return { ...suite, id, use, setCover, libraryChanged }
}

test('a cover goes on a book, its audiobook and another book, and remembers each', async () => {
  const { ctx, id, use, setCover, libraryChanged } = await start()
  const [first, second] = [1, 2].map(() => shelf(services).add(ADA.id).id)
  const link = (ws: string, id: unknown) => ({ ws, id: String(id), title: 'Salt' })
  const audiobook = (id: string, cover: string) => ({ id, cover, fromBook: String(first) })
  Object.assign(ctx.audio, {
    recent: async () => [audiobook('own', 'data:image/jpeg;base64,/9j/'), audiobook('bare', '')],
  })

  expect(await use('write', first, { square })).toMatchObject({ ok: true, book: link('write', first), also: [] })
  expect(bookCovers(services)[first]?.jpeg).toBe(tall.toString('base64'))
  expect(libraryChanged.mock.calls).toEqual([['write']])
  expect(readFileSync(ctx.covers.forBook(first))).toEqual(square)
  // Nobody asked for one on the audiobooks that were made from it.
  expect(setCover.mock.calls).toEqual([])

  expect(await use('audio', 'p1')).toMatchObject({ book: link('write', first), also: [link('audio', 'p1')] })
  expect(setCover).toHaveBeenCalledWith('p1', join(ctx.covers.dirOf(id), 'for-audiobook.jpg'))

  await use('write', second)
  const also = [link('write', first), link('audio', 'p1')]
  expect(ctx.covers.read(id)).toMatchObject({ book: link('write', second), also })
  expect([basename(ctx.covers.forBook(second)), ctx.covers.forBook(first)]).toEqual(['for-book.jpg', ''])
})

test('the files of a title in Publish get the cover that was put on its book, whichever it had', async () => {
  const { ctx, api, id, use } = await start()
  const [book, another] = [1, 2].map(() => String(shelf(services).add(ADA.id).id))
  ctx.covers.create({ title: 'Begun', book: { ws: 'write', id: book, title: 'Salt' } })
  const begin = async (key: string) => {
    const found = await api['pub.forItem'](key)
    return found.ok ? found.rec.id : ''
  }
  const titles = [await begin(`write:${book}`), await begin(`write:${another}`)]
  const worn = () => titles.map(title => ctx.records.read(title)?.parts.cover)
  expect(worn()).toEqual([expect.stringMatching(/^cover:/), undefined])
  expect(worn()[0]).not.toBe(`cover:${id}`)
  expect(await use('write', book)).not.toHaveProperty('heldBy')
  expect(worn()).toEqual([`cover:${id}`, undefined])
  // Another book may wear it too; the first title's files keep theirs.
  expect(await use('write', another)).toMatchObject({ heldBy: expect.any(String) })
  expect(worn()).toEqual([`cover:${id}`, undefined])
})

test('a cover that is not taken leaves the project as it was', async () => {
  const { ctx, id, use } = await start()
  const book = shelf(services).add(ADA.id).id
  const before = ctx.covers.read(id)
  const upload = (how: Trouble['how']) => ({ path: '/api/upload-cover.php', how })
  const troubles: [Trouble, object][] = [
    [{ path: '/api/csrf-token.php', how: json({ success: false, token: 'x' }) }, { code: 'signin' }],
    [upload(json({}, 401)), { code: 'signin' }],
    [upload('cut'), { error: 'Can’t reach your books. Check your connection, then try again.' }],
    [upload({ body: '<h1>Busy</h1>' }), { error: 'The book wouldn’t take the cover. Try again.' }],
    [upload(json({ success: false, error: 'Too small.' })), { error: 'Too small.' }],
  ]
  for (const [trouble, answer] of troubles) {
    services.troubles.splice(0, 1, trouble)
    expect(await use('write', book)).toMatchObject({ ok: false, ...answer })
  }

  services.asked.length = 0
  const refused = [
    [use('write', '12a'), 'That book couldn’t be found.'],
    [use('write', book, { bytes: Buffer.alloc(2000) }), 'The cover couldn’t be prepared. Try again.'],
    [use('write', book, { bytes: Buffer.alloc(10_485_761) }), 'The picture is too large for a cover (over 10 MB).'],
    [use('audio', '../p1'), 'That audiobook is no longer here.'],
    [use('audio', 'gone'), 'That audiobook is no longer on this computer.'],
    [use('manga', '1'), 'Unknown choice.'],
  ] as const
  for (const [answer, error] of refused) expect(await answer).toEqual({ ok: false, error })
  expect(services.asked.filter(({ url }) => /csrf|cover/.test(url.pathname))).toEqual([])
  expect([ctx.covers.read(id), existsSync(join(ctx.covers.dirOf(id), 'for-book.jpg'))]).toEqual([before, false])
})

test('a newer question ends the older one and gets its own answer', async () => {
  const { ctx, api, script } = await start(true)
  script({ wordMs: 40 })
  const older = api['covers.suggest']('art', { title: 'Salt' })
  await expect.poll(() => ctx.localAi?.text.busy).toBeTruthy()
  const newer = api['covers.suggest']('tagline', { title: 'Salt' })
  expect(await older).toMatchObject({ ok: false, code: 'timeout' })
  expect(await newer).toMatchObject({ ok: true, options: { length: 3 } })
})
