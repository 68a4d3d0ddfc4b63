// The real book check on the recording desktop, over the local site's own chapter calls.
//
//   const check = bookCheckForTest()
//   const { id, book } = check.addBook([['One', 'It rained.']])      or check.addBook(FLAWED.chapters, FLAWED.summary)
//   await check.ok('bookcheck.run', id)                              `ask` takes refusals too
//   check.troubles.push({ action: 'update', how: 'lose' })
//   await check.read(id, { stages: ['notes'] })                      answers the closing event
//   const shell = await browser.open(check.ctx.api); check.listen(shell.send)
//
// Stood in for: the Write page (`page`), in whose world the suite's scripts really run; the writer; the audio host.

import { rm } from 'node:fs/promises'
import { runInNewContext } from 'node:vm'
import { answerTo } from '../../../stand-ins/engines/answers/index.ts'
import { chapterTroubles } from '../../../stand-ins/site/book-troubles.ts'
import { books, shelf } from '../../../stand-ins/site/books.ts'
import type { Ask } from '../../../stand-ins/site/http.ts'
import { keeper } from '../../../stand-ins/site/kept.ts'
import { ADA } from '../../../stand-ins/site/people.ts'
import type { Services } from '../../../stand-ins/site/services.ts'
import { testContext } from '../../../test/context.ts'
import type { WritingOptions, WritingRequest } from '../../local-ai/service/types.ts'
import { words } from '../ai/older-names.ts'
import type { Api } from '../context.ts'
import type { Asked } from '../publish/publish.fixture.ts'
import { bookCheck } from './book-check.ts'
import type { ReadEvent } from './types.ts'

type Answer<Name extends keyof Api> = Awaited<ReturnType<Api[Name]>>

function localSite(folder: string) {
  const stores = new Map<string, object>()
  const services = {
    held: {},
    things: keeper(undefined, folder).things,
    people: { sessionOf: () => ({ csrf: 'token' }), visitor: () => ADA },
    store: (name: string, first: () => object) => stores.get(name) ?? stores.set(name, first()).get(name),
  } as unknown as Services
  const routes = books(services)
  const asked: Record<string, unknown>[] = []
  async function fetch(path: string, { body }: { body: string }) {
    const fields = JSON.parse(body)
    asked.push(fields)
    const answer = await routes[`POST ${path}`]({ fields } as Ask)
    return { json: async () => JSON.parse(String(answer.body)) }
  }
  return { own: shelf(services), troubles: chapterTroubles(services), asked, fetch }
}

export function bookCheckForTest() {
  const { ctx, desktop } = testContext()
  const site = localSite(ctx.USER_DATA)
  const view = desktop.createView({})
  ctx.views.write = view

  const page = { text: '', signedIn: true, view }
  desktop.answers.runScript = ({ address }, script) => {
    const shown = site.own.book(ADA, new URL(address()).searchParams.get('id'))
    return runInNewContext(script, {
      fetch: site.fetch,
      window: page.signedIn ? { xtWriteStudioPayload: (request: object) => ({ ...request, csrf_token: 'token' }) } : {},
      document: { body: { innerText: page.text }, querySelector: () => ({ value: shown?.notes }) },
    })
  }

  const writer = {
    name: 'Stand-in writer' as string | null,
    asked: [] as Asked[],
    answer: ({ request }: Asked): string | Promise<string> => answerTo(request),
  }
  const localAi = {
    activeSummary: () => writer.name && { id: 'writer', label: writer.name, ctx: 4096 },
    async complete(request: WritingRequest, options: WritingOptions) {
      const [system, user] = (request.messages ?? []).map(({ content }) => String(content))
      const asked = { system, user, request, options }
      writer.asked.push(asked)
      return { content: await writer.answer(asked) }
    },
  }
  const audio = {
    recording: false,
    /** The text AI, where a test gives one. */
    key: null as object | null,
    /** The books that it was told have changed. */
    told: [] as string[],
    work: () => ({ recording: audio.recording }),
    textAi: async () => audio.key,
    async bookChanged(id: string) {
      audio.told.push(id)
      return []
    },
  }

  const logged: string[] = []
  const events: ReadEvent[] = []
  const listeners: ((channel: string, event: ReadEvent) => unknown)[] = []
  Object.assign(ctx, {
    audio,
    siteView: () => view,
    getLocalAi: () => localAi,
    ai: { words },
    logger: { ...ctx.logger, log: (...line: string[]) => logged.push(line.slice(0, 3).join(' ')) },
    send(channel: string, event: ReadEvent) {
      events.push(event)
      for (const listener of listeners) listener(channel, event)
    },
  })
  bookCheck(ctx)

  /** As a page asks: any arguments, and a copy of the answer. */
  async function ask<Name extends keyof Api>(name: Name, ...args: unknown[]): Promise<Answer<Name>> {
    const handler = ctx.api[name] as (...args: unknown[]) => Answer<Name>
    return structuredClone(await handler(...args))
  }

  async function ok<Name extends keyof Api>(name: Name, ...args: unknown[]) {
    const answer = await ask(name, ...args)
    if ((answer as { ok?: boolean }).ok === false)
      throw new Error(`${name}: ${JSON.stringify(answer)}\n${logged.at(-1)}`)
    return answer as Exclude<Answer<Name>, { ok: false }>
  }

  const nextEnd = () =>
    new Promise<ReadEvent>(resolve => listeners.push((_, event) => event.state !== 'reading' && resolve(event)))

  return {
    ctx,
    desktop,
    ask,
    ok,
    page,
    writer,
    audio,
    events,
    logged,
    troubles: site.troubles,
    /** Every call that reached the site. */
    asked: site.asked,
    listen: (listener: (typeof listeners)[number]) => void listeners.push(listener),
    addBook(chapters: readonly (readonly [title: string, text: string])[], summary = '') {
      const book = site.own.add(ADA.id, { title: 'Salt', summary })
      for (const [title, text] of chapters) site.own.addChapter(book, title, text)
      return { id: String(book.id), book, texts: () => book.chapters.map(({ content }) => content) }
    },
    /** The closing event of the next read to end. */
    nextEnd,
    async read(id: string, options?: object) {
      const ended = nextEnd()
      await ok('bookcheck.read', id, options)
      return ended
    },
    /** The suite starts anew on the same profile. */
    restart: () => bookCheck(ctx),
    /** A read that is stopped still writes how far it came, meanwhile. */
    end() {
      ctx.bookCheck.stopAll()
      return rm(ctx.USER_DATA, { recursive: true, force: true, maxRetries: 9 })
    },
  }
}

export type TestBookCheck = ReturnType<typeof bookCheckForTest>
