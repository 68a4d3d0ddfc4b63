import { readdirSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { answerTo } from '../../../../stand-ins/engines/answers/index.ts'
import { sleep } from '../../../common/time.ts'
import { TextAi } from '../../ai/text-ai.ts'
import { sentences, testStudio } from '../each-test.fixture.ts'
import { batchesOf, carryAttribution, isTranslation } from './translate.ts'

const standIn = (content: string) => answerTo({ messages: [{ role: 'user', content }] })

test('batches hold 12 paragraphs or 5,000 characters', () => {
  const sizes = (lengths: number[]) => batchesOf(lengths.map(n => 'x'.repeat(n))).map(({ length }) => length)
  expect(sizes(Array(30).fill(20))).toEqual([12, 12, 6])
  expect(sizes([3000, 2000, 1, 6000, 1])).toEqual([2, 1, 1, 1])
})

test.each([
  ['as many quotes', { '0:0': 'ann', '0:1': 'bob' }, ['“a” x “b”'], { '0:0': 'ann', '0:1': 'bob' }, []],
  [
    'more quotes of one speaker',
    { '0:0': 'ann', '0:1': 'ann' },
    ['“a” “b” “c”'],
    { '0:0': 'ann', '0:1': 'ann', '0:2': 'ann' },
    [],
  ],
  ['more quotes of two', { '0:0': 'ann' }, ['“a” “b” “c”'], {}, ['0:0', '0:1', '0:2']],
  ['another paragraph', { '0:0': 'ann', '0:1': 'ann' }, ['“a”', '“b”'], {}, ['0:0', '1:0']],
])('speakers are carried over %s', (_, said, paragraphs, attribution, unsure) => {
  const source = { paragraphs: ['“One,” and “two.”'], scenes: [], attribution: said }
  expect(carryAttribution(source, paragraphs)).toMatchObject({ attribution, unsure })
})

const [ENGLISH, GERMAN] = [
  'He had not seen the boat for a week, but it was there.',
  'Er hatte das Boot eine Woche nicht gesehen.',
]
const FRENCH = 'Je ne sais pas ce que vous voulez, mais il est trop tard pour le dire.'
const EXCUSE = 'I’m sorry, but I can’t help with that.'
test.each([
  ['a translation', ENGLISH, GERMAN, 'en', 'de', true],
  ['a paragraph left as it is', ENGLISH, ENGLISH, 'en', 'de', false],
  ['an excuse', GERMAN, EXCUSE, 'de', 'fr', false],
  ['an excuse, where “i” is a word', ENGLISH, EXCUSE, 'en', 'pl', false],
  ['French in an English book', FRENCH, FRENCH, 'en', 'ru', true],
  ['English in a French book', ENGLISH, ENGLISH, 'fr', 'de', true],
  ['what is short', '“The boat!”', '“The boat!”', 'en', 'de', true],
  ['the titles of books', ENGLISH, 'Er las The Old Man and the Sea und A Farewell to Arms.', 'en', 'de', true],
  ['them among other letters', ENGLISH, 'Он читал The Old Man and the Sea и A Farewell to Arms.', 'en', 'ru', true],
  ['the first sentence of a paragraph', ENGLISH.repeat(6), GERMAN, 'en', 'de', false],
  [
    'a long paragraph in few signs',
    ENGLISH.repeat(6),
    '他一个星期没看见那条船，可船就在那里。'.repeat(6),
    'en',
    'zh',
    true,
  ],
  ['a list’s dots, which an AI leaves out', `${ENGLISH} ${'. '.repeat(300)}`, GERMAN, 'en', 'de', true],
  ['a paragraph left in its letters', 'Лодка пришла поздно ночью, и никого там не было.', '', 'ru', 'de', false],
])('%s', (_, paragraph, answer, from, to, isOne) => {
  expect(isTranslation(paragraph, answer || paragraph, from, to)).toBe(isOne)
})

test('the copy is read by the same cast, in voices that speak its language', async () => {
  const { studio, book, answerWith, news } = testStudio()
  const { pid } = await book(['“We sail tonight, whatever the weather,” said Mara.\n\n* * *\n\nAnd they did.'], {
    engine: 'edge',
  })
  await studio.scanCast(pid)
  await studio.castUpdate(pid, 'mara', { voice: 'edge:en-GB-SoniaNeural' })
  const { data: before } = await studio.pronounceSet(pid, 'Mara', 'MAH-ra')
  // An answer for several paragraphs never lines up: they are asked for one by one.
  answerWith(question => (question.includes('[1] ') ? { paras: ['one'] } : standIn(question)))
  await expect(studio.translate(pid, 'xx')).rejects.toThrow('Choose a language.')
  const copy = await studio.translate(pid, 'fr')
  expect(copy.data).toMatchObject({
    title: '(French) The Ninth Boat',
    source: { kind: 'translation', from: pid, lang: 'fr' },
    pronounce: [],
    cast: [{ key: 'mara', voice: null }],
    settings: { lang: 'fr', mode: 'cast', voices: { male: 'edge:de-DE-FlorianMultilingualNeural' } },
  })
  const chapter = await studio.chapter(copy.id, copy.chapters[0].id)
  expect(chapter).toMatchObject({ title: '(French) Chapter 1', scenes: [1] })
  expect(chapter.lines.map(({ voice }) => voice)).toContain('mara')
  expect(news.translate.at(-1)).toMatchObject({ pid, done: 2, of: 3 })
  expect((await studio.summary(pid)).data).toEqual(before)
})

test('names in letters that the language lacks are written in its own, the same way throughout', async () => {
  const { studio, book, answerWith, asked } = testStudio()
  const { pid } = await book(['“We sail tonight, whatever the weather,” said Mara.\n\nAnd they did.'], {
    mode: 'cast',
  })
  await studio.scanCast(pid)
  answerWith(question => {
    const paragraphs = [...question.matchAll(/^\[\d+\] (.*)$/gm)].map(([, text]) => text)
    return { paras: paragraphs.map(text => (text === 'Mara' ? 'Мара' : 'Всё переведено.')) }
  })
  const copy = await studio.translate(pid, 'ru')
  expect(copy.data.cast).toMatchObject([{ key: 'mara', name: 'Мара', aliases: ['Mara'] }])
  const [names, ...texts] = asked
  expect(names).toContain('] Mara\n')
  expect(texts).toHaveLength(2)
  for (const question of texts) expect(question).toContain('Always write these names so: Mara → Мара\n')
})

test('a Stop while paused, and an AI that answers nonsense, leave no copy', async () => {
  const { studio, book, answerWith, news, asked } = testStudio()
  const { pid } = await book([sentences(2)])
  answerWith(standIn)
  const translating = studio.translate(pid, 'de').catch(error => error)
  expect(studio.pauseTranslate(true)).toBe(true)
  await expect.poll(() => news.translate.at(-1)?.paused).toBe(true)
  expect(studio.list().filter(({ unfinished }) => unfinished)).toHaveLength(1)
  await expect(studio.translate(pid, 'fr')).rejects.toThrow('A translation is already running.')
  studio.cancelTranslate()
  expect(await translating).toMatchObject({ message: 'Translation stopped.', cancelled: true })

  asked.length = 0
  answerWith(() => 'Certainly!')
  await expect(studio.translate(pid, 'de')).rejects.toThrow('The translation didn’t line up with the book')
  expect(asked).toHaveLength(4)
  expect(studio.list().map(({ id }) => id)).toEqual([pid])
  expect(studio.pauseTranslate(true)).toBe(false)
})

/** A studio whose AI is a company under the person's own key. `reply` answers each question, or takes its place. */
function withOwnKey() {
  const choice = { textAi: 'key:mistral', key: 'first', model: 'm' }
  const sent: string[] = []
  const company = { reply: (_count: number): Response | Error | null => null }
  const textAi = new TextAi({
    keys: {
      has: id => id === 'mistral' || id === 'openai',
      get: () => choice.key,
      extra: () => ({ model: choice.model }),
      set() {},
    },
    prefs: { get: () => choice.textAi },
    localAi: () => null,
    async fetch(_address, init) {
      const { messages } = JSON.parse(String(init?.body)) as { messages: { content: string }[] }
      const question = messages.map(({ content }) => content).join('\n')
      sent.push(question)
      const instead = company.reply(sent.length)
      if (instead instanceof Error) throw instead
      return instead ?? Response.json({ choices: [{ message: { content: standIn(question) } }] })
    },
  })
  return { ...testStudio({ textAi }), choice, sent, company }
}

/** Waits of minutes pass at once. */
function quickWaits() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const ticking = setInterval(() => vi.advanceTimersByTime(5_000), 5)
  onTestFinished(() => {
    clearInterval(ticking)
    vi.useRealTimers()
  })
}

