// Reads and saves a Write book. The site's chapter service wants the Write page's session, so that page makes every
// request, in the view that the person writes in.

import { PersonError } from '../../common/errors.ts'
import { inTime, sleep } from '../../common/time.ts'
import { isRecord, listOf, recordOf, stringOf } from '../../common/values.ts'
import type { Page } from '../../desktop/types.ts'
import type { Context } from '../context.ts'
import { parse } from '../core/link-policy.ts'
import { OFFLINE } from '../core/service-calls.ts'
import { isOffline } from '../studios/offline-page.ts'
import { oneAtATime } from './one-at-a-time.ts'
import { LONGEST_BRIEF, ownBrief } from './stock.ts'
import type { WriteChapter } from './types.ts'

const CHAPTERS = '/api/chapters.php'
const WIZARD = '/api/story-wizard.php'

const LOAD_MS = 45_000
const REQUEST_MS = 90_000
const BRIEF_MS = 15_000
const READY_TRIES = 60

const NOT_READ = 'The book couldn’t be read. Try again.'
const NOT_KEPT = 'Write couldn’t save your last words yet. Try again in a moment.'

/** What the page's browser says when a request never reached the site. */
const NO_CONNECTION = 'Failed to fetch'

const IS_READY = `typeof window.xtWriteStudioPayload === 'function'`
const IS_WRITING = String.raw`/(?:Writing|Rewriting|Drafting) Chapter \d|Stop generation/.test(document.body.innerText)`
const PLOT_NOTES = `(field => field && (field.value || field.textContent))(document.querySelector('#xtPlotNotesField'))`

const HELD_ID = 'qf-saving'
const HELD = 'The accepted changes are being saved into this book. You can go on writing in a moment.'

/** Puts a note over the page that nobody can type past. Answers whether it was not there yet. */
const HOLD = `(() => {
  if (document.getElementById('${HELD_ID}')) return false
  const note = document.createElement('dialog')
  note.id = '${HELD_ID}'
  note.setAttribute('closedby', 'none')
  note.textContent = ${JSON.stringify(HELD)}
  document.body.append(note)
  note.showModal()
  return true
})()`
/** Closed first: only then is the person back at the words they were typing. */
const RELEASE = `(note => {
  note?.close()
  note?.remove()
})(document.getElementById('${HELD_ID}'))`

/** What the browser says of a failed request is no sentence for the person, so such a request has no reply at all. */
const posting = (endpoint: string, request: object) => `(async () => {
  try {
    const reply = await fetch(${JSON.stringify(endpoint)}, {
      method: 'POST',
      credentials: 'same-origin',
      headers: { 'Content-Type': 'application/json', Accept: 'application/json' },
      body: JSON.stringify(window.xtWriteStudioPayload(${JSON.stringify(request)})),
    })
    return await reply.json()
  } catch (error) {
    return { lost: String(error) }
  }
})()`

/** A request that got no reply: the site may have carried it out all the same. */
export class NoReply extends PersonError {}

export type Listed = Omit<WriteChapter, 'text'>

/** The book that is open at an address of Write; nothing where none is. */
function bookAt(address: string) {
  const url = parse(address)
  return (url?.pathname.endsWith('/dashboard/write.php') && url.searchParams.get('id')) || undefined
}

export const onBook = (address: string, bookId: string) => bookAt(address) === bookId

/** Nothing when the page doesn't answer in time. One that never loaded would hold the question, so it isn't asked. */
async function question(page: Page, script: string, ms: number) {
  return page.address() ? inTime(page.runScript(script), ms).catch(() => undefined) : undefined
}

const isId = (value: unknown) => typeof value === 'number' || (typeof value === 'string' && value !== '')

function listedOf(chapter: unknown, otherwise: Listed = { id: '', n: 0, title: '' }): Listed {
  const { id, chapter_number, title } = recordOf(chapter)
  return {
    id: isId(id) ? (id as string | number) : otherwise.id,
    n: Number(chapter_number) || otherwise.n,
    title: stringOf(title) || otherwise.title,
  }
}

