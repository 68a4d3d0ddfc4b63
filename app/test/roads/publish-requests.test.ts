// From a written book to every kind of file, by the desk's requests alone: the whole main process, with the stand-ins for
// the site, the writer, the art model and the voices.

import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { strFromU8, unzipSync } from 'fflate'
import { afterAll, describe, expect, test, vi } from 'vitest'
import { audioSuite, closeWorld, until, world } from '../../src/audio/host/host.fixture.ts'
import type { Api } from '../../src/main/context.ts'
import type { CoverSeed } from '../../src/main/covers/types.ts'
import type { PubEvent, ReadKind } from '../../src/main/publish/events.ts'
import { drawn } from '../../src/main/publish/files/books.fixture.ts'
import { docx } from '../../src/main/publish/files/docx.ts'
import { epubMessages } from '../../src/main/publish/files/epubcheck.fixture.ts'
import type { FileKind } from '../../src/main/publish/manuscript/types.ts'
import { SAMPLE_BOOK } from '../../src/main/publish/sample-book.fixture.ts'
import { shelf } from '../../stand-ins/site/books.ts'

vi.setConfig({ testTimeout: 300_000 })

const suite = await audioSuite({ signedIn: true, writer: true })
const { desktop, profile, shell } = suite
afterAll(async () => {
  await suite.close()
  await closeWorld()
})

const folder = join(profile, 'saved')
mkdirSync(folder)
desktop.answers.save = ({ startAt = '' }) => join(folder, basename(startAt))

async function ask<Name extends keyof Api>(name: Name, ...args: Parameters<Api[Name]>) {
  const answer = await shell.ask(name, ...args)
  expect(answer, name).not.toHaveProperty('ok', false)
  return answer as Exclude<Awaited<ReturnType<Api[Name]>>, { ok: false }>
}

const output = (program: string, ...args: string[]) => execFileSync(program, args, { encoding: 'utf8' })

const unzipped = (path: string) =>
  Object.entries(unzipSync(readFileSync(path)))
    .filter(([name]) => /\.(xhtml|xml)$/.test(name))
    .map(([, bytes]) => strFromU8(bytes).replace(/<[^>]+>/g, ''))
    .join(' ')

/** A made file's words, as its reader would find them. */
function wordsOf(path: string) {
  const read = /\.(epub|docx)$/.test(path)
    ? unzipped(path)
    : path.endsWith('.pdf')
      ? output('pdftotext', path, '-')
      : null
  return (read ?? readFileSync(path, 'utf8')).replace(/-\n/g, '').replace(/\s+/g, ' ')
}

/** The book check is told its brief: Write's own scripts don't run here, and a new title would wait for them in vain. */
async function writeBook(title: string, brief = 'A quiet novel.') {
  const book = shelf(world.services).add(suite.person!.id, { title })
  await ask('bookcheck.brief', String(book.id), brief)
  return book
}

async function aiRead(id: string, what: ReadKind) {
  await ask('pub.checkRead', id, what)
  const told = () => shell.events().flatMap(([channel, event]) => (channel === 'pub' ? [event as PubEvent] : []))
  return until(() =>
    told().find(event => event.type === 'check' && event.id === id && event.what === what && 'error' in event),
  )
}

async function checkAndAccept(id: string) {
  await ask('pub.check', id)
  await ask('ai.options', 'write')
  expect(await aiRead(id, 'proof')).toMatchObject({ state: 'done', found: 1 })
  expect(await aiRead(id, 'facts')).toMatchObject({ state: 'done', found: 1 })
  const { findings } = await ask('pub.checkState', id)
  const slips = findings.filter(({ kind }) => ['double-word', 'spacing', 'proof'].includes(kind))
  const { counts } = await ask(
    'pub.checkDecide',
    id,
    slips.map(slip => slip.id),
    'yes',
  )
  expect(counts.fixes).toBe(3)
}

