// Whether a recorded audiobook knows which of its recordings still fit. In random lives of small books their authors edit
// them, exchange marks, change speakers, voices, engines, speeds, notes and pronunciations, go back to snapshots, close and
// open the book, and record what it says is to record. “ and ", … and three full stops, dashes with and without blanks sound
// alike; I ’ll and I’ll do not.
//
//   npm run bench -- recordings FOLDER        with -v each line that went wrong, and what led to it
//   npm run bench -- recordings FOLDER fr     only French ones

import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chance, count, isLong, pick, seed, showCounts, wanted } from '../../../../test/figures.ts'
import { novelsAsked, paragraphsOf } from '../../../../test/novels.ts'
import { Project } from './project.ts'
import type { Chapter, Line, Settings, Take } from './records.ts'

const [LIVES, STEPS_OF_A_LIFE] = [120, 14]

function one(text: string, pattern: RegExp, put: string) {
  const found = pick<RegExpExecArray | undefined>([...text.matchAll(pattern)])
  return found ? text.slice(0, found.index) + put + text.slice(found.index + found[0].length) : text
}
const EDITS: ((text: string) => string)[] = [
  text => text.replace(/[“”„]/g, '"').replace(/[‘’]/g, "'"),
  text => text.replace(/"([^"]*)"/g, '“$1”').replaceAll("'", '’'),
  text => (text.includes('…') ? text.replaceAll('…', '...') : text.replaceAll('...', '…')),
  text => text.replace(/\s?[—–]\s?/g, pick([' – ', '—'])),
  text => one(text, /\s?[—–]\s?/g, ', '),
  text => one(text, /[.?](?=\s|$)/g, pick(['.', '?'])),
  text => one(text, /,|\s\p{L}+|(?<=\p{L})['’](?=\p{L})/gu, ''),
  text => one(text, /\p{Ll}/gu, pick([...'aeiou'])),
  text => one(text, /(?<=\p{L})(?=['’]\p{L})/gu, ' '),
]

/** What each engine hears of how a line is to be said. */
const HEARS: Record<string, string> = {
  kokoro: 'speed',
  'service:openai': 'speed notes tone',
  'service:google': 'notes',
}
const VOICES = Object.keys(HEARS).flatMap(engine =>
  ['a', 'b'].map(narrator => ({ engine, voices: { narrator, male: 'b', female: 'c', extras: [] } })),
)
type Said = ReturnType<Project['lineSpec']> & Pick<Settings, 'engine' | 'toneRead'>
function soundOf({ spoken, voice, speed, style, engine, toneRead }: Said) {
  const words = spoken
    .replace(/[‘’ʼ]/g, "'")
    .replaceAll('…', '...')
    .replace(/\.\s?\.\s?\.[.\s]*/g, '…')
    .replace(/\s+-+\s+|--+|[–—]+/g, '—')
    .replace(/["“”„«»]|(?<![\p{L}\p{N}])'|'(?![\p{L}\p{N}])/gu, ' " ')
    .replace(/\s*([.,;:?!…—()])\s*/g, ' $1 ')
  const how = Object.entries({ speed: speed.toFixed(2), notes: style.instruct, tone: toneRead })
  const heard = how.map(([name, value]) => (HEARS[engine!].includes(name) && value) || '')
  return JSON.stringify([words.match(/\S+/g), engine, voice, heard])
}

const [KEPT, AGAIN] = ['keep a recording of something else', 'are to record again in vain']
const novels = await novelsAsked()
const root = mkdtempSync(join(tmpdir(), 'recordings-'))

const SPEECH = ['“Go away,” said Tom.', '“Go away.”']
const STYLES = [{}, { instruct: 'tired' }, { speed: 1.2 }].map(style => ({ style }))
/** Answers the lines that went wrong, each with what led to it. */
function life(language: string, prose: string[]) {
  const text = () => [...Array.from({ length: 5 }, () => pick(prose)), ...SPEECH].join('\n\n')
  let book = Project.create(root, { chapters: [text(), text()].map(text => ({ title: '', text })) })
  const chapters = () => book.data.chapters.map(({ id }) => book.chapter(id))
  const fileOf = ({ id }: Chapter, { file }: Take) => join(book.audioDir(id), file)
  const sayingNow = (line: Line): Said => ({ ...book.data.settings, ...book.lineSpec(line) })
  const isRecorded = ({ status }: Line) => status === 'ok' || status === 'flagged'
  const said = new Map<string, Said>()
  function record() {
    for (const chapter of chapters()) {
      mkdirSync(book.audioDir(chapter.id), { recursive: true })
      for (const line of chapter.lines) {
        if (isRecorded(line) || (line.locked && line.status === 'stale')) continue
        const file = fileOf(chapter, book.addTake(chapter, line, { secs: 1 }))
        writeFileSync(file, 'RIFF    WAVE')
        said.set(file, sayingNow(line))
        book.pruneTakes(chapter, line)
      }
    }
    book.refreshAll()
  }

  const before = new Map<string, string>()
  function edited(text: string) {
    const now = (chance() < 0.3 && before.get(text)) || pick(EDITS)(text) || text
    before.set(now, text)
    return now
  }
  function set(what: object, ...values: object[]) {
    const value = pick(values)
    Object.assign(what, value)
    if ('mode' in value || 'attribution' in value) for (const chapter of chapters()) book.relineChapter(chapter)
    book.refreshAll()
    book.save()
  }
  const SPEAKERS = { '0:0': 'mary', '5:0': 'tom', '6:0': 'mary' }
  const STEPS: Record<string, (chapter: Chapter) => unknown> = {
    'edits a paragraph': ({ id, paragraphs }) => book.editParagraph(id, 1, edited(paragraphs[1])),
    'takes a new text': ({ id, paragraphs }) =>
      book.replaceText(id, [pick(prose), ...paragraphs.slice(1).map(edited)].join('\n\n')),
    'names speakers': chapter => set(chapter, { attribution: {} }, { attribution: SPEAKERS }),
    'directs a line': ({ lines }) => set(pick(lines), ...STYLES),
    'says a line otherwise': ({ lines }) => set(pick(lines), { textOverride: undefined }, { textOverride: 'Indeed.' }),
    'locks a line': ({ lines }) => set(pick(lines), { locked: true }, { locked: false }),
    'has one voice or many': () => set(book.data.settings, { mode: 'cast' }, { mode: 'single' }),
    'changes voices': () => set(book.data.settings, ...VOICES),
    'changes speed or tone': () =>
      set(book.data.settings, { speed: 1 }, { speed: 1.1 }, { toneRead: null }, { toneRead: 'serious' }),
    'changes Tom': () => set(book.data.cast[0], { style: '' }, { style: 'gruff' }, { speed: 1 }, { speed: 1.2 }),
    'changes how a word is said': () =>
      set(book.data, { pronounce: [] }, { pronounce: [{ written: 'the', spoken: 'thee' }] }),
    'takes a snapshot': () => book.snapshot(''),
    'goes back to a snapshot': () => book.data.snapshots.length && book.restore(pick(book.data.snapshots).id),
    'opens the book anew': () => (book = Project.open(book.dir)),
    records: record,
    'records again': record,
  }

  const told: string[] = []
  const wrong = new Map<string, string>()
  function look(chapter: Chapter) {
    const gone = (chapter.gone ?? []).flatMap(({ takes }) => takes)
    for (const line of chapter.lines) {
      const now = sayingNow(line)
      const saidIn = (take: Take) => said.get(fileOf(chapter, take))!
      const fits = (take: Take) => existsSync(fileOf(chapter, take)) && soundOf(saidIn(take)) === soundOf(now)
      const kept = isRecorded(line) && line.takes[line.take]
      const there = kept || (!line.locked && [...line.takes, ...gone].find(fits))
      if (!there || (kept && fits(kept))) continue
      const words = `now ${now.spoken}\n  was ${saidIn(there).spoken}`
      wrong.set(line.id, `${kept ? KEPT : AGAIN}: ${told.join(', ')}\n  ${words}`)
    }
  }
  const [tom, mary] = [{ name: 'Tom', gender: 'male' } as const, { name: 'Mary', gender: 'female' } as const]
  book.data.cast = [tom, mary].map(one => ({ key: one.name.toLowerCase(), ...one }))
  set(book.data.settings, { lang: language, mode: 'cast', ...VOICES[0] })
  record()
  for (let step = 0; step < STEPS_OF_A_LIFE; step++) {
    const name = pick(Object.keys(STEPS))
    told.push(name)
    STEPS[name](pick(chapters()))
    chapters().forEach(look)
  }
  return [...wrong.values()]
}

for (const language of ['en', 'de', 'fr', 'it'].filter(name => name.startsWith(wanted))) {
  const prose = novels
    .filter(novel => novel.language === language)
    .flatMap(paragraphsOf)
    .filter(text => text.length > 30 && text.length < 300 && /[“"‘’«»„—–]/.test(text))
  if (!prose.length) continue
  seed(Number.parseInt(language, 36))
  const wrong = Array.from({ length: LIVES }, () => life(language, prose)).flat()
  if (isLong) console.log(wrong.join('\n'))
  const kept = wrong.filter(line => line.startsWith(KEPT)).length
  count([language], { books: LIVES, [`lines that ${KEPT}`]: kept, [AGAIN]: wrong.length - kept })
}
rmSync(root, { recursive: true })
showCounts()
