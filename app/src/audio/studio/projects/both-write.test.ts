// A book goes on changing in Write and in its audiobook, in any order: no word is lost or said twice, and what was
// recorded stays so.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testStudio } from '../each-test.fixture.ts'

const WORDS = 'boat lamp gull rope tide salt fog bell mast oar net pier reef sand wind wave star moon keel knot'.split(
  ' ',
)
const SOUND = Buffer.alloc(60)
SOUND.write('RIFF', 0)
SOUND.write('WAVE', 8)

interface Sentence {
  written: string
  /** As the author has it in the audiobook, once they reworded it there. */
  own?: string
}

test.each([3, 8, 21, 34, 55, 89])('orders of %i', async start => {
  let seed = start * 7919
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed % below
  }
  let made = 0
  const tail = () => Array.from({ length: 7 }, () => WORDS[random(WORDS.length)]).join(' ')
  const sentence = (): Sentence => ({ written: `S${++made}x ${tail()}.` })
  const reworded = (text: string) => `S${++made}x${text.slice(text.indexOf(' '))}`
  const paragraphs = () => Array.from({ length: 1 + random(5) }, () => Array.from({ length: 1 + random(3) }, sentence))
  const book = Array.from({ length: 4 }, () => ({ title: '', paragraphs: paragraphs() }))

  const account = {
    async callQ(query: string) {
      const { from = 0, to = 999 } = Object.fromEntries(new URLSearchParams(query))
      const chapters = book.map(({ title, paragraphs }, at) => ({
        n: at + 1,
        title: title || `Chapter ${at + 1}`,
        text: paragraphs.map(sentences => sentences.map(({ written }) => written).join(' ')).join('\n\n'),
      }))
      const asked = chapters.filter(({ n }) => n >= Number(from) && n <= Number(to))
      return { status: 200, json: { success: true, title: 'Boats', chapters: asked } }
    },
  }
  let { studio, home } = testStudio({ account })
  const { draftId } = await studio.importDraft({ kind: 'text-book', id: 7 })
  const { id: pid } = await studio.createFromDraft(draftId)
  const chapters = () => studio.project(pid).data.chapters.map(({ id }) => studio.project(pid).chapter(id))
  const recordedLines = () =>
    chapters().flatMap(({ lines }) => lines.flatMap(({ status, text }) => (status === 'ok' ? text : [])))
  function record() {
    const project = studio.project(pid)
    for (const chapter of chapters()) {
      mkdirSync(project.audioDir(chapter.id), { recursive: true })
      for (const line of chapter.lines.filter(({ status }) => status !== 'ok'))
        writeFileSync(join(project.audioDir(chapter.id), project.addTake(chapter, line, { secs: 1 }).file), SOUND)
      project.saveLines(chapter)
    }
  }

  const CHANGES: ((at: number) => unknown)[] = [
    at => {
      const one = book[at].paragraphs[random(book[at].paragraphs.length)][0]
      one.written = reworded(one.written)
    },
    at => book[at].paragraphs[0].splice(random(2), 0, sentence()),
    at => book.splice(at, 0, { title: '', paragraphs: paragraphs() }),
    at => book.splice(random(book.length), 0, ...book.splice(at, 1)),
    at => Object.assign(book[at], { title: `Named ${++made}` }),
    at => {
      const { paragraphs } = book[at]
      if (paragraphs.length > 1)
        book.splice(at + 1, 0, { title: '', paragraphs: paragraphs.splice(1 + random(paragraphs.length - 1)) })
    },
    at => book[at + 1] && book[at].paragraphs.push(...book.splice(at + 1, 1)[0].paragraphs),
    async () => {
      const all = book.flatMap(({ paragraphs }) => paragraphs.flat())
      const one = all[random(all.length)]
      const before = one.own ?? one.written
      const own = reworded(before)
      // Else the audiobook has still to hear of it.
      for (const { id, paragraphs } of chapters())
        for (const [pi, text] of paragraphs.entries())
          if (text.includes(before)) {
            await studio.editParagraph(pid, id, pi, text.replace(before, own))
            one.own = own
          }
    },
  ]
  for (let step = 0; step < 12; step++) {
    await CHANGES[random(CHANGES.length)](random(book.length))
    if (random(3)) continue
    if (!random(3)) ({ studio, home } = testStudio({ account, home }))
    record()
    const recorded = recordedLines()
    await studio.bookChanged(7)
    const said = chapters().flatMap(({ paragraphs }) => paragraphs.join(' ').split(/(?<=\.) /))
    const wanted = book.flatMap(({ paragraphs }) => paragraphs.flat().map(({ written, own }) => own ?? written))
    expect(said.toSorted(), `step ${step}`).toEqual(wanted.toSorted())
    const now = new Set(recordedLines())
    const left = new Set(chapters().flatMap(({ lines }) => lines.map(({ text }) => text)))
    expect(recorded.filter(text => left.has(text) && !now.has(text))).toEqual([])
  }
})
