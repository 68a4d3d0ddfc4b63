import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { json } from '../../../stand-ins/site/http.ts'
import { readership } from '../../../stand-ins/site/readers.ts'
import { askedAt, later, services, signedIn, visit } from '../share/sharing.fixture.ts'

const READERS = '/wp-json/quillane/v1/readers'

async function withSharedBook() {
  const suite = await signedIn()
  const { item } = await suite.ok('share.put', { key: 'write:12', kind: 'book', id: '12', title: 'The Lamp' })
  return { ...suite, item }
}

test('a pass is made, brings a note, and opens no more once it is stopped', async () => {
  const { ask, ok, item } = await withSharedBook()
  expect(await ask('readers.pass', { item: 0, name: ' ' })).toMatchObject({ ok: false, field: 'name' })
  expect(await ask('readers.pass', { name: 'Bo' })).toEqual({ ok: false, error: 'Share the book first.' })
  const { pass } = await ok('readers.pass', { item: item.id, name: 'Bo', role: 'editor', days: 1000 })
  expect(askedAt('/passes')[0]!.fields).toEqual({ item: item.id, name: 'Bo', role: 'editor', days: 365 })

  await visit(pass.url, { text: 'The middle drags.' })
  const [note] = (await ok('readers.state')).notes
  expect(note).toMatchObject({ from: 'Bo', role: 'editor', text: 'The middle drags.', chapter: 0, read: false })
  await ok('readers.noteRead', note!.id)
  expect((await ok('readers.state')).notes[0]!.read).toBe(true)

  expect(pass.expires).not.toBe('')
  expect((await ok('readers.passEdit', pass.id, { days: 0 })).pass.expires).toBe('')
  await ok('readers.passEdit', pass.id, { revoked: true, name: ' ' })
  expect((await visit(pass.url)).status).toBe(404)
  await ok('readers.noteRemove', note!.id)
  await ok('readers.passRemove', pass.id)
  expect(await ok('readers.state')).toMatchObject({ passes: [], notes: [] })
  expect(await ask('readers.passRemove', pass.id)).toMatchObject({ ok: false, code: 'refused' })
})

test('a page keeps what is not named, and its followers are saved for a spreadsheet', async () => {
  const { ask, ok, item, desktop, profile } = await withSharedBook()
  const links = ['https://shop.example/a', 'http://shop.example/b', 'https://me:pw@shop.example/c']
  await ok('readers.page', item.id, { links: links.map(url => ({ store: 'kobo', url })) })
  const { page } = await ok('readers.page', item.id, { follow: true })
  expect(page).toMatchObject({ links: [{ url: links[0] }], direct: null, follow: true, gate: '' })
  for (const gate of ['email', ''] as const)
    expect((await ok('readers.page', item.id, { gate })).page).toMatchObject({ gate, follow: true })
  expect(await ask('readers.followersSave')).toMatchObject({ code: 'none' })

  for (const email of ['bo@post.example', 'a,b@post.example', '=cmd@post.example']) {
    await visit(item.url.replace('/s/', '/r/follow/'), { email })
  }
  desktop.answers.save = () => join(profile, 'list.csv')
  const saved = await ok('readers.followersSave')
  expect(saved.count).toBe(1)
  expect(readFileSync(saved.path, 'utf8')).toMatch(
    /^\ufeff"Email","Asked on","Confirmed on","Link to stop"\r\n"bo@post.example",("[\d-]{10}",){2}"https:[^"]+"\r\n$/,
  )
})

test('an answer of any form is shaped', async () => {
  const { ok } = await signedIn()
  const odd = {
    ok: true,
    pages: [
      null,
      { item: '3.9', links: Array(20).fill({ url: 'https://a.example' }), direct: { url: 'javascript:1' } },
    ],
    passes: [{ id: -1, role: 'owner', url: 'https://elsewhere.example/r/p/1', opened: 2 ** 40, name: {} }],
    feedback: [...Array(2500).fill({ text: 'x'.repeat(3000) }), 7],
    followers: 7,
    limits: { passes: 0 },
  }
  services.troubles.push({ path: READERS, how: json(odd) })
  const state = await ok('readers.state')
  expect(state).toMatchObject({
    pages: [{ item: 3, links: { length: 16 }, direct: null }],
    passes: [{ id: 0, role: 'reader', url: '', opened: 0, name: '' }],
    // An editor’s notes on a whole book, and none of them is lost.
    notes: { length: 2500 },
    followers: { confirmed: 0, pending: 0 },
    limits: { passes: 40, links: 12 },
  })
  expect(state.notes[0]!.text).toHaveLength(2000)
})

test('the state is kept for 20 s, and a service without Readers is asked again only when forced', async () => {
  const { ask } = await signedIn()
  await ask('readers.state')
  await ask('readers.state')
  expect(askedAt('/readers')).toHaveLength(1)
  later(21_000)
  readership(services).off = true
  expect(await ask('readers.state')).toEqual({ ok: false, code: 'off', error: 'This isn’t available yet.' })
  expect(await ask('readers.noteRead', 1)).toMatchObject({ code: 'off' })
  readership(services).off = false
  expect(await ask('readers.state')).toMatchObject({ code: 'off' })
  expect(await ask('readers.state', true)).toMatchObject({ ok: true })
})
