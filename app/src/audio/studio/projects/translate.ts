// A copy of a book in another language, for narrating. The book itself is never changed.

import { copyFileSync, existsSync } from 'node:fs'
import { basename, join } from 'node:path'
import { PersonError, throwIfStopped } from '../../../common/errors.ts'
import { isRatherIn } from '../../../common/language/book-language.ts'
import type { Chapter } from '../../book/project/records.ts'
import { quoteParts } from '../../book/speech/segment.ts'
import { LANGUAGES } from '../../voice/catalog.ts'
import { MULTILINGUAL, speakIn, speaks } from '../../voice/multilingual.ts'
import type { StudioCore } from '../core.ts'
import { inSlices } from '../slices.ts'
import type { BookRecord } from '../types.ts'
import type { Book } from './book.ts'
import { letterCount } from './digest.ts'
import { makeBook, openBook } from './shelf.ts'
import { keptAnswers, Translator, type Waiting } from './translator.ts'
import { summary } from './views.ts'

/**
 * A batch closes at whichever limit comes first; characters are counted as string length.
 */
const BATCH = { paragraphs: 12, characters: 5000 }
const NAMES_KEPT = 40

/**
 * Packs greedily and keeps the order, so flattening the batches gives the paragraphs back. Lengths
 * 3000, 1500 and 1000 give two batches, since the third would bring the sum to 5500. A paragraph
 * over the limit is never split: it gets a batch of its own.
 */
export function batchesOf(paragraphs: readonly string[]) {
  const batches: string[][] = []
  let characters = 0
  for (const paragraph of paragraphs) {
    const open = batches.at(-1)
    characters += paragraph.length
    if (open && open.length < BATCH.paragraphs && characters <= BATCH.characters) open.push(paragraph)
    else {
      batches.push([paragraph])
      characters = paragraph.length
    }
  }
  return batches
}

type Told = Pick<Chapter, 'paragraphs' | 'scenes' | 'attribution' | 'manual'>

/**
 * Builds keys of paragraph index and quote number: quotes 0 and 1 in paragraph 3 give "3:0" and
 * "3:1". Parts with a negative `q` are no quotes and get no key.
 */
const quoteKeys = (paragraph: string, pi: number) =>
  quoteParts(paragraph).flatMap(({ q }) => (q < 0 ? [] : `${pi}:${q}`))

/** Who says the quotes of a translation, from who says them in its source. */
export function carryAttribution(source: Told, paragraphs: readonly string[]) {
  const attribution: Record<string, string> = {}
  const unsure: string[] = []
  const linesUp = source.paragraphs.length === paragraphs.length
  // Spread last, `manual` wins over `attribution` for the same quote.
  const said = { ...source.attribution, ...source.manual }
  paragraphs.forEach((paragraph, pi) => {
    const keys = quoteKeys(paragraph, pi)
    // The null holds the place of a quote without a known speaker; dropping it would shift the
    // later speakers onto the wrong quotes.
    const speakers = linesUp ? quoteKeys(source.paragraphs[pi], pi).map(key => said[key] ?? null) : []
    const inPlace = speakers.length === keys.length
    // When the quote counts differ, speakers carry over only if the source paragraph has a single
    // one: two quotes by Ann against three translated ones make all three Ann's. Ann and Bob
    // against three leave them unsure, as does a source paragraph without quotes.
    if (!inPlace && new Set(speakers).size !== 1) unsure.push(...keys)
    else
      keys.forEach((key, n) => {
        const speaker = speakers[inPlace ? n : 0]
        if (speaker) attribution[key] = speaker
      })
  })
  return { attribution, manual: {}, unsure, ...(linesUp && { scenes: [...(source.scenes ?? [])] }) }
}

const namesIn = (cast: BookRecord['cast']) =>
  cast.flatMap(({ name, minor }) => (minor ? [] : name)).slice(0, NAMES_KEPT)

/** Scripts that a language's own name for its letters stands for. */
const LETTERS = new Map([
  ['Jpan', ['Han', 'Hira', 'Kana']],
  ['Kore', ['Hang']],
  ['Hans', ['Han']],
  ['Hant', ['Han']],
])

