import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, describe, expect, test, vi } from 'vitest'
import { hashIndex } from './line-sound.ts'
import { Project, sha, writeJson } from './project.ts'
import type { CastMember, Chapter, Line } from './records.ts'
import { commitLaidOut, layOutSnapshot } from './restoring.ts'

const root = mkdtempSync(join(tmpdir(), 'books-'))
afterAll(() => rmSync(root, { recursive: true }))

const make = (...texts: string[]) =>
  Project.create(root, { title: 'Corran Point', chapters: texts.map((text, n) => ({ title: `No. ${n + 1}`, text })) })
const first = (book: Project) => book.chapter(book.data.chapters[0].id)
const reopened = (book: Project) => Project.open(book.dir)

function speak(book: Project, chapter: Chapter, line: Line, info = {}) {
  const n = Math.max(-1, ...line.takes.map(take => take.n)) + 1
  mkdirSync(book.audioDir(chapter.id), { recursive: true })
  writeFileSync(book.takePath(chapter.id, line, n), `${line.text} ${n}`)
  book.addTake(chapter, line, { secs: 2, ...info })
}
function record(book: Project, chapter: Chapter, line: Line, info = {}) {
  speak(book, chapter, line, info)
  book.refreshFingerprints(chapter)
  book.saveChapter(chapter)
}
const member = (key: string, more: Partial<CastMember> = {}): CastMember => ({
  key,
  name: key,
  gender: 'male',
  ...more,
})

function cast(book: Project, attribution: Record<string, string>) {
  book.data.settings.mode = 'cast'
  book.data.cast = [...new Set(Object.values(attribution))].map(key => member(key))
  const chapter = first(book)
  chapter.attribution = attribution
  book.saveChapter(book.relineChapter(chapter))
  return chapter
}
const speakers = (chapter: Chapter) =>
  chapter.lines.filter(line => line.kind === 'quote').map(line => `${line.text} ${line.voice}`)