export function writePage(ctx: Context) {
  /** There is one page for all books: two callers at once would pull it from under each other's requests. */
  const inTurn = oneAtATime()

  /** The person has another page of Write before them: it is not taken away, with what they may be typing. */
  function isInHands(page: Page, bookId: string) {
    const address = page.address()
    return ctx.studio === 'write' && !!address && !isOffline(address) && !onBook(address, bookId)
  }

  /** Whether the page holds words that the site didn't take: another document in its place would end them. */
  const wouldLose = async (page: Page) => !(await page.lastWords()) && page.isLosing()

  async function keepWords(page: Page) {
    if (await wouldLose(page)) throw new PersonError(NOT_KEPT, { code: 'busy' })
  }

  async function untilLeft(page: Page, bookId: string) {
    for (let tries = 0; tries < READY_TRIES && !page.isDestroyed() && isInHands(page, bookId); tries++) await sleep(500)
    if (!page.isDestroyed() && isInHands(page, bookId))
      throw new PersonError('Another page is open in Write. Leave it, then try again.', { code: 'busy' })
  }

  async function studio(bookId: string, { write = false } = {}) {
    // A module that failed to load is missing from the run.
    if (!ctx.siteView)
      throw new PersonError('Write isn’t ready yet. Open Write once, then try again.', { code: 'no_write' })
    const { page } = ctx.siteView('write')
    if (page.isDestroyed()) throw new PersonError('Write isn’t ready yet. Try again.', { code: 'no_write' })

    const refuseWhileWriting = async (sentence: string) => {
      if ((await question(page, IS_WRITING, 5000)) === true) throw new PersonError(sentence, { code: 'busy' })
    }
    await untilLeft(page, bookId)
    if (!onBook(page.address(), bookId)) {
      await refuseWhileWriting('Write is still writing a chapter. Wait until it finishes, then check the book.')
      await keepWords(page)
      const address = `${ctx.config.SITE}/dashboard/write.php?id=${encodeURIComponent(bookId)}&tab=write`
      await inTime(page.load(address), LOAD_MS).catch(() => {})
    } else if (write)
      await refuseWhileWriting('Write is still writing a chapter. Wait until it finishes, then save the changes.')

    for (let tries = 0; tries < READY_TRIES && !page.isDestroyed(); tries++) {
      if (onBook(page.address(), bookId) && (await question(page, IS_READY, 3000)) === true) return page
      await sleep(500)
      if (!page.isDestroyed() && isOffline(page.address()))
        throw new PersonError(stringOf(OFFLINE.error), { code: 'no_book' })
    }
    throw new PersonError('The book couldn’t be opened. Sign in to Write and try again.', { code: 'no_book' })
  }

  async function api(bookId: string, request: object, { write = false, endpoint = CHAPTERS, ms = REQUEST_MS } = {}) {
    const page = await studio(bookId, { write })
    const reply = await inTime(page.runScript(posting(endpoint, request)), ms).catch(error => ({ lost: `${error}` }))
    const told = recordOf(reply)
    if (told.success === true) return told
    if (told.success === false) throw new PersonError(stringOf(told.error) || NOT_READ, { code: 'api' })
    const lost = stringOf(told.lost)
    ctx.logger.log('warn', 'book-check', `No reply from the site: ${lost || 'none in time'}`)
    if (lost.includes(NO_CONNECTION)) throw new NoReply(stringOf(OFFLINE.error), { code: 'api' })
    throw new NoReply(write ? 'The site didn’t answer. Try again.' : NOT_READ, { code: 'api' })
  }

  async function list(bookId: string) {
    const { chapters } = await api(bookId, { action: 'list_meta', project_id: Number(bookId) })
    return listOf(chapters)
      .map(chapter => listedOf(chapter))
      .sort((a, b) => a.n - b.n)
  }

  async function get(bookId: string, listed: Listed): Promise<WriteChapter> {
    const { chapter } = await api(bookId, { action: 'get', chapter_id: listed.id })
    const content = isRecord(chapter) ? stringOf(chapter.content) : ''
    return { ...listedOf(chapter, listed), text: content.replace(/\r\n?/g, '\n') }
  }

  async function readBook(bookId: string) {
    const chapters: WriteChapter[] = []
    for (const listed of await list(bookId)) chapters.push(await get(bookId, listed))
    return chapters
  }

  const projectOf = (bookId: string) => ({ action: 'load_project', project_id: Number(bookId) })

  /** For what can do without it: whatever the person has open in Write stays there, and its page is asked as it is. */
  async function briefInPassing(bookId: string): Promise<string> {
    const page = ctx.views.write?.page
    if (!page?.address()) return briefFromWrite(bookId)
    if (page.isDestroyed() || (await question(page, IS_READY, 3000)) !== true) return ''
    const project = recordOf(await question(page, posting(WIZARD, projectOf(bookId)), BRIEF_MS))
    const notes = onBook(page.address(), bookId) ? stringOf(await question(page, PLOT_NOTES, 5000)) : ''
    return (ownBrief(stringOf(project.summary)) || ownBrief(notes)).slice(0, LONGEST_BRIEF)
  }

  /** Opens the book in Write, but never in place of another that the person has open there. */
  async function briefFromWrite(bookId: string) {
    const open = ctx.views.write?.page
    const other = open && !open.isDestroyed() && bookAt(open.address())
    if (other && other !== bookId) return briefInPassing(bookId)
    const page = await studio(bookId)
    const project = await api(bookId, projectOf(bookId), { endpoint: WIZARD, ms: BRIEF_MS }).catch(() => null)
    const brief = ownBrief(stringOf(project?.summary)) || ownBrief(stringOf(await question(page, PLOT_NOTES, 5000)))
    return brief.slice(0, LONGEST_BRIEF)
  }

  function pageOf(bookId: string) {
    const page = ctx.views.write?.page
    return page && !page.isDestroyed() && onBook(page.address(), bookId) ? page : undefined
  }

  async function release(bookId: string) {
    const page = pageOf(bookId)
    if (page) await question(page, RELEASE, 5000)
  }

  async function hold(bookId: string) {
    const page = pageOf(bookId)
    if (!page || (await question(page, HOLD, 5000)) !== true) return
    await keepWords(page)
  }

  /** Waits for the new page: a request made meanwhile would end with the old one. */
  async function reload(bookId: string) {
    const page = pageOf(bookId)
    if (!page) return
    // The AI may be writing in it.
    if ((await wouldLose(page)) || (await question(page, IS_WRITING, 5000)) === true) return release(bookId)
    let loaded = () => {}
    const ended = new Promise<void>(resolve => (loaded = resolve))
    const unhear = page.on('stop-loading', loaded)
    page.reload()
    await inTime(ended, LOAD_MS).finally(unhear)
  }

  const send = (bookId: string, request: object) => inTurn(() => api(bookId, request, { write: true }))

  return {
    /** The person has this book open there. */
    shows: (bookId: string) => !!pageOf(bookId),
    /** What was typed in the book's page a moment ago is saved. */
    lastWords: (bookId: string) => inTurn(async () => pageOf(bookId)?.lastWords()),
    /** In the site's chapter order. */
    readBook: (bookId: string) => inTurn(() => readBook(bookId)),
    list: (bookId: string) => inTurn(() => list(bookId)),
    get: (bookId: string, listed: Listed) => inTurn(() => get(bookId, listed)),
    /**
     * What was typed in the book's page is saved, and until it is loaded anew or released nobody types there: with the
     * next key, the text that it holds would take the new one's place.
     */
    hold: (bookId: string) => inTurn(() => hold(bookId)),
    release: (bookId: string) => inTurn(() => release(bookId)),
    /** Write keeps the text that was there as a revision. */
    update: (bookId: string, { id }: Listed, content: string) =>
      send(bookId, { action: 'update', chapter_id: id, content, revision_source: 'polish' }),
    retitle: (bookId: string, { id }: Listed, title: string) =>
      send(bookId, { action: 'update_title', chapter_id: id, title }),
    /** '' when Write has none, or can't be asked. */
    briefFromWrite: (bookId: string) => inTurn(() => briefFromWrite(bookId)).catch(() => ''),
    briefInPassing: (bookId: string) => inTurn(() => briefInPassing(bookId)).catch(() => ''),
    /** When the view shows this book and Write isn't writing in it. Never fails. */
    reload: (bookId: string) => inTurn(() => reload(bookId)).catch(() => {}),
  }
}

export type WritePage = ReturnType<typeof writePage>