/** Whether a name has letters that a language is written with: an English voice can't say Ярослава. */
export function isWrittenIn(name: string, language: string) {
  // `maximize` adds the likely script to a bare language code, such as Cyrl for "ru". Jpan, Kore,
  // Hans and Hant are no values of the Unicode Script property, so the pattern below would throw
  // without `LETTERS`.
  const { script = 'Latn' } = new Intl.Locale(language).maximize()
  const letters = LETTERS.get(script) ?? [script]
  // One fitting letter is enough, and a name without any letters passes for every language.
  return !/\p{L}/u.test(name) || letters.some(each => new RegExp(`\\p{Script=${each}}`, 'u').test(name))
}

/** In letters: names and signs may stay as they are. */
const SENTENCE = 30

/** Of a paragraph's letters. Whole translations have about half of them at least, in any language. */
const LEAST_SHARE = 0.4
/** In letters: less may be put in a word. */
const LONG = 200

/**
 * None is a paragraph that was left in the book's language, nor an AI's excuse, which it makes in English, nor a few sentences
 * of a long one. What is in another language in the book itself may stay so.
 */
export function isTranslation(paragraph: string, answer: string, from: string, to: string) {
  const letters = letterCount(paragraph)
  if (letters > LONG && letterCount(answer) < LEAST_SHARE * letters) return false
  // The check for English is skipped where the paragraph itself reads as English rather than as
  // the book's language.
  if (isRatherIn(answer, from, to) || (isRatherIn(answer, 'en', to) && !isRatherIn(paragraph, 'en', from))) return false
  // Testing 'a' tells whether the source language uses Latin letters; only for one that doesn't
  // can the script alone show that an answer was left untranslated.
  const isInItsLetters = !isWrittenIn('a', from) && isWrittenIn(answer, from) && !isWrittenIn(answer, to)
  return !isInItsLetters || (answer.match(/\p{L}/gu)?.length ?? 0) < SENTENCE
}

async function translateChapters(studio: StudioCore, source: Book, translator: Translator, copy: Book, lang: string) {
  // As they are now: the person may go on editing the book.
  const chapters: (Told & { title: string })[] = []
  for await (const { title, paragraphs, scenes, attribution, manual } of source.eachChapter())
    chapters.push(structuredClone({ title, paragraphs, scenes, attribution, manual }))
  // Each chapter counts one more than its paragraphs, added when its last batch is through:
  // chapters of 10 and 4 paragraphs make 16 steps.
  const far = { done: 0, of: chapters.reduce((sum, { paragraphs }) => sum + paragraphs.length + 1, 0), title: '' }
  const tell = (more?: Waiting) => studio.emit('translate', { pid: source.id, ...far, ...more })
  const isRight = (name: string) => isWrittenIn(name, lang)
  const { cast } = source.data
  // A set keeps insertion order, so the names from `namesIn` come before the minor ones when the
  // list is cut to `NAMES_KEPT`.
  const names = new Set([...namesIn(cast), ...cast.map(({ name }) => name)])
  const foreign = [...names].filter(name => !isRight(name)).slice(0, NAMES_KEPT)
  // Must come before any other text: `spell` adds the spellings it finds to the names that go
  // along with every later question.
  const written = await translator.spell(foreign, isRight, tell)
  // The book's title goes last, so `titles[n]` belongs to chapter n and `titles.at(-1)` to the
  // book.
  const titles = await translator.translate([...chapters.map(({ title }) => title), source.data.title], '', tell)

  const texts: string[][][] = []
  for (const [n, chapter] of chapters.entries()) {
    far.title = titles[n] || chapter.title
    tell()
    const batches: string[][] = []
    for (const batch of batchesOf(chapter.paragraphs)) {
      // Keep the very array that `translate` returns. It has '' for refused paragraphs, and
      // `finish` fills those in later in the same array, so copying or flattening it here would
      // lose them.
      batches.push(await translator.translate(batch, chapter.title, tell))
      far.done += batch.length
      tell()
    }
    far.done++
    texts.push(batches)
  }
  await translator.finish(tell)
  for await (const [n, chapter] of inSlices(chapters.entries())) {
    // Blank lines separate the paragraphs in the joined text, so a break inside one becomes a
    // space first: "a\n\nb" turns into "a b".
    const paragraphs = texts[n].flat().map(text => text.replace(/(?<!\s)\s*\n\s*/g, ' '))
    const made = copy.addChapter(titles[n] || chapter.title, paragraphs.join('\n\n'))
    // Uses the paragraphs that the new chapter really has, since the keys hold their indexes. If
    // their number differs from the source's, nothing is matched by position.
    copy.saveChapter(Object.assign(made, carryAttribution(chapter, made.paragraphs)))
  }
  copy.data.title = titles.at(-1) || source.data.title
  return written
}

