// A book that goes on changing, over the rooms that read it: what the person decided stays with its words, and a file
// holds the text as it is when the file is made.

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { unzipSync } from 'fflate'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import type { ChapterText } from '../../../common/records/finding.ts'
import { bookCheckForTest } from '../../book-check/book-check.fixture.ts'
import { docx } from '../files/index.ts'
import { publishForTest } from '../publish.fixture.ts'

vi.setConfig({ testTimeout: 120_000 })

const FERRY = `Ferrymen never hurry, and Osric least of all. “I saw the the boat,” he stammered, and let the fog decide.

He worked the knot until it was loose it from the ring, he told himself, and the boat would go by itself.`

const SALT = `Morning found them in the middle of the estuary. She stood at the the door of the cabin and counted the sacks.

By noon the forty-first sack was damp.Then it began to hum.`

const PROLOGUE = `Nobody remembers who drew the first map of the estuary. It was the the work of a child, people say, and it has been wrong ever since.`

const BOOK: ChapterText[] = [
  { title: 'The Ferry', text: FERRY },
  { title: 'Salt', text: SALT },
]

/** The title's words in Write. */
function inWrite() {
  const [pub, write] = [publishForTest(), bookCheckForTest()]
  onTestFinished(async () => void (await Promise.all([pub.end(), write.end()])))
  const { id, book } = write.addBook(BOOK.map(({ title, text }) => [title, text] as const))
  pub.audio.textBook = async () => ({
    title: book.title,
    author: 'Mara Ellison',
    chapters: [...book.chapters]
      .sort((a, b) => a.chapter_number - b.chapter_number)
      .map(({ title, content }, at) => ({ n: at + 1, title, text: content })),
  })
  return {
    pub,
    async begin() {},
    /** In Write's own check one change is accepted; then the prologue is written, and the change saved. */
    async addPrologue() {
      const { findings } = await write.ok('bookcheck.run', id)
      await write.ok('bookcheck.decide', id, findings.find(({ kind }) => kind === 'spacing')!.id, 'yes')
      for (const chapter of book.chapters) chapter.chapter_number++
      book.chapters.push({ id: 9999, chapter_number: 1, title: 'Prologue', content: PROLOGUE, revisions: [] })
      expect(await write.ok('bookcheck.save', id)).toMatchObject({ saved: 1, missed: 0 })
    },
    async edit(from: string, to: string) {
      for (const chapter of book.chapters) chapter.content = chapter.content.replace(from, to)
    },
  }
}

/** The same words in a Word file that the person goes on writing in. */
function inWord() {
  const pub = publishForTest()
  onTestFinished(pub.end)
  const file = join(pub.ctx.USER_DATA, 'The Salt Road.docx')
  const chapters = structuredClone(BOOK)
  const save = async () =>
    writeFileSync(file, (await docx({ title: 'The Salt Road', author: 'Mara Ellison', chapters } as never)).bytes)
  return {
    pub,
    async begin(id: string) {
      await save()
      pub.choose(file)
      await pub.ok('pub.manuscriptPick', id)
    },
    async addPrologue() {
      chapters.unshift({ title: 'Prologue', text: PROLOGUE })
      for (const chapter of chapters) chapter.text = chapter.text.replace('damp.Then', 'damp. Then')
      await save()
    },
    async edit(from: string, to: string) {
      for (const chapter of chapters) chapter.text = chapter.text.replace(from, to)
      await save()
    },
  }
}