const CHAPTERS = [sentences(14), sentences(14, 'ferry')]

test('a busy service, a cut connection and another company are lived through', async () => {
  const { studio, book, choice, sent, company, news } = withOwnKey()
  const { pid } = await book(CHAPTERS)
  company.reply = count => {
    if (count === 2) choice.textAi = 'key:openai'
    if (count === 3) return Response.json({ error: { message: 'Slow down' } }, { status: 429 })
    if (count === 4) return new TypeError('fetch failed')
    return count === 5 ? new Response('<html>', { status: 502 }) : null
  }
  quickWaits()
  const copy = await studio.translate(pid, 'de')
  expect(copy.chapters).toHaveLength(2)
  expect(studio.project(copy.id).chapter(copy.chapters[1].id).paragraphs).toHaveLength(14)
  // The titles, two questions a chapter, and three that went wrong.
  expect(sent).toHaveLength(8)
  expect(new Set(news.translate.flatMap(({ note }) => note ?? []))).toEqual(
    new Set(['Waiting for the AI', 'Waiting for the connection']),
  )
})

test.each(['none', 'local'])('nothing more of a book is sent to a company once “%s” is chosen', async chosen => {
  const { studio, book, choice, sent, company, news } = withOwnKey()
  const { pid } = await book(CHAPTERS)
  company.reply = count => {
    if (count === 2) choice.textAi = chosen
    return null
  }
  const made = studio.translate(pid, 'de').catch(error => error)
  await expect.poll(() => news.translate.at(-1)).toMatchObject({ paused: true })
  expect(sent).toHaveLength(2)
  studio.cancelTranslate()
  await made
})

