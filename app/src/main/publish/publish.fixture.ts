// The real publishing modules and sales on the recording desktop, with a sample title to work on.
//
//   const pub = publishForTest()
//   const { id } = await pub.sampleTitle()
//   await pub.ask('pub.check', id)               any answer;  pub.ok(…) fails on a refusal
//   pub.writer.answer = () => 'A description.'   else the stand-in writer answers
//   const shell = await browser.open(pub.ctx.api)
//   pub.listen(shell.send)                       with test/shell-page.ts: a page in front of it
//   pub.end()
//
// Stood in for, and open to a test: the audio host (`book`, `audio`), the cover maker (`covers`), and Local AI (`writer`,
// `painter`) unless a real one is given. Every save goes into `saveFolder`.

import { mkdirSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { answerTo } from '../../../stand-ins/engines/answers/index.ts'
import { testContext } from '../../../test/context.ts'
import { type TestDesktop, testDesktop } from '../../../test/desktop.ts'
import { run } from '../../audio/render/export/ffmpeg.ts'
import { stopped } from '../../common/errors.ts'
import type { BookRef } from '../../common/records/route.ts'
import type { DrawOptions, DrawRequest, LocalAi, WritingOptions, WritingRequest } from '../../local-ai/service/types.ts'
import { words } from '../ai/older-names.ts'
import type { Api, Context } from '../context.ts'
import { sales } from '../sales/sales.ts'
import { publishAi } from './drafts/drafts.ts'
import type { PubEvent } from './events.ts'
import { drawn } from './files/books.fixture.ts'
import { kit } from './kit/kit.ts'
import { manuscript } from './manuscript/manuscript.ts'
import { pictures } from './pictures/pictures.ts'
import type { RecordPatch } from './records/patch.ts'
import { records } from './records/records.ts'
import { SAMPLE_BOOK } from './sample-book.fixture.ts'

const SAMPLE_FACTS: RecordPatch = {
  genre: 'Fantasy',
  premise:
    'A ferryman and a girl with a basket carry forty sacks of salt across the estuary, and arrive with forty-one.',
  bio: 'Mara Ellison lives by the estuary.',
  price: { ebook: 4.99, print: 12.99 },
}

export const BOOK_KEY = 'write:12'

/** A cover project, as much of it as a title reads. */
export const testCover = (id: string, book: Pick<BookRef, 'ws' | 'id'> | null, more: object = {}) => ({
  id,
  size: 'ebook',
  book: book && { ...book, title: '' },
  ...{ title: '', subtitle: '', author: '', tagline: '', series: '', about: '', aboutFrom: '', genre: '' },
  art: '',
  arts: [],
  ...more,
})

export interface Asked {
  system: string
  user: string
  request: WritingRequest
  options: WritingOptions
}

/** Work that goes on until it is stopped. */
export const untilStopped = (signal?: AbortSignal) =>
  new Promise<never>((_, reject) => signal?.addEventListener('abort', () => reject(stopped())))

function scriptedAi() {
  const writer = {
    name: 'Stand-in writer' as string | null,
    asked: [] as Asked[],
    answer: ({ request }: Asked): string | Promise<string> => answerTo(request),
  }
  const painter = {
    name: 'Stand-in painter' as string | null,
    asked: [] as DrawRequest[],
    downloads: [] as { id: string; state: string }[],
    /** The PNG. */
    draw: (_options: DrawOptions): Promise<Uint8Array> => drawn(96, 64, 'png'),
  }
  const ai = {
    activeSummary: () => writer.name && { id: 'writer', label: writer.name, ctx: 4096 },
    activeArt: () => (painter.name ? { id: 'painter', name: painter.name } : null),
    artModel: (id: string) => (id === 'painter' ? { id } : null),
    dl: { list: () => painter.downloads },
    async complete(request: WritingRequest, options: WritingOptions) {
      const [system, user] = (request.messages ?? []).map(({ content }) => String(content))
      const asked = { system, user, request, options }
      writer.asked.push(asked)
      options.onTurn?.()
      return { content: await writer.answer(asked) }
    },
    async draw(request: DrawRequest, options: DrawOptions) {
      painter.asked.push(request)
      const pngBase64 = Buffer.from(await painter.draw(options)).toString('base64')
      return { ok: true, pngBase64, seconds: 1, model: 'painter', modelName: painter.name }
    },
  }
  return { ai, writer, painter }
}

function standInAudio(ctx: Context, book: typeof SAMPLE_BOOK) {
  const audio = {
    recording: false,
    /** Seconds of the audiobook that are recorded. */
    recorded: 3,
    /** The arguments of every call. */
    pagesAsked: [] as unknown[][],
    samplesAsked: [] as unknown[][],
    work: () => ({ recording: audio.recording }),
    async textBook(id: string, from: number, to: number) {
      audio.pagesAsked.push([id, from, to])
      const chapters = book.chapters.map((chapter, at) => ({ n: at + 1, ...chapter }))
      return { title: book.title, author: book.author, chapters: chapters.slice(from - 1, to) }
    },
    async shareSample(project: string, asked: number) {
      audio.samplesAsked.push([project, asked])
      const secs = Math.min(asked, audio.recorded)
      if (!secs) return null
      const file = join(ctx.USER_DATA, '.share-sample.m4a')
      await run(['-f', 'lavfi', '-i', `sine=frequency=220:duration=${secs}`, '-c:a', 'aac', '-b:a', '56k', file])
      return { file, secs, chapter: book.chapters[0].title }
    },
  }
  return audio
}

type Answer<Name extends keyof Api> = Awaited<ReturnType<Api[Name]>>
type Good<T> = Exclude<T, { ok: false }>

export function publishForTest({
  localAi,
  desktop = testDesktop(),
}: {
  localAi?: LocalAi
  desktop?: TestDesktop
} = {}) {
  const { ctx } = testContext(desktop)
  const book = structuredClone(SAMPLE_BOOK)
  const covers: ReturnType<typeof testCover>[] = []
  const audio = standInAudio(ctx, book)
  const { ai, writer, painter } = scriptedAi()
  const logged: string[] = []
  const events: PubEvent[] = []
  const listeners: ((channel: string, payload: unknown) => void)[] = []
  Object.assign(ctx, {
    audio,
    covers: {
      list: () => covers,
      read: (id: string) => covers.find(cover => cover.id === id) ?? null,
      dirOf: (id: string) => (covers.some(cover => cover.id === id) ? ctx.USER_DATA : ''),
    },
    getLocalAi: () => localAi ?? ai,
    ai: { words },
    logger: { ...ctx.logger, log: (...line: string[]) => logged.push(line.slice(0, 3).join(' ')) },
    send(channel: string, payload: PubEvent) {
      if (channel === 'pub') events.push(payload)
      for (const listener of listeners) listener(channel, payload)
    },
  })
  for (const load of [records, publishAi, manuscript, pictures, kit, sales]) load(ctx)

  const saveFolder = join(ctx.USER_DATA, 'saved')
  mkdirSync(saveFolder)
  desktop.answers.save = ({ startAt = '' }) => join(saveFolder, basename(startAt))

  /** As a page asks: any arguments, and copies both ways. */
  async function ask<Name extends keyof Api>(name: Name, ...args: unknown[]): Promise<Answer<Name>> {
    const handler = ctx.api[name] as (...args: unknown[]) => Answer<Name>
    return structuredClone(await handler(...structuredClone(args)))
  }

  async function ok<Name extends keyof Api>(name: Name, ...args: unknown[]) {
    const answer = await ask(name, ...args)
    if ((answer as { ok?: boolean }).ok === false)
      throw new Error(`${name}: ${JSON.stringify(answer)}\n${logged.at(-1)}`)
    return answer as Good<Answer<Name>>
  }

  return {
    ctx,
    desktop,
    ask,
    ok,
    /** The book in Write that every `write:` key reads. */
    book,
    /** The newest first. */
    covers,
    audio,
    writer,
    painter,
    saveFolder,
    /** Everything told on `pub`. */
    events,
    /** Every log line, as "level source message". */
    logged,
    listen: (listener: (channel: string, payload: unknown) => void) => void listeners.push(listener),
    /** What the next open dialogs answer; null cancels. */
    choose(path: string | null) {
      desktop.answers.open = () => (path === null ? null : [path])
    },
    /** The sample book's title, with a few facts filled in. */
    async sampleTitle(patch: RecordPatch = {}, key = BOOK_KEY) {
      const { rec } = await ok('pub.forItem', key, { title: book.title, author: book.author })
      return (await ok('pub.save', rec.id, { ...SAMPLE_FACTS, ...patch })).rec
    },
    /** Starts an AI read, and answers its closing event. */
    async read(id: string, what: 'proof' | 'facts', options?: object) {
      const from = events.length
      const ended = new Promise<PubEvent>(resolve =>
        listeners.push(() => {
          const last = events.slice(from).at(-1)
          if (last?.type === 'check' && last.id === id && 'error' in last) resolve(last)
        }),
      )
      const { nothing } = await ok('pub.checkRead', id, what, options)
      return nothing ? null : ended
    },
    end() {
      for (const module of [ctx.manuscript, ctx.publishAi, ctx.pictures]) module.stopAll()
      return rm(ctx.USER_DATA, { recursive: true, force: true, maxRetries: 9 })
    },
  }
}

export type TestPublish = ReturnType<typeof publishForTest>