/**
 * Expects `settings.lang` to be the new language already. A cast member whose voice can't speak it
 * is left with none.
 */
function giveMultilingualVoices({ settings, cast }: BookRecord) {
  if (settings.engine === 'edge') Object.assign(settings.voices, MULTILINGUAL)
  speakIn(settings.voices, settings.lang)
  for (const member of cast) if (member.voice && !speaks(member.voice, settings.lang)) member.voice = null
}

async function takeReading(source: Book, copy: Book, lang: string, written: ReadonlyMap<string, string>) {
  // Cloned, because the renaming below changes the cast members in place and the source must keep
  // its own.
  const { cast, settings, description = '', title } = structuredClone(source.data)
  for (const member of cast) {
    const { name, aliases = [] } = member
    const now = written.get(name)
    // The old spelling stays on as an alias.
    if (now) Object.assign(member, { name: now, aliases: [...aliases, name] })
  }
  const origin = { kind: 'translation', from: source.id, lang, title }
  Object.assign(copy.data, { cast, settings: { ...settings, lang }, description, source: origin })
  const { coverFile } = source
  if (coverFile && existsSync(coverFile)) {
    copy.data.cover = basename(coverFile)
    copyFileSync(coverFile, join(copy.dir, copy.data.cover))
  }
  if (settings.engine === 'edge' || settings.engine === 'service:azure') giveMultilingualVoices(copy.data)
  await copy.saveSound(chapter => copy.relineChapter(chapter))
}

export async function translate(studio: StudioCore, pid: unknown, lang: unknown) {
  const [code, language] = LANGUAGES.find(([each]) => each === lang) ?? []
  if (!code || !language) throw new PersonError('Choose a language.')
  // Nothing is awaited between this check and setting `studio.translating`, so two calls can't
  // both get through.
  if (studio.translating) throw new PersonError('A translation is already running.')
  const source = openBook(studio, pid)
  const { title, author, cast, settings } = source.data
  const names = namesIn(cast).filter(name => isWrittenIn(name, code))
  const stop = new AbortController()
  const running: StudioCore['translating'] = { pid: source.id, stop, paused: false }
  const route = studio.textAi.route()
  const payerLeaves = studio.textAi.payerLeaves(route)
  const isAnswer = (paragraph: string, answer: string) => isTranslation(paragraph, answer, settings.lang || 'en', code)
  const answers = keptAnswers(join(source.dir, `translation-${code}.jsonl`), studio.textAi.who(route))
  studio.translating = running
  try {
    const made = await makeBook(studio, { title, author }, async copy => {
      const signal = AbortSignal.any([stop.signal, source.removed, copy.removed, payerLeaves])
      try {
        const translator = new Translator({ studio, answers, isAnswer, route, language, names, signal })
        const written = await translateChapters(studio, source, translator, copy, code)
        // Catches a stop that came while the chapters were being written, before the cast and
        // settings are copied.
        throwIfStopped(signal)
        await takeReading(source, copy, code, written)
      } catch (error) {
        // Once the signal is aborted, whatever error surfaced is reported as a stop.
        throw signal.aborted ? new PersonError('Translation stopped.', { code: 'stopped', cancelled: true }) : error
      }
    })
    // Reached only with a finished copy. After a stop or failure the file remains, and the next
    // run into the same language takes its answers from there.
    answers.forget()
    return await summary(studio, made.id)
  } finally {
    // `dropped` tells a cancel from a quit: a cancel notes the stop in the file, which limits
    // later reuse to answers of the AI then in use, while a quit just writes what is pending.
    if (running.dropped) answers.stopped()
    else answers.write()
    studio.translating = null
  }
}

/**
 * Returns true even when nothing was running.
 */
export function cancelTranslate({ translating }: StudioCore): true {
  if (translating) translating.dropped = true
  translating?.stop.abort()
  return true
}

/** At a quit: the same translation goes on later with what it has. False when none runs. */
export function endTranslate({ translating }: StudioCore) {
  translating?.stop.abort()
  return translating !== null
}

/**
 * Sets a flag that the translator looks at before each question, so one already sent is not
 * interrupted. Returns false when no translation runs.
 */
export function pauseTranslate({ translating }: StudioCore, on: unknown) {
  if (translating) translating.paused = !!on
  return translating !== null
}