const failing = () => Response.json({}, { status: 500 })
const secondsWaited = (logged: readonly string[]) =>
  logged.reduce((sum, line) => sum + Number(/Next try in (\d+) s/.exec(line)?.[1] ?? 0), 0)

test.each([5, 20])('%s minutes in which the company fails at everything are lived through', async minutes => {
  const { studio, book, sent, company, news, logged } = withOwnKey()
  const { pid } = await book(CHAPTERS)
  company.reply = count => (count > 3 && secondsWaited(logged) < minutes * 60 ? failing() : null)
  quickWaits()
  expect((await studio.translate(pid, 'de')).chapters).toHaveLength(2)
  expect(news.translate.some(({ paused }) => paused)).toBe(false)
  // Once it is known to be down, it is only asked to say yes.
  expect(sent.filter(question => question.includes('Translate')).length).toBe(5 + 5)
})

test('a paragraph that the company always fails at is waited for once, and tried once more before it is told', async () => {
  const { studio, book, sent, company, news, logged } = withOwnKey()
  const { pid } = await book(CHAPTERS)
  company.reply = count => (sent[count - 1].includes('The ferry came in late on evening 9 ') ? failing() : null)
  quickWaits()
  const made = studio.translate(pid, 'de').catch(error => error)
  await expect.poll(() => news.translate.at(-1)).toMatchObject({ paused: true, done: 30 })
  expect(secondsWaited(logged)).toBe(120)
  studio.cancelTranslate()
  await made
})

