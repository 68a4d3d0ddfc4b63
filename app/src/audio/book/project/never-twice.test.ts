// Whatever was recorded once is never to record again while its words sound the same, in any order of edits, other
// speakers, other voices and snapshots.

import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { Project } from './project.ts'
import type { Line } from './records.ts'
import { isToRecord } from './to-record.ts'

const root = mkdtempSync(join(tmpdir(), 'never-twice-'))
afterAll(() => rmSync(root, { recursive: true }))

const PEOPLE = ['Mara', 'Osric', 'Nell']
const BOOKS: Record<string, string[]> = {
  en: [
    '“Yes.”',
    '“Wait,” said Mara, “it is late.”',
    '“No.” said Nell.',
    'Nobody spoke.',
    'The boat lay still. Nobody spoke.',
  ],
  de: [
    '„Ja.“, sagte Osric.',
    '»Nein.«',
    'Niemand sprach.',
    'Es regnete am 3. Mai.',
    'Das Boot lag still. Niemand sprach.',
  ],
  ja: ['「はい。」とMaraは言った。', '「待て！」', '誰も話さなかった。', '雨が降った。船は静かだった。'],
}

const SOUND = Buffer.alloc(60)
SOUND.write('RIFF', 0)
SOUND.write('WAVE', 8)

function dice(seed: number) {
  let state = seed
  return (n: number) => {
    state = (state * 48271) % 2147483647
    return state % n
  }
}

test.each(Object.keys(BOOKS).flatMap(lang => [6, 12, 19, 59, 275].map(seed => [lang, seed] as const)))(
  '%s (%i)',
  (lang, seed) => {
    const random = dice(seed * 6007)
    const pick = <T>(list: readonly T[]) => list[random(list.length)]
    const text = () => Array.from({ length: 8 }, () => pick(BOOKS[lang])).join('\n\n')
    let book = Project.create(root, { chapters: [text(), text()].map(text => ({ title: '', text })) })
    const { settings } = book.data
    Object.assign(settings, { lang, engine: 'kokoro', mode: 'cast' })
    settings.voices.narrator = 'v0'
    book.data.cast = PEOPLE.map((name, n) => ({ key: name.toLowerCase(), name, gender: 'female', voice: `v${n + 1}` }))

    const chapters = () => book.data.chapters.map(({ id }) => book.chapter(id))
    const cutAgain = () => {
      for (const chapter of chapters()) book.saveChapter(book.relineChapter(chapter))
    }
    const soundsOf = (wanted: (line: Line) => boolean) => {
      const counts = new Map<string, number>()
      for (const { id, lines } of chapters())
        for (const line of lines.filter(wanted)) {
          const sound = [id, line.text, line.voice, line.fp].join(' ')
          counts.set(sound, (counts.get(sound) ?? 0) + 1)
        }
      return counts
    }
    function record() {
      for (const chapter of chapters()) {
        book.refreshFingerprints(chapter)
        mkdirSync(book.audioDir(chapter.id), { recursive: true })
        for (const line of chapter.lines.filter(isToRecord))
          writeFileSync(join(book.audioDir(chapter.id), book.addTake(chapter, line, { secs: 1 }).file), SOUND)
        book.refreshFingerprints(chapter)
        book.saveChapter(chapter)
      }
    }

    const CHANGES = [
      record,
      () => {
        book.data.settings.mode = book.data.settings.mode === 'cast' ? 'single' : 'cast'
        cutAgain()
      },
      () => {
        const chapter = pick(chapters())
        chapter.attribution = { ...chapter.attribution, [`${random(8)}:0`]: pick(PEOPLE).toLowerCase() }
        cutAgain()
      },
      () => {
        const { id, paragraphs } = pick(chapters())
        const at = random(paragraphs.length)
        book.editParagraph(
          id,
          at,
          random(2) && paragraphs.length > 3 ? '' : `${pick(BOOKS[lang])}\n\n${paragraphs[at]}`,
        )
      },
      () => void (book.data.settings.voices.narrator = pick(['v0', 'v9'])),
      () => void (book.data.pronounce = random(2) ? [] : [{ written: 'Nobody', spoken: 'Nobuddy' }]),
      () => {
        book.save()
        book = Project.open(book.dir)
      },
      () => void book.snapshot(''),
      () => {
        if (book.data.snapshots.length) book.restore(pick(book.data.snapshots).id)
      },
    ]
    const most = new Map<string, number>()
    record()
    for (let step = 0; step < 30; step++) {
      for (const [sound, n] of soundsOf(({ status }) => status === 'ok'))
        most.set(sound, Math.max(n, most.get(sound) ?? 0))
      pick(CHANGES)()
      for (const chapter of chapters()) book.refreshFingerprints(chapter)
      const ready = soundsOf(({ status }) => status === 'ok')
      for (const [sound, n] of soundsOf(() => true))
        expect(ready.get(sound) ?? 0, sound).toBeGreaterThanOrEqual(Math.min(n, most.get(sound) ?? 0))
    }
  },
)
