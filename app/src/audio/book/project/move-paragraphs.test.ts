import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { moveParagraphs } from './move-paragraphs.ts'
import { Project } from './project.ts'

const root = mkdtempSync(join(tmpdir(), 'move-paragraphs-'))
afterAll(() => rmSync(root, { recursive: true }))

const SOUND = Buffer.alloc(60)
SOUND.write('RIFF', 0)
SOUND.write('WAVE', 8)

test.each([
  ['the end of a chapter', 2, 5, 0],
  ['its middle', 1, 3, 4],
  ['all of it', 0, 5, 5],
])('%s goes to another one with its speakers, scenes and recordings', (_, from, to, at) => {
  // Each quote names who says it, so that a slip shows.
  const text = (n: number) =>
    Array.from({ length: 5 }, (_, para) => {
      const [a, b] = [para % 2 ? 'ann' : 'bob', para % 3 ? 'bob' : 'ann']
      return `${para === 3 ? '* * *\n\n' : ''}“It is I, ${a}, on day ${n}${para}.” Nobody spoke. “And it is ${b} now.”`
    }).join('\n\n')
  const book = Project.create(root, { chapters: [1, 2].map(n => ({ title: '', text: text(n) })) })
  Object.assign(book.data.settings, { mode: 'cast', engine: 'kokoro' })
  book.data.cast = ['ann', 'bob'].map(key => ({ key, name: key, gender: 'female', voice: `v-${key}` }))
  const chapters = () => book.data.chapters.map(({ id }) => book.chapter(id))
  for (const chapter of chapters()) {
    const said = chapter.paragraphs.flatMap((paragraph, para) =>
      Array.from(paragraph.matchAll(/ann|bob/g), ([name], q) => [`${para}:${q}`, name]),
    )
    chapter.attribution = Object.fromEntries(said)
    book.relineChapter(chapter)
    mkdirSync(book.audioDir(chapter.id), { recursive: true })
    for (const line of chapter.lines)
      writeFileSync(join(book.audioDir(chapter.id), book.addTake(chapter, line, { secs: 1 }).file), SOUND)
    book.saveChapter(chapter)
  }
  const [source, target] = chapters()
  const scene = source.paragraphs[3]
  moveParagraphs(book, source, [from, to], target, at)
  rmSync(book.audioDir(source.id), { recursive: true })
  book.save()

  const [left, whole] = Project.open(book.dir).data.chapters.map(({ id }) => Project.open(book.dir).chapter(id))
  expect([left.paragraphs.length, whole.paragraphs.length]).toEqual([5 - to + from, 5 + to - from])
  book.findLostSound(target)
  expect(new Set(target.lines.map(({ status }) => status))).toEqual(new Set(['ok']))
  for (const { voice, text } of [...left.lines, ...whole.lines])
    expect(/ann|bob/.exec(text)?.[0] ?? 'narrator', text).toBe(voice)
  const scenes = [left, whole].flatMap(({ paragraphs, scenes }) => scenes.map(n => paragraphs[n]))
  expect(scenes).toContain(scene)
})