async function makeEveryKind(id: string) {
  const cover = await drawn(1600, 2560)
  const names: string[] = []
  for (const kind of ['epub', 'docx', 'md', 'txt', 'print', 'large', 'reading'] satisfies FileKind[]) {
    const { path, name, fixed, missed, pages } = await ask('pub.make', id, kind, { cover })
    names.push(name)
    expect([fixed, missed], kind).toEqual([3, 0])
    for (const mended of ['at the rail', 'and there was no wind', 'twice. Now'])
      expect(wordsOf(path), kind).toContain(mended)
    if (pages) expect(output('pdfinfo', path), kind).toMatch(new RegExp(`^Pages: +${pages}$`, 'm'))
    if (kind === 'print') expect((await ask('pub.get', id)).rec.print.pages).toBe(pages)
  }
  const pictureBook = await ask('pub.make', id, 'picture')
  expect(output('pdfinfo', pictureBook.path)).toMatch(/^Pages: +24$/m)
  expect(wordsOf(pictureBook.path)).toContain('Once there was a ferry.')
  return [...names, pictureBook.name]
}

const namesFor = (title: string) =>
  [
    ...['.epub', ' (corrected).docx', ' (corrected).md', ' (corrected).txt'],
    ...[' (interior 6 x 9).pdf', ' (large print interior 6 x 9).pdf', '.pdf', ' (picture book 8.5 x 8.5).pdf'],
  ].map(ending => title + ending)

test('a book in Write becomes every kind of file, and stays as it was written', async () => {
  const book = await writeBook(SAMPLE_BOOK.title)
  for (const { title, text } of SAMPLE_BOOK.chapters) shelf(world.services).addChapter(book, title, text)
  const written = structuredClone(book)

  const { id } = (await ask('pub.forItem', `write:${book.id}`, { title: book.title, author: SAMPLE_BOOK.author })).rec
  await checkAndAccept(id)
  const [blurb, headings] = [await ask('pub.suggest', 'blurb', id), await ask('pub.suggest', 'categories', id)]
  expect(blurb.text).toContain('Osric')
  const ids = { isbnEbook: '978-0-306-40615-7' }
  await ask('pub.save', id, {
    blurb: blurb.text,
    categories: headings.options,
    bio: 'By the <sea>.',
    ageMax: 8,
    ids,
  })
  const { text: prompt = '' } = await ask('pub.suggest', 'art-prompt', id, { chapter: 1 })
  await ask('pub.artDraw', id, { kind: 'chapter', chapter: 1, prompt })
  await ask('pub.artDraw', id, { kind: 'map', prompt: 'An estuary' })
  await ask('pub.artDraw', id, { kind: 'page', prompt, text: 'Once there was a ferry.' })

  expect(await makeEveryKind(id)).toEqual(namesFor('The Salt Road'))
  expect(await epubMessages(join(folder, 'The Salt Road.epub'))).toEqual([])
  expect(book).toEqual(written)
})

test('so does a Word file', async () => {
  const [file, page] = ['Draft.docx', 'Page.jpg'].map(name => join(profile, name))
  const written = Buffer.from(docx({ ...SAMPLE_BOOK, title: 'Forty-One' }).bytes)
  writeFileSync(file, written)
  writeFileSync(page, await drawn(1200, 1200))

  const { id } = (await ask('pub.forItem', 'manga:7', { title: 'Forty-One' })).rec
  desktop.answers.open = ({ title }) => [title === 'Choose the manuscript' ? file : page]
  expect(await ask('pub.manuscriptPick', id)).toMatchObject({ name: 'Draft.docx', author: SAMPLE_BOOK.author })
  await checkAndAccept(id)
  await ask('pub.artAdd', id, { kind: 'page', text: 'Once there was a ferry.' })

  expect(await makeEveryKind(id)).toEqual(namesFor('Forty-One'))
  expect(await epubMessages(join(folder, 'Forty-One.epub'))).toEqual([])
  expect(readFileSync(file)).toEqual(written)
})