describe.each([
  ['a book in Write', inWrite],
  ['a Word file', inWord],
])('%s', (_, open) => {
  async function checked() {
    const author = open()
    const { pub } = author
    const { id } = await pub.sampleTitle()
    await author.begin(id)
    const { findings } = await pub.ok('pub.check', id)
    const about = (words: string) =>
      findings.find(({ ctx }) => ctx && `${ctx.before}${ctx.hit}${ctx.after}`.includes(words))!.id
    return {
      ...author,
      id,
      decide: (words: string, verdict: string) => pub.ok('pub.checkDecide', id, about(words), verdict),
      async make() {
        const made = await pub.ok('pub.make', id, 'txt')
        return { ...made, text: readFileSync(made.path, 'utf8') }
      },
    }
  }

  test('check, accept, add a prologue, save, make the file: each verdict stays with its own words', async () => {
    const { decide, addPrologue, make, pub, id } = await checked()
    await decide('the the boat', 'no')
    await decide('the the door', 'yes')
    // In the book by the time that the file is made: nothing to put in, and nothing to tell of.
    await decide('damp.Then', 'yes')
    await addPrologue()
    for (const again of [false, true]) {
      if (again) await pub.ok('pub.check', id)
      const { text, fixed, missed } = await make()
      expect([fixed, missed]).toEqual([1, 0])
      for (const words of ['PROLOGUE', 'the the work', 'the the boat', 'at the door', 'damp. Then'])
        expect(text).toContain(words)
    }
  })

  test('an accepted fix whose words are gone is told of once, and the pictures follow their chapters', async () => {
    const { decide, addPrologue, edit, make, pub, id } = await checked()
    await decide('the the boat', 'yes')
    await decide('the the door', 'yes')
    await pub.ok('pub.artDraw', id, { kind: 'chapter', chapter: 2, prompt: 'Forty sacks' })
    await addPrologue()
    await edit('She stood at the the door of the cabin and counted', 'She counted')
    expect(await make()).toMatchObject({ fixed: 1, missed: 1 })
    const { findings, counts } = await pub.ok('pub.checkState', id)
    expect([findings.filter(({ gone }) => gone).length, counts]).toMatchObject([1, { yes: 2, fixes: 1 }])
    expect(await make()).toMatchObject({ fixed: 1, missed: 0 })
    expect(pub.ctx.records.read(id)?.art.map(({ chapter }) => chapter)).toEqual([3])
  })

  test('chosen chapters are those that the person was shown, also after a prologue', async () => {
    const { addPrologue, pub, id } = await checked()
    const { ranAt } = await pub.ok('pub.checkState', id)
    await addPrologue()
    await pub.read(id, 'proof', { chapters: [2], again: true, ranAt })
    expect(pub.writer.asked.map(({ user }) => user.includes('Morning found them'))).toEqual([true])
    expect((await pub.ok('pub.checkState', id)).chapters.map(({ proofed }) => proofed)).toEqual([false, false, true])
    expect(await pub.ask('pub.checkRead', id, 'proof', { chapters: [2], ranAt })).toMatchObject({ code: 'changed' })
  })

  test('a file holds the text as it is when the file is made', async () => {
    const { make, edit } = await checked()
    await make()
    await edit('by itself', 'home by itself')
    expect((await make()).text).toContain('home by itself')
  })
})

test('a chapter that is cut in two keeps its picture at its head, and what the AI has read of it', async () => {
  const pub = publishForTest()
  onTestFinished(pub.end)
  const file = join(pub.ctx.USER_DATA, 'road.md')
  const prose = (name: string, words: number) =>
    Array.from({ length: words }, (_, at) => `${name}${at}${at % 9 ? '' : '.'}`).join(' ')
  const [ferry, salt, tide] = [prose('ferry', 200), prose('salt', 300), prose('tide', 200)]
  const write = (...chapters: string[]) =>
    writeFileSync(file, chapters.map((text, at) => `# Chapter ${at + 1}\n\n${text}`).join('\n\n'))
  write(`${ferry}\n\n${salt}`, tide)
  const { id } = await pub.sampleTitle()
  pub.choose(file)
  await pub.ok('pub.manuscriptPick', id)
  for (const chapter of [1, 2]) await pub.ok('pub.artDraw', id, { kind: 'chapter', chapter, prompt: 'A boat' })
  await pub.read(id, 'proof')

  write(ferry, salt, `${tide} ${prose('new', 200)}`)
  const { chapters } = await pub.ok('pub.check', id)
  expect(chapters.map(({ proofed }) => proofed)).toEqual([true, true, false])
  expect(pub.ctx.records.read(id)?.art.map(({ chapter }) => chapter)).toEqual([1, 3])
})

test('two chapters that were joined and are apart again have their own pictures', async () => {
  const pub = publishForTest()
  onTestFinished(pub.end)
  const { id } = await pub.sampleTitle()
  const prose = (name: string, words: number) => Array.from({ length: words }, (_, at) => `${name}${at}`).join(' ')
  const [short, long, last] = [prose('ferry', 150), prose('salt', 900), prose('tide', 200)]
  const show = async (...texts: string[]) => {
    pub.book.chapters.splice(0, 9, ...texts.map((text, at) => ({ title: `Chapter ${at + 1}`, text })))
    await pub.ok('pub.manuscript', id, true)
    return pub.ctx.records.read(id)?.art.map(({ chapter }) => chapter)
  }
  await show(short, long, last)
  for (const chapter of [1, 2]) await pub.ok('pub.artDraw', id, { kind: 'chapter', chapter, prompt: 'A boat' })
  expect(await show(`${short}\n\n${long}`, last)).toEqual([1, 0])
  expect(await show(short, long, last)).toEqual([1, 2])
})