/** Answers each question as the stand-in does, but for some paragraphs. */
const answering = (question: string, instead: (paragraph: string) => string | undefined) => {
  const { paras } = JSON.parse(standIn(question)) as { paras: string[] }
  const asked = [...question.matchAll(/^\[\d+\] (.*)$/gm)].map(([, text]) => text)
  const content = JSON.stringify({ paras: paras.map((text, n) => instead(asked[n]) ?? text) })
  return Response.json({ choices: [{ message: { content } }] })
}

test('what an AI left in English, and its excuse, are no part of the copy; the next AI is asked before anybody is', async () => {
  const { studio, book, sent, company, choice, news } = withOwnKey()
  const { pid, cids } = await book(CHAPTERS)
  await studio.editParagraph(pid, cids[0], 3, ENGLISH)
  await studio.editParagraph(pid, cids[1], 5, 'A knife lay there, as long as his arm, and nobody looked at it.')
  company.reply = count => {
    if (choice.textAi === 'key:openai') return null
    return answering(sent[count - 1], text => (text === ENGLISH ? ENGLISH : /knife/.test(text) ? EXCUSE : undefined))
  }
  const made = studio.translate(pid, 'de')
  await expect.poll(() => news.translate.at(-1)).toMatchObject({ paused: true, done: 30 })
  expect(news.translate.at(-1)?.note).toContain('“He had not seen the boat for a…” in “Chapter 1”, “A knife lay')
  choice.textAi = 'key:openai'
  studio.pauseTranslate(false)
  const copy = await made
  const text = copy.chapters.flatMap(({ id }) => studio.project(copy.id).chapter(id).paragraphs).join('\n')
  expect(text).not.toMatch(/had not seen|sorry/)
  expect(copy.chapters.map(({ words }) => words > 50)).toEqual([true, true])
})

test('what may stay in its language does so once the person carries on with the same AI, but for an excuse', async () => {
  const { studio, book, sent, company, choice, news } = withOwnKey()
  const { pid, cids } = await book(CHAPTERS)
  const titles = 'The Salt of the Sea, A Night in the Harbour, And Then There Were None'
  await studio.editParagraph(pid, cids[0], 3, `Also by Ada Quill: ${titles}`)
  await studio.editParagraph(pid, cids[0], 5, ENGLISH)
  await studio.editParagraph(pid, cids[1], 5, 'A knife lay there, as long as his arm, and nobody looked at it.')
  company.reply = count =>
    choice.model === 'other'
      ? null
      : answering(sent[count - 1], paragraph => {
          if (paragraph === ENGLISH) return ENGLISH
          if (paragraph.includes(titles)) return `Ebenfalls von Ada Quill: ${titles}`
          return paragraph.includes('knife') ? EXCUSE : undefined
        })
  const made = studio.translate(pid, 'de').catch(error => error)
  const note = () => news.translate.at(-1)?.note ?? ''
  await expect
    .poll(note)
    .toMatch(/“Also by .*, “He had .*, “A knife .* If you carry on with the same AI, what it leaves/)
  studio.pauseTranslate(false)
  await expect.poll(note).toMatch(/^The AI gave no translation for “A knife [^“]*“Chapter 2”[^“]* the rest is kept\.$/)
  // Nobody is asked about it again after a quit.
  studio.stopAll()
  await made
  sent.length = 0
  choice.model = 'other'
  const copy = await studio.translate(pid, 'de')
  expect(sent).toHaveLength(1)
  const [first, second] = copy.chapters.map(({ id }) => studio.project(copy.id).chapter(id).paragraphs)
  expect([first[3], first[5]]).toEqual([`Also by Ada Quill: ${titles}`, ENGLISH])
  expect(second.join()).not.toMatch(/sorry|nobody/)
})