describe('the folder', () => {
  test('a chapter without a title is named in the book’s language', () => {
    const book = make('Es regnete.')
    book.data.settings.lang = 'de'
    expect(book.addChapter('', 'Noch immer.').title).toBe('Kapitel 2')
  })

  test('a book is made, listed and read back; a scene mark is no paragraph', () => {
    const book = make('* * *\n\nOne.\n\n* * *\n\n***\n\nTwo.\n\n—', '')
    expect(first(book)).toMatchObject({ paragraphs: ['One.', 'Two.'], scenes: [1] })
    const added = book.addChapter('', 'Before it all.', 0)
    book.save()
    expect(added.title).toBe('Chapter 3')
    const again = reopened(book)
    expect(again.data).toEqual(book.data)
    expect(again.data.chapters.map(({ title, words }) => [title, words])).toEqual([
      ['Chapter 3', 3],
      ['No. 1', 2],
      ['No. 2', 0],
    ])
    expect(again.chapter(added.id)).toEqual(added)
    expect(Project.list(root).find(row => row.id === book.data.id)).toMatchObject({
      title: 'Corran Point',
      chapters: 3,
      progress: null,
    })
  })

  test('a book without chapters is one file', () => {
    const book = make()
    expect(readdirSync(book.dir)).toEqual(['project.json'])
  })

  test('broken projects are left out of the list and can’t be opened', () => {
    const folder = mkdtempSync(join(tmpdir(), 'broken-'))
    mkdirSync(join(folder, 'empty'))
    writeFileSync(join(folder, 'stray.txt'), '')
    for (const [name, text] of [
      ['cut', '{"id":"p1","cha'],
      ['list', '[]'],
      ['null', 'null'],
    ]) {
      mkdirSync(join(folder, name))
      writeFileSync(join(folder, name, 'project.json'), text)
      expect(() => Project.open(join(folder, name))).toThrow('This audiobook project could not be read.')
    }
    expect(Project.list(folder)).toEqual([])
    expect(Project.list(join(folder, 'missing'))).toEqual([])
    expect(readFileSync(join(folder, 'cut', 'project.json'), 'utf8')).toBe('{"id":"p1","cha')
    rmSync(folder, { recursive: true })
  })

  test('a book whose list of chapters is broken can’t be opened; other lists start empty', () => {
    const book = make('One.')
    const write = (more: object) => writeJson(join(book.dir, 'project.json'), { ...book.data, ...more })
    write({ chapters: [null] })
    expect(() => reopened(book)).toThrow('This audiobook project could not be read.')
    write({ cast: null, pronounce: [null], snapshots: 5 })
    expect(reopened(book).data).toMatchObject({ cast: [], pronounce: [], snapshots: [] })
  })

  test.each(['', '{"paragraphs":["One."]}', '{"paragraphs":["One."],"lines":[{"text":"One."}]}'])(
    'the broken chapter file %j is no chapter, and stays',
    text => {
      const book = make('One.')
      const [{ id }] = book.data.chapters
      writeFileSync(book.chapterFile(id), text)
      expect(() => reopened(book).chapter(id)).toThrow('Chapter not found.')
      expect(readFileSync(book.chapterFile(id), 'utf8')).toBe(text)
    },
  )

  test('files are JSON with one space of indent', () => {
    const file = join(root, 'x.json')
    const value = {
      a: '“x”',
      none: undefined,
      list: [1, { b: [2, {}] }, []],
      empty: [],
      deep: { c: [null] },
      ['__proto__']: 1,
    }
    for (const each of [value, {}, [value, 1], null]) {
      writeJson(file, each)
      expect(readFileSync(file, 'utf8')).toBe(JSON.stringify(each, null, 1))
    }
  })

  test('missing settings get their defaults, key by key', () => {
    const dir = join(root, 'old')
    mkdirSync(dir)
    writeFileSync(
      join(dir, 'project.json'),
      '{"id":"old","chapters":[],"settings":{"pauses":{"line":0.5},"speed":1.1}}',
    )
    const { settings } = Project.open(dir).data
    expect(settings).toMatchObject({
      speed: 1.1,
      pace: 'natural',
      pauses: { line: 0.5, paragraph: 0.9, commaMax: 0.32 },
    })
    expect(settings).not.toHaveProperty('starterSet')
  })

  test.each(['..', '', '.', 'a/b', '../../x', 'c1\0', '__proto__', undefined])('the id %j never becomes a path', id => {
    const book = make('One.')
    record(book, first(book), first(book).lines[0])
    const files = () => readdirSync(book.dir, { recursive: true }).sort()
    const before = files()
    expect(() => book.removeChapter(id as string)).toThrow('Chapter not found.')
    expect(() => book.chapter(id as string)).toThrow('Chapter not found.')
    expect(() => book.restore(id as string)).toThrow('That snapshot is gone.')
    expect(() => book.takePath(first(book).id, { id: id as string }, 0)).toThrow('That sentence is gone.')
    expect(files()).toEqual(before)
  })

  test('a removed chapter is gone with its recordings', () => {
    const book = make('One.', 'Two.')
    const chapter = first(book)
    record(book, chapter, chapter.lines[0])
    book.removeChapter(chapter.id)
    expect(() => book.chapter(chapter.id)).toThrow('Chapter not found.')
    expect(existsSync(book.audioDir(chapter.id))).toBe(false)
    expect(book.data.chapters).toHaveLength(1)
  })

  test('a job that ends after its chapter was removed does not bring it back', () => {
    const book = make('One.', 'Two.')
    const [, chapter] = book.data.chapters.map(({ id }) => book.chapter(id))
    book.removeChapter(chapter.id)
    book.saveChapter(chapter)
    expect(readdirSync(join(book.dir, 'chapters'))).toEqual([`${book.data.chapters[0].id}.json`])
    expect(() => book.chapter(chapter.id)).toThrow('Chapter not found.')
  })

  test('progress is kept without counting as a change', () => {
    const book = make('One.')
    const { updated } = book.data
    expect(book.noteProgress({ lines: 5, ok: 2, flagged: 1 })).toBe(true)
    expect(book.noteProgress({ lines: 5, ok: 2, flagged: 1 })).toBe(false)
    expect(reopened(book).data).toMatchObject({ updated, progress: { lines: 5, done: 3, flagged: 1 } })
  })
})