describe('with the cover maker and the book check', () => {
  const coverFor = async (id: number, seed: CoverSeed = {}) =>
    (await ask('covers.create', { book: { ws: 'write', id: String(id), title: 'Otter' }, ...seed })).doc.id

  const coverOf = async (id: string) => (await ask('pub.get', id)).rec.parts.cover

  test('a title starts from its book’s cover, and for the readers that its brief names', async () => {
    const book = await writeBook('Otter', 'A picture book about an otter, for ages 5 to 8, in British English.')
    const cover = await coverFor(book.id, { author: 'Ada Brook', tagline: 'Hold on.', about: 'An otter drifts.' })
    await coverFor(book.id, { size: 'square' })
    const { rec } = await ask('pub.forItem', `write:${book.id}`, { title: 'Otter' })
    expect(rec).toMatchObject({
      ...{ author: 'Ada Brook', tagline: 'Hold on.', premise: 'An otter drifts.', parts: { cover: `cover:${cover}` } },
      ...{ audience: 'children', ageMin: 5, ageMax: 8, genre: 'Children’s', language: 'en-GB' },
    })
    expect(await ask('pub.forItem', `cover:${cover}`)).toMatchObject({ created: false, rec: { id: rec.id } })

    await ask('ai.options', 'write')
    const { art } = await ask('covers.draw', cover, { prompt: 'An otter' })
    expect(art.model).not.toBe('')
    expect((await ask('pub.models', rec.id)).cover).toBe(art.model)
  })

  test('a cover made later is taken up, but not once it was taken off, nor from another title', async () => {
    const book = await writeBook('Otter')
    const { id } = (await ask('pub.forItem', `write:${book.id}`)).rec
    const first = `cover:${await coverFor(book.id)}`
    expect(await coverOf(id)).toBe(first)
    await ask('pub.save', id, { parts: { cover: '' } })
    expect(await coverOf(id)).toBeUndefined()

    const second = `cover:${await coverFor(book.id)}`
    expect(await coverOf(id)).toBe(second)
    const other = (await ask('pub.forItem', 'manga:8')).rec.id
    await ask('pub.save', other, { parts: { cover: second } })
    expect([await coverOf(id), await coverOf(other)]).toEqual([undefined, second])
  })

  test('a cover’s lines from the book check’s notes, which tell the ending, are no premise', async () => {
    const book = await writeBook('Otter')
    const cover = await coverFor(book.id, { about: 'The otter dies.', aboutFrom: 'notes', genre: 'children' })
    expect((await ask('pub.forItem', `cover:${cover}`)).rec).toMatchObject({
      premise: '',
      audience: 'children',
      parts: { book: `write:${book.id}` },
    })
  })
})

test('a recorded audiobook gives a clip, and a video that plays to its end', async () => {
  const audiobook = await suite.sampleBook('recorded')
  const { id } = (await ask('pub.forItem', `audio:${audiobook.id}`, { title: 'Heard' })).rec
  const probed = (path: string) => {
    const entries = 'stream=codec_name,width,height,duration'
    return JSON.parse(output('ffprobe', '-v', 'error', '-show_entries', entries, '-of', 'json', path)).streams
  }
  const [sound] = probed((await ask('pub.audioClip', id, { secs: 20 })).path)
  const { path } = await ask('pub.audiogram', id, { picture: await drawn(1080, 1080, 'png'), secs: 20 })
  const streams = probed(path)
  expect(streams).toMatchObject([{ codec_name: 'h264', width: 1080, height: 1080 }, { codec_name: 'aac' }])
  for (const { duration } of streams) expect(Math.abs(duration - sound.duration)).toBeLessThan(1)
  output('ffmpeg', '-v', 'error', '-xerror', '-i', path, '-f', 'null', '-')
})