test('however many paragraphs an AI leaves as they are, the person is asked once', async () => {
  const { studio, book, sent, company, news } = withOwnKey()
  const { pid, cids } = await book(CHAPTERS)
  for (const at of [1, 3, 5, 7, 9]) await studio.editParagraph(pid, cids[0], at, ENGLISH)
  company.reply = count => answering(sent[count - 1], paragraph => (paragraph === ENGLISH ? ENGLISH : undefined))
  const made = studio.translate(pid, 'de')
  await expect.poll(() => news.translate.at(-1)?.note).toMatch(/ and 2 more\..* stays so\.$/)
  studio.pauseTranslate(false)
  const { id, chapters } = await made
  const { paragraphs } = studio.project(id).chapter(chapters[0].id)
  expect(paragraphs.filter(paragraph => paragraph === ENGLISH)).toHaveLength(5)
})

test('a pause holds also while a company that is down is asked whether it answers again', async () => {
  const { studio, book, sent, company, logged, news } = withOwnKey()
  const { pid } = await book(CHAPTERS)
  company.reply = count => (count > 3 ? failing() : null)
  quickWaits()
  const made = studio.translate(pid, 'de').catch(error => error)
  await expect.poll(() => secondsWaited(logged)).toBeGreaterThan(200)
  studio.pauseTranslate(true)
  const asked = sent.length
  await sleep(300_000)
  expect([sent.length, news.translate.at(-1)?.paused]).toEqual([asked, true])
  studio.cancelTranslate()
  expect(await made).toMatchObject({ cancelled: true })
})

test('another AI chosen at a pause is asked for what the first one refused, not the person', async () => {
  const { studio, book, choice, sent, company, news } = withOwnKey()
  const { pid, cids } = await book(CHAPTERS)
  await studio.editParagraph(pid, cids[0], 3, 'Blood ran.')
  company.reply = count => {
    if (choice.model === 'other') return null
    if (sent[count - 1].includes('ferry came')) return new Response('{}', { status: 402 })
    return sent[count - 1].includes('] Blood') ? new Response('{}', { status: 400 }) : null
  }
  const made = studio.translate(pid, 'de')
  await expect
    .poll(() => news.translate.at(-1))
    .toMatchObject({ paused: true, note: expect.stringContaining('credit') })
  choice.model = 'other'
  studio.pauseTranslate(false)
  expect((await made).chapters).toHaveLength(2)
  expect(news.translate.filter(({ note }) => note?.includes('no translation'))).toEqual([])
})

test('what the person has to see to pauses it, and what was translated is never asked for again', async () => {
  const { studio, book, choice, sent, company, news } = withOwnKey()
  const { pid, dir } = await book(CHAPTERS)
  company.reply = count => {
    if (count === 4) choice.key = 'spent'
    return choice.key === 'spent' ? new Response('{}', { status: 401 }) : null
  }
  const first = studio.translate(pid, 'de').catch(error => error)
  const paused = { paused: true, note: 'Mistral refused the key. Check it in Settings › Text AI.' }
  await expect.poll(() => news.translate.at(-1)).toMatchObject(paused)
  studio.pauseTranslate(false)
  await expect.poll(() => sent.length).toBe(5)
  await expect.poll(() => news.translate.at(-1)).toMatchObject(paused)

  // The suite is quit meanwhile: the copy goes, its answers stay.
  studio.stopAll()
  expect(await first).toMatchObject({ cancelled: true })
  expect(readdirSync(studio.paths.projects)).toEqual([pid])
  choice.key = 'new'
  const copy = await studio.translate(pid, 'de')
  expect(copy.chapters.map(({ words }) => words > 50)).toEqual([true, true])
  // The second chapter's two questions are all that was missing.
  expect(sent).toHaveLength(7)
  expect(readdirSync(dir).filter(name => name.startsWith('translation'))).toEqual([])
})