test('the picture of a last chapter that went is never at the head of another', async () => {
  const pub = publishForTest()
  onTestFinished(pub.end)
  const { id } = await pub.sampleTitle()
  await pub.ok('pub.check', id)
  await pub.ok('pub.artDraw', id, { kind: 'chapter', chapter: 3, prompt: 'The tide' })
  const picturesIn = async () => {
    const files = unzipSync(readFileSync((await pub.ok('pub.make', id, 'epub')).path))
    return Object.keys(files).filter(name => name.includes('images/ch-'))
  }
  expect(await picturesIn()).toHaveLength(1)
  pub.book.chapters.pop()
  expect(await picturesIn()).toEqual([])
  pub.book.chapters.unshift({ title: 'Prologue', text: PROLOGUE })
  expect(await picturesIn()).toEqual([])
})

test('a chapter that was taken out and is back has its own picture again', async () => {
  const pub = publishForTest()
  onTestFinished(pub.end)
  const { id } = await pub.sampleTitle()
  const chapters = [...pub.book.chapters]
  const show = async (order: number[]) => {
    pub.book.chapters.splice(0, 9, ...order.map(at => chapters[at]))
    await pub.ok('pub.manuscript', id, true)
    const art = pub.ctx.records.read(id)?.art ?? []
    return order.map((_, at) => art.find(({ chapter }) => chapter === at + 1)?.prompt ?? '')
  }
  await show([0, 1, 2])
  for (const [at, { title }] of chapters.entries())
    await pub.ok('pub.artDraw', id, { kind: 'chapter', chapter: at + 1, title, prompt: `No. ${at + 1}` })
  expect(await show([0, 2])).toEqual(['No. 1', 'No. 3'])
  expect(await show([0])).toEqual(['No. 1'])
  expect(await show([2, 0])).toEqual(['No. 3', 'No. 1'])
  expect(await show([0, 1, 2])).toEqual(['No. 1', 'No. 2', 'No. 3'])
  await show([0, 2])
  chapters[1] = { title: 'Salt', text: PROLOGUE }
  expect(await show([0, 1, 2])).toEqual(['No. 1', 'No. 2', 'No. 3'])
  await show([0, 1])
  chapters.push({ title: 'Epilogue', text: 'Years later the estuary was a field, and nobody asked for salt.' })
  expect(await show([0, 1, 3])).toEqual(['No. 1', 'No. 2', ''])
  expect(await show([0, 1, 2, 3])).toEqual(['No. 1', 'No. 2', 'No. 3', ''])
})

test('the picture of a chapter that was taken out heads no chapter of another book', async () => {
  const pub = publishForTest()
  onTestFinished(pub.end)
  const { id } = await pub.sampleTitle()
  const heads = () => pub.ctx.records.read(id)?.art.map(({ chapter }) => chapter)
  const [, salt] = pub.book.chapters
  await pub.ok('pub.manuscript', id, true)
  await pub.ok('pub.artDraw', id, { kind: 'chapter', chapter: 2, title: 'Salt', prompt: 'Sacks' })
  pub.book.chapters.splice(1, 1)
  await pub.ok('pub.manuscript', id, true)
  const file = join(pub.ctx.USER_DATA, 'other.md')
  writeFileSync(file, `# Oil\n\nQuite another book begins here, with lamps.\n\n# Salt\n\n${PROLOGUE}`)
  pub.choose(file)
  await pub.ok('pub.manuscriptPick', id)
  await pub.ok('pub.manuscript', id, true)
  expect(heads()).toEqual([0])
  pub.book.chapters.push(salt)
  await pub.ok('pub.manuscriptClear', id)
  await pub.ok('pub.manuscript', id, true)
  expect(heads()).toEqual([pub.book.chapters.length])
})

test('an accepted note that stood alone on its line is written out, and the book is checked on', async () => {
  const pub = publishForTest()
  onTestFinished(pub.end)
  const file = join(pub.ctx.USER_DATA, 'road.md')
  const write = (note: string) => writeFileSync(file, `# The Ferry\n\n${FERRY}\n\n${note}\n\n# Salt\n\n${SALT}`)
  write('xxx')
  const { id } = await pub.sampleTitle()
  pub.choose(file)
  await pub.ok('pub.manuscriptPick', id)
  const note = (await pub.ok('pub.check', id)).findings.find(({ quote }) => quote === 'xxx')!
  await pub.ok('pub.checkDecide', id, note.id, 'yes')
  write('The boat went by itself.')
  expect((await pub.ok('pub.check', id)).findings.map(({ quote }) => quote)).not.toContain('xxx')
})