describe('what a line sounds like', () => {
  test('the fingerprint', () => {
    const book = make('Hello.')
    Object.assign(book.data.settings, {
      engine: 'kokoro',
      voices: { ...book.data.settings.voices, narrator: 'kokoro:af_heart' },
    })
    const chapter = first(book)
    book.refreshFingerprints(chapter)
    expect(chapter.lines[0].fp).toBe(sha('Hello.|kokoro:af_heart|kokoro|1.00||0'))
    expect(sha('abc')).toBe('a9993e364706816a')
    expect(hashIndex('ab', 4)).toBe(1)
  })

  test.each([
    ['kokoro', ['speed']],
    ['storyteller', ['speed', 'note', 'tone']],
    ['service:openai', ['speed', 'note', 'tone']],
    ['service:google', ['note']],
    ['service:azure', ['speed']],
    ['service:dashscope', []],
  ])('of speed, note and tone, %s hears %j', (engine, heard) => {
    const book = make('Hello.')
    const { settings } = book.data
    const chapter = first(book)
    const [line] = chapter.lines
    settings.engine = engine
    const changes = {
      speed: () => void (settings.speed += 0.1),
      note: () => void (line.style.instruct = 'tired'),
      tone: () => void (settings.toneRead = 'serious'),
    }
    const outdated = Object.entries(changes).flatMap(([name, change]) => {
      book.refreshFingerprints(chapter)
      record(book, chapter, line)
      change()
      book.refreshAll()
      return line.status === 'stale' ? name : []
    })
    expect(outdated).toEqual(heard)
  })

  test.each([
    [
      'en',
      `"Wait... it's O'Dowd," he said. "'Tis the '60s - or 5'11"!"`,
      '“Wait… it’s O’Dowd,” he said. “’Tis the ’60s — or 5’11”!”',
    ],
    ['en', '‘Go,’ she said. ‘It was the boys’ boat.’', '“Go,” she said. “It was the boys’ boat.”'],
    ['fr', `"Où est l'eau ?" dit-il...`, '« Où est l’eau ? » dit-il…'],
    ['de', '»Ja«, sagte sie. "Es war 1906."', '„Ja“, sagte sie. „Es war 1906.“'],
    ['zh', '“好。”他说。', '「好。」他说。'],
    ['ko', "그는 '좋다'고 했다.", '그는 “좋다”고 했다.'],
  ])('%s: other marks are shown and cost no recording', (lang, before, after) => {
    const book = make(before)
    Object.assign(book.data, { pronounce: [{ written: "O'Dowd", spoken: 'oh-DOWD' }] })
    book.data.settings.lang = lang
    const chapter = first(book)
    book.refreshFingerprints(chapter)
    for (const line of chapter.lines) record(book, chapter, line)
    book.replaceText(chapter.id, after)
    expect(chapter.lines.map(({ status }) => status)).toEqual(chapter.lines.map(() => 'ok'))
    const shown = chapter.lines.map(({ text }) => text).join('')
    expect(shown.replaceAll(' ', '')).toBe(after.replaceAll(' ', ''))
  })

  test.each([
    ['en', 'So were they.', 'So we’re they.'],
    ['en', "Miss O'Dowd left.", "Miss O' Dowd left."],
    ['en', 'I ’ll go.', 'I’ll go.'],
    ['en', '“They can ’t,” he said.', '"They can\'t," he said.'],
    ['de', 'Wie geht ’s dir?', 'Wie geht’s dir?'],
    ['it', 'Venne dall ’altra parte.', 'Venne dall’altra parte.'],
    ['en', 'He left.', 'He left?'],
    ['en', 'He left…', 'He left.'],
    ['en', 'He was 5\'11" tall.', 'He was 5\'10" tall.'],
    ['en', 'A well-known man.', 'A well — known man.'],
    ['de', 'Ein Rohr von 6" lag da.', "Ein Rohr von 6' lag da."],
  ])('%s: %s is not %s', (lang, before, after) => {
    const book = make(before)
    book.data.settings.lang = lang
    const chapter = first(book)
    book.refreshFingerprints(chapter)
    record(book, chapter, chapter.lines[0])
    book.replaceText(chapter.id, after)
    expect(chapter.lines[0].status).toBe('new')
  })

  test.each([
    ['their own voice', { voice: 'own', defaultGroup: 'child' as const }, 'own'],
    ['their gender’s voice', {}, 'm'],
    ['no voice for their group', { defaultGroup: 'child' as const }, 'n'],
    ['a minor one shares the extras', { defaultGroup: 'child' as const, minor: true }, 'x1'],
    ['a made-up group', { defaultGroup: 'extras' as 'child' }, 'n'],
  ])('the voice of a character: %s', (_, more, voice) => {
    const book = make('One.')
    Object.assign(book.data.settings, {
      mode: 'cast',
      voices: {
        narrator: 'n',
        male: 'm',
        female: null,
        neutral: null,
        child: null,
        elder: null,
        extras: ['x0', 'x1', 'x2', 'x3'],
      },
    })
    book.data.cast = [member('ab', more)]
    expect([book.voiceFor('ab'), book.voiceFor('constructor'), book.voiceFor('narrator')]).toEqual([voice, 'n', 'n'])
    book.data.settings.mode = 'single'
    expect(book.voiceFor('ab')).toBe('n')
  })

  test('say-it-as, speeds and pronunciations reach the voice, and the book’s text stays', () => {
    const book = make('Mr. Holmes came.')
    const chapter = first(book)
    Object.assign(chapter.lines[0], { textOverride: 'Mister Holmes', style: { speed: 1.1 } })
    book.data.pronounce = [{ written: 'holmes', spoken: 'HOHMZ' }]
    book.data.settings.speed = 0.9
    book.refreshAll()
    expect(reopened(book).chapter(chapter.id).lines[0]).toMatchObject({
      text: 'Mr. Holmes came.',
      spoken: 'Mister HOHMZ',
    })
    expect(book.lineSpec(chapter.lines[0]).speed.toFixed(2)).toBe('0.99')
  })
})