test('a full disk pauses it before more is paid for that can’t be kept', async () => {
  const { studio, book, sent, news } = withOwnKey()
  const { pid, dir } = await book(CHAPTERS)
  const file = join(dir, 'translation-de.jsonl')
  const made = studio.translate(pid, 'de').catch(error => error)
  // It has looked by now for earlier answers: this device can be read for ever.
  symlinkSync('/dev/full', file)
  await expect
    .poll(() => news.translate.at(-1))
    .toMatchObject({ paused: true, note: 'The disk is full. Free some space, then try again.' })
  const known = news.translate.length
  studio.pauseTranslate(false)
  await expect.poll(() => news.translate.slice(known).some(({ paused }) => paused)).toBe(true)
  expect(sent).toHaveLength(1)
  // There is space again when the suite is quit.
  rmSync(file)
  studio.stopAll()
  expect(await made).toMatchObject({ cancelled: true })
  expect((await studio.translate(pid, 'de')).chapters).toHaveLength(2)
  expect(sent).toHaveLength(5)
})

test('paragraphs that the AI refuses hold up no others, are named, and cost no answer that was paid for', async () => {
  const { studio, book, choice, sent, company, news } = withOwnKey()
  const { pid, cids } = await book(CHAPTERS)
  await studio.editParagraph(pid, cids[0], 3, 'A knife lay there, as long as his arm, and nobody looked at it.')
  await studio.editParagraph(pid, cids[1], 5, 'Blood ran.')
  const refuses = () => {
    company.reply = count =>
      /\] (?:A knife|Blood)/.test(sent[count - 1])
        ? Response.json({ error: { message: 'Not this.' } }, { status: 400 })
        : null
  }
  refuses()
  const first = studio.translate(pid, 'de').catch(error => error)
  const paused = () => news.translate.at(-1)
  const named = '“A knife lay there, as long as his…” in “Chapter 1”, “Blood ran.” in “Chapter 2”.'
  await expect.poll(paused).toMatchObject({ paused: true, done: 30, note: expect.stringContaining(named) })
  const asked = sent.length
  studio.pauseTranslate(false)
  await expect.poll(() => sent.length).toBe(asked + 2)
  await expect.poll(paused).toMatchObject({ paused: true })
  studio.cancelTranslate()
  expect(await first).toMatchObject({ cancelled: true })

  sent.length = 0
  await studio.editParagraph(pid, cids[0], 3, 'Something lay there.')
  company.reply = () => null
  expect((await studio.translate(pid, 'de')).chapters).toHaveLength(2)
  expect(sent).toHaveLength(2)

  // Stopped for another AI, it is that one's translation.
  refuses()
  const again = studio.translate(pid, 'fr').catch(error => error)
  await expect.poll(paused).toMatchObject({ paused: true })
  studio.cancelTranslate()
  await again
  sent.length = 0
  company.reply = () => null
  choice.model = 'another'
  await studio.translate(pid, 'fr')
  expect(sent).toHaveLength(5)
})

test('refused paragraphs among others that are known from before are told together', async () => {
  const { studio, book, sent, company, news } = withOwnKey()
  const { pid } = await book(CHAPTERS)
  company.reply = count =>
    /\] The \w+ came in late/.test(sent[count - 1]) ? new Response('{}', { status: 400 }) : null
  const notes = async () => {
    news.translate.length = 0
    const made = studio.translate(pid, 'de').catch(error => error)
    await expect.poll(() => news.translate.at(-1)?.paused).toBe(true)
    studio.cancelTranslate()
    await made
    return [...new Set(news.translate.flatMap(({ note }) => note ?? []))]
  }
  const named = [expect.stringMatching(/^The AI gave no translation for .* and 5 more\./)]
  expect([await notes(), await notes()]).toEqual([named, named])
})