describe('takes', () => {
  const withTakes = (count: number, chosen: number) => {
    const book = make('One.')
    const chapter = first(book)
    const line = chapter.lines[0]
    for (let n = 0; n < count; n++) record(book, chapter, line)
    line.take = chosen
    return {
      book,
      chapter,
      line,
      files: () =>
        readdirSync(book.audioDir(chapter.id))
          .map(name => Number(name.split('.')[1]))
          .sort(),
    }
  }

  test.each([
    [7, [2, 3, 4, 5, 6, 7], 5],
    [0, [0, 3, 4, 5, 6, 7], 0],
  ])('pruned to six with take %d chosen', (chosen, left, index) => {
    const { book, chapter, line, files } = withTakes(8, chosen)
    book.pruneTakes(chapter, line)
    expect(line.takes.map(take => take.n)).toEqual(left)
    expect(files()).toEqual(left)
    expect(line.take).toBe(index)
    expect(book.currentFile(chapter, line)).toBe(book.takePath(chapter.id, line, chosen))
  })

  test('a snapshot keeps the recordings it needs, and their numbers are not given again', () => {
    const { book, chapter, line, files } = withTakes(3, 0)
    book.snapshot('')
    book.pruneTakes(chapter, line, 1)
    expect(line.takes.map(take => take.n)).toEqual([0, 2])
    record(book, chapter, line)
    expect(files()).toEqual([0, 1, 2, 3])
    book.restore(book.data.snapshots[0].id)
    expect(line.takes.map(take => take.n)).toEqual([0, 1, 2, 3])
  })

  test('numbers go on after the highest, and a take’s file stays in its folder', () => {
    const { book, chapter, line } = withTakes(3, 2)
    line.takes.splice(1, 1)
    line.take = 1
    record(book, chapter, line)
    expect(line.takes.map(take => take.n)).toEqual([0, 2, 3])
    line.takes[line.take].file = '../../../x.wav'
    expect(book.currentFile(chapter, line)).toBeNull()
  })

  test('the status follows the chosen take', () => {
    const { book, chapter, line } = withTakes(1, 0)
    const status = (change: object) => {
      Object.assign(line.takes[0], change)
      book.refreshFingerprints(chapter)
      return line.status
    }
    expect(status({})).toBe('ok')
    expect(status({ flag: [{ code: 'words', text: '' }] })).toBe('flagged')
    expect(status({ okayed: true })).toBe('ok')
    expect(status({ mark: { at: 1, note: '' } })).toBe('flagged')
    expect(status({ fp: 'old' })).toBe('stale')
    line.take = -1
    expect(status({})).toBe('new')
  })
})

describe('a book from before', () => {
  const asStored = (book: Project, chapter: Chapter, change: (stored: Chapter) => void) => {
    const stored = structuredClone(chapter)
    change(stored)
    writeJson(book.chapterFile(chapter.id), stored)
    return reopened(book).chapter(chapter.id)
  }

  test('has the takes back that an earlier change of narrator took from its lines', () => {
    const book = make('Yes.\n\nThe lamp was out that night, and nobody knew.\n\nYes.')
    const chapter = first(book)
    for (const line of chapter.lines) record(book, chapter, line)
    const again = asStored(book, chapter, stored => {
      stored.gone = stored.lines
      stored.lines = stored.lines.map((line, n) => ({ ...line, id: `l${n}`, takes: [], take: -1, status: 'new' }))
      stored.lines[1].style = { pauseAfter: 1 }
    })
    expect(again.lines.map(({ id }) => id)).toEqual(chapter.lines.map(({ id }) => id))
    expect(again.lines.map(({ status, takes }) => [status, takes.length])).toEqual(Array(3).fill(['ok', 1]))
    expect([again.gone, again.lines[1].style]).toEqual([undefined, { pauseAfter: 1 }])
  })

  test('is to record again where more than the rules of speech has changed since', () => {
    const book = make('He was eighteen.')
    const chapter = first(book)
    record(book, chapter, chapter.lines[0])
    const status = (voiceThen: string) => {
      const fp = sha(`He was 18.|${voiceThen}||1.00||0`)
      const again = asStored(book, chapter, stored => {
        stored.spokenRules = 0
        Object.assign(stored.lines[0], { spoken: 'He was 18.', fp, takes: [{ ...stored.lines[0].takes[0], fp }] })
      })
      book.refreshFingerprints(again)
      return again.lines[0].status
    }
    expect([status(''), status('kokoro:am_adam')]).toEqual(['ok', 'stale'])
  })
})

describe('edits', () => {
  const text =
    'The lamp was out that night, and nobody knew. She went up the stairs to look at it herself.\n\nYes, it was quite cold up there by then.'

  test('one changed word costs one line its takes, also on disk', () => {
    const book = make(text)
    const chapter = first(book)
    for (const line of chapter.lines) record(book, chapter, line)
    const before = structuredClone(chapter.lines)
    expect(book.replaceText(chapter.id, text.replace(/ /g, '  ').replace(/\n/g, '\r\n'))).toEqual({
      changed: false,
      added: 0,
      recorded: false,
    })
    expect(book.replaceText(chapter.id, text.replace('stairs', 'ladder'))).toEqual({
      changed: true,
      added: 1,
      recorded: true,
    })
    const after = reopened(book).chapter(chapter.id).lines
    expect(after.map((line, n) => line.id === before[n].id && line.takes.length === 1)).toEqual([true, false, true])
    expect(after.map(line => line.status)).toEqual(['ok', 'new', 'ok'])
  })

  test('a speech that is given to somebody with the same voice stays recorded, with its pause and its lock', () => {
    const book = make('“One,” said A.\n\n“Two,” said B.')
    book.data.settings.voices.male = 'm'
    const chapter = cast(book, { '0:0': 'a', '1:0': 'b' })
    for (const line of chapter.lines) record(book, chapter, line)
    Object.assign(chapter.lines[2], { style: { pauseAfter: 2 }, locked: true })
    const saidBy = (key: string) => {
      chapter.attribution = { '0:0': 'a', '1:0': key }
      book.saveChapter(book.relineChapter(chapter))
      const { voice, status, style, locked } = chapter.lines[2]
      return [voice, status, style.pauseAfter, locked]
    }
    book.data.cast.push(member('c', { voice: 'c' }))
    expect(saidBy('a')).toEqual(['a', 'ok', 2, true])
    expect(saidBy('c')).toEqual(['c', 'new', undefined, false])
    expect(saidBy('b')).toEqual(['b', 'ok', 2, true])
  })

  test('equal sentences keep their own takes', () => {
    const book = make('He came up the stairs quite slowly now.\n\nYes.\n\nThen she went down the stairs again.\n\nYes.')
    const chapter = first(book)
    const [, one, , two] = chapter.lines
    record(book, chapter, one)
    record(book, chapter, two)
    record(book, chapter, two)
    book.editParagraph(chapter.id, 0, 'Another start.')
    expect([chapter.lines[1], chapter.lines[3]].map(line => line.takes.length)).toEqual([1, 2])
  })

  const talk = '“One,” said A.\n\n“Two,” said B.\n\nA pause.\n\n“Three,” said A. “Four.”\n\n“Five,” said B.'
  const told = { '0:0': 'a', '1:0': 'b', '3:0': 'a', '3:1': 'a', '4:0': 'b' }

  test.each([
    ['a paragraph goes', 0, '', ['“Two,” b', '“Three,” a', '“Four.” a', '“Five,” b']],
    [
      'a paragraph is split',
      3,
      '“Three,” said A.\n\n“Four.”',
      ['“One,” a', '“Two,” b', '“Three,” a', '“Four.” a', '“Five,” b'],
    ],
    ['a quote is reworded', 1, '“Too,” said B.', ['“One,” a', '“Too,” b', '“Three,” a', '“Four.” a', '“Five,” b']],
    [
      'a quote comes before',
      3,
      '“Oh! Three,” said A. “Oh.” “Four.”',
      ['“One,” a', '“Two,” b', '“Oh! Three,” a', '“Oh.” “Four.” a', '“Five,” b'],
    ],
  ])('speakers stay with their quotes when %s', (_, pi, now, expected) => {
    const book = make(talk)
    const chapter = cast(book, told)
    chapter.scenes = [2, 3]
    chapter.manual = { '4:0': 'b' }
    chapter.unsure = ['4:0']
    book.editParagraph(chapter.id, pi, now)
    expect(speakers(chapter)).toEqual(expected)
    const last = chapter.paragraphs.indexOf('“Five,” said B.')
    expect([chapter.manual, chapter.unsure]).toEqual([{ [`${last}:0`]: 'b' }, [`${last}:0`]])
    expect(chapter.scenes.map(scene => chapter.paragraphs[scene])).toEqual([
      'A pause.',
      chapter.paragraphs[chapter.scenes[1]],
    ])
  })

  test('with a full cast, only a label that names its speaker is not read', () => {
    const book = make('Silence. Then: “Nobody.”\n\nMara Vane: “I am here, and I have been here all the night.”')
    const { lines } = cast(book, { '1:0': 'mara-vane' })
    expect(lines.map(({ voice, text }) => `${voice}: ${text}`)).toEqual([
      'narrator: Silence. Then: “Nobody.”',
      'mara-vane: “I am here, and I have been here all the night.”',
    ])
  })

  test('speakers stay with their quotes when the whole text comes again', () => {
    const book = make(talk)
    const chapter = cast(book, told)
    book.replaceText(
      chapter.id,
      `New at the front.\n\n${talk.replace('A pause.', '“No,” said C.\n\nA rest.').replace('Two', 'Tu')}`,
    )
    expect(speakers(chapter)).toEqual(['“One,” a', '“Three,” a', '“Four.” a', '“Five,” b'])
  })

  test('speakers go along with paragraphs that stand in another order', () => {
    const book = make(talk)
    const chapter = cast(book, told)
    book.replaceText(chapter.id, [...chapter.paragraphs.slice(3), ...chapter.paragraphs.slice(0, 3)].join('\n\n'))
    expect(speakers(chapter)).toEqual(['“Three,” a', '“Four.” a', '“Five,” b', '“One,” a', '“Two,” b'])
  })

  test.each([-1, 5, 0.5, Number.NaN])('paragraph %d is none', pi => {
    const book = make('One.\n\nTwo.')
    expect(() => book.editParagraph(first(book).id, pi, 'x')).toThrow('That sentence is gone.')
    expect(first(book).paragraphs).toEqual(['One.', 'Two.'])
  })

  test('find and replace take whole words as typed', () => {
    const book = make('Ann, Anne and Joanne met Mr. (Holmes) there.\n\nThe colour, the colour, THE COLOUR!', 'ANN?')
    expect(book.find('ann').map(row => row.chapter)).toEqual(['No. 1', 'No. 2'])
    expect(book.find('ann', { caseSensitive: true })).toEqual([])
    expect(book.find('Mr. (Holmes)')).toHaveLength(1)
    expect(book.find('^an+\\?', { regex: true })).toHaveLength(1)
    expect(() => book.find('(', { regex: true })).toThrow()
    expect(book.replaceAll('colour', '$& color')).toBe(1)
    expect(first(book).paragraphs[1]).toBe('The $& color, the $& color, THE $& color!')
    expect([book.find(''), book.replaceAll('', 'x')]).toEqual([[], 0])
  })
})

describe('snapshots', () => {
  test('a state comes back with the takes made since, and every holder sees it', () => {
    const book = make('The first sentence of the book is here.\n\nThe second one.', 'Gone soon.')
    const chapter = first(book)
    const line = chapter.lines[0]
    record(book, chapter, line)
    record(book, chapter, line)
    line.take = 0
    const removed = book.data.chapters[1].id
    const { id, name } = book.snapshot('')
    expect(name).toBe('Snapshot')
    record(book, chapter, line)
    record(book, chapter, line)
    book.editParagraph(chapter.id, 1, 'Something else.')
    book.removeChapter(removed)
    book.data.settings.speed = 1.2
    book.data.library = { shareUrl: 'https://example.com/l/1' }
    const later = book.addChapter('Later', 'Later.')
    book.snapshot('Later')

    book.restore(id)
    // A job that held these records goes on and saves.
    record(book, chapter, line)
    for (const each of [book, reopened(book)]) {
      const now = each.chapter(chapter.id)
      expect(now.paragraphs[1]).toBe('The second one.')
      expect(now.lines[0].takes.map(take => take.n)).toEqual([0, 1, 2, 3, 4])
      expect(each.data.chapters.map(entry => entry.id)).toEqual([chapter.id, removed])
      expect(each.data.snapshots.map(entry => entry.name)).toEqual(['Later', 'Snapshot'])
      expect(each.data.library).toEqual({ shareUrl: 'https://example.com/l/1' })
      expect(each.data.settings.speed).toBe(1)
    }
    expect(book.data.chapters.some(entry => entry.id === later.id)).toBe(false)
    book.restore(id)
    expect(line.take).toBe(0)
  })

  test('so does a chapter that was taken out meanwhile', () => {
    const book = make('One.')
    const chapter = first(book)
    const { id } = book.snapshot('')
    record(book, chapter, chapter.lines[0])
    book.takeOutChapter(chapter.id)
    book.restore(id)
    expect(book.stats()).toMatchObject({ ok: 1, new: 0 })
  })

  test('a newer suite’s, in a book that an older backup brought back, doesn’t lock the book', () => {
    const book = make('One.')
    const { id } = book.snapshot('')
    const file = join(book.dir, 'snapshots', `${id}.json`)
    writeFileSync(file, readFileSync(file, 'utf8').replace('"version": 1', '"version": 2'))
    expect(() => book.restore(id)).toThrow('This snapshot was saved by a newer version')
    expect(reopened(book).data.version).toBe(1)
  })

  test('a sentence recorded anew under the number that the snapshot knows keeps the new recording', () => {
    const book = make('One.')
    const chapter = first(book)
    record(book, chapter, chapter.lines[0])
    const { id } = book.snapshot('')
    Object.assign(chapter.lines[0].takes[0], { at: Date.now() + 5, secs: 99 })
    book.saveChapter(chapter)
    book.restore(id)
    expect(book.chapter(chapter.id).lines[0].takes).toMatchObject([{ n: 0, secs: 99 }])
  })

  test('a restore that is cut off goes on at the next start, and keeps the edits and takes made meanwhile', () => {
    const book = make('One.', 'Two.', 'Three.')
    const [one, two, three] = book.data.chapters.map(({ id }) => book.chapter(id))
    const { id: sid } = book.snapshot('')
    const texts = (each: Project) => each.data.chapters.map(({ id }) => each.chapter(id).paragraphs.join(' '))
    for (const { id } of [one, two]) book.editParagraph(id, 0, 'Changed.')

    layOutSnapshot({ dir: book.dir, sid })
    expect(texts(reopened(book))).toEqual(['Changed.', 'Changed.', 'Three.'])
    book.beginRestore()
    book.editParagraph(one.id, 0, `${book.chapter(one.id).paragraphs[0]} More.`)
    book.data.author = 'Meanwhile'
    book.save()
    // A job holds a chapter whose turn has not come.
    record(book, three, three.lines[0])

    const next = reopened(book)
    expect(texts(next)).toEqual(['One. More.', 'Two.', 'Three.'])
    expect(next.data.author).toBe('Meanwhile')
    // Without a recording at the snapshot, it keeps the one made since.
    expect(next.chapter(three.id).lines[0]).toMatchObject({ take: 0, takes: [{ n: 0 }] })
    expect(readdirSync(book.dir).filter(name => name.startsWith('restoring'))).toEqual([])

    // Cut off before even the record was written.
    layOutSnapshot({ dir: book.dir, sid })
    commitLaidOut(book.dir)
    expect([reopened(book).data.author, texts(reopened(book))[0]]).toEqual(['', 'One.'])
  })

  test('a broken snapshot changes nothing', () => {
    const book = make('One.')
    const { id } = book.snapshot('x')
    const before = structuredClone(book.data)
    for (const text of ['{"chapters":[]},"chapters":{"../x":{}}', '{"chapters":[{"id":"c1"}]},"chapters":{}']) {
      writeFileSync(join(book.dir, 'snapshots', `${id}.json`), `{"project":${text}}`)
      expect(() => book.restore(id)).toThrow('That snapshot is gone.')
      expect(book.data).toEqual(before)
    }
  })
})

test('figures', () => {
  const book = make('“Hello there, all of you,” she said to the whole room at once.\n\n”')
  const chapter = first(book)
  chapter.paragraphs = [chapter.paragraphs[0]]
  record(book, chapter, chapter.lines[0], { secs: 3.2, m: { secs: 3, lead: 0.3, trail: 0.5 }, listened: 1 })
  const stats = book.stats(chapter.id, { '*': { factor: 1 } })
  expect(stats).toMatchObject({ lines: 1, ok: 1, flagged: 0, stale: 0, new: 0, marked: 0 })
  expect(stats.seconds).toBeCloseTo(3.26)
  expect(stats.listened).toBeCloseTo(2.36)
  expect(book.stats().seconds).toBeCloseTo(3.2)
  chapter.lines[0].takes[0].fp = 'old'
  book.refreshFingerprints(chapter)
  expect(book.stats()).toMatchObject({ stale: 1, seconds: 3.2, listened: 0 })
})

test('any order of edits keeps speakers, takes and files together', () => {
  vi.useFakeTimers({ now: 1, toFake: ['Date'] })
  let seed = 7
  const random = (n: number) => {
    seed = (seed * 48271) % 2147483647
    return seed % n
  }
  let count = 0
  const sentence = () => {
    const n = ++count
    const who = 'abc'[random(3)]
    return random(3) ? `“Number ${n} is mine,” said ${who}.` : `Nobody said a thing while ${n} hours went by.`
  }
  // A quote names its speaker, so that a slip shows.
  const check = (book: Project, chapter: Chapter) => {
    for (const line of chapter.lines) {
      const said = /^“Number (\d+)/.exec(line.text)
      if (!said) continue
      const tag = chapter.paragraphs.join('\n').match(new RegExp(`“Number ${said[1]} is mine,” said (.)`))?.[1]
      expect([tag, 'narrator']).toContain(line.voice)
    }
    for (const line of chapter.lines)
      for (const take of line.takes) expect(existsSync(join(book.audioDir(chapter.id), take.file))).toBe(true)
    const kept = new Set(
      book.data.snapshots.flatMap(({ id }) => {
        const saved = JSON.parse(readFileSync(join(book.dir, 'snapshots', `${id}.json`), 'utf8'))
        return saved.chapters[chapter.id].lines.flatMap((line: Line) => line.takes.map(take => take.file))
      }),
    )
    const named = new Set(chapter.lines.flatMap(line => line.takes.map(take => take.file)))
    const ids = new Set(chapter.lines.map(line => line.id))
    // Recordings of lines that left the text stay on purpose.
    for (const file of readdirSync(book.audioDir(chapter.id)))
      if (ids.has(file.split('.')[0])) expect(named.has(file) || kept.has(file)).toBe(true)
  }
  for (let round = 0; round < 12; round++) {
    const book = make(Array.from({ length: 8 }, sentence).join('\n\n'))
    const chapter = first(book)
    const told = () =>
      Object.fromEntries(
        chapter.paragraphs.flatMap((text, p) =>
          Array.from(text.matchAll(/” said (.)/g), ([, who], q) => [`${p}:${q}`, who]),
        ),
      )
    cast(book, told())
    record(book, chapter, chapter.lines[0])
    for (let step = 0; step < 25; step++) {
      vi.setSystemTime(Date.now() + 1000)
      const before = new Map(chapter.lines.map(line => [line.text, line.takes.length]))
      const at = random(chapter.paragraphs.length)
      const text = chapter.paragraphs[at]
      let edited = true
      switch (random(7)) {
        case 0:
          if (chapter.paragraphs.length > 3) book.editParagraph(chapter.id, at, '')
          break
        case 1:
          book.editParagraph(chapter.id, at, `${sentence()}\n\n${text}`)
          break
        case 2:
          book.editParagraph(chapter.id, at, `${text}\n\n${text.replace(/\d+/, () => String(++count))}`)
          break
        case 3:
          book.replaceText(chapter.id, chapter.paragraphs.toSpliced(at, 1, sentence(), text).join('\n\n'))
          break
        case 4:
          for (const line of chapter.lines) if (random(2)) speak(book, chapter, line)
          book.refreshFingerprints(chapter)
          book.saveChapter(chapter)
          edited = false
          break
        case 5:
          for (const line of chapter.lines) book.pruneTakes(chapter, line, 2)
          edited = false
          break
        default:
          if (random(2) || !book.data.snapshots.length) book.snapshot('')
          else book.restore(book.data.snapshots[random(book.data.snapshots.length)].id)
          edited = false
      }
      if (edited)
        for (const line of chapter.lines)
          if (/\d/.test(line.text) && before.has(line.text)) expect(line.takes).toHaveLength(before.get(line.text)!)
      check(book, chapter)
    }
    expect(JSON.parse(JSON.stringify(reopened(book).chapter(chapter.id)))).toEqual(JSON.parse(JSON.stringify(chapter)))
  }
  vi.useRealTimers()
})
