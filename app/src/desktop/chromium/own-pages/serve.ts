// What an own page's frame may ask of the window's server: its document, its files, and the suite's schemes.

import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { basename, dirname, extname, join, relative, resolve, sep } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { ownFile } from '../../../common/places.ts'
import type { Page, PageOptions } from '../../page-types.ts'
import type { Desk } from '../desk.ts'
import { scriptText } from '../scripts.ts'
import { MEDIA, type Setup, START } from './messages.ts'
import { servedPage } from './policy.ts'
import { answerScheme, type PlainAnswer, typeOf } from './scheme-answer.ts'

/** One load of an own page. Whoever knows its ticket is that document: only the window is told. */
export interface Load {
  readonly page: Page
  readonly options: PageOptions
  readonly ticket: string
  readonly file: string
  /** Those that its policy names; known once the document was sent. */
  schemes: string[]
  stored(): Setup['stored']
}

export interface Asked {
  request: IncomingMessage
  /** After the ticket, as it was sent. */
  path: string
  origin: string
  windowOrigin: string
}

const PAGE_FILES = new Set(['.js', '.css', '.map', '.woff2', '.ttf', '.png', '.jpg', '.webp', '.svg'])
/** What a scheme's address may be loaded as; never as a script or a document. */
const SHOWN_AS = new Set(['image', 'audio', 'video'])

const COMMON = {
  'cache-control': 'no-cache',
  'x-content-type-options': 'nosniff',
  'referrer-policy': 'no-referrer',
  'content-security-policy': "sandbox; default-src 'none'",
  'cross-origin-resource-policy': 'same-origin',
}

const isIn = (folder: string, path: string) => path.startsWith(resolve(folder) + sep)

/** The folder that a page's addresses count from, so that it finds the shell's typefaces beside its own files. */
const rootOf = (file: string) => (isIn(ownFile('.'), file) ? ownFile('.') : dirname(file))

/** A page's own place after its ticket. */
export const pathOf = (file: string) => relative(rootOf(file), file).split(sep).map(encodeURIComponent).join('/')

async function pageAnswer(desk: Desk, load: Load, { origin, windowOrigin }: Asked): Promise<PlainAnswer> {
  const { html, policy, schemes } = servedPage(await readFile(load.file, 'utf8'), {
    base: `${origin}/${load.ticket}/`,
    windowOrigin,
    schemes: [...desk.schemes.keys()],
  })
  load.schemes = schemes
  const headers = { 'content-type': typeOf(load.file), 'content-security-policy': policy, 'cache-control': 'no-store' }
  return { status: 200, headers, body: Buffer.from(html) }
}

function startAnswer(desk: Desk, { page, options, ticket, schemes, stored }: Load): PlainAnswer {
  const setup: Setup = {
    platform: desk.platform,
    base: `/${ticket}/`,
    args: options.args ?? [],
    start: options.atStart?.(page.address()) ?? {},
    schemes,
    spellcheck: options.spellcheck ?? false,
    dark: desk.theme.isDark(),
    stored: stored(),
  }
  // Both names live in this script alone: the page gets nothing but what its bridge exposes.
  const script = `((desktopSetup, desktopBridge) => {
${scriptText(ownFile('desktop/chromium/own-pages/frame/own.bridge.js'))}
})(JSON.parse(${JSON.stringify(JSON.stringify(setup))}), desktop => {
${options.bridge ? scriptText(options.bridge) : ''}
})`
  const headers = { 'content-type': typeOf(START), 'cache-control': 'no-store' }
  return { status: 200, headers, body: Buffer.from(script) }
}

function mediaAnswer(desk: Desk, { page, schemes }: Load, { request, path }: Asked) {
  const [, scheme, encoded = ''] = path.split('/')
  const address = decodeURIComponent(encoded)
  const handler = desk.partition(page.partition.name).schemeHandler(scheme)
  if (!handler || !schemes.includes(scheme) || !address.toLowerCase().startsWith(`${scheme}:`)) return null
  const use = String(request.headers['sec-fetch-dest'] ?? 'empty')
  if (!SHOWN_AS.has(use) && !(use === 'empty' && desk.schemes.get(scheme)?.fetch)) return null
  const { range } = request.headers
  return answerScheme(handler, { method: request.method ?? 'GET', address, headers: range ? { range } : {}, page })
}

async function fileAnswer({ file }: Load, path: string): Promise<PlainAnswer | null> {
  const wanted = join(rootOf(file), decodeURIComponent(path))
  const isOffered = isIn(dirname(file), wanted) || isIn(ownFile('shell'), wanted)
  if (!isOffered || !PAGE_FILES.has(extname(wanted)) || basename(wanted).startsWith('.')) return null
  const body = await readFile(wanted).catch(() => null)
  return body && { status: 200, headers: { 'content-type': typeOf(wanted) }, body }
}

function find(desk: Desk, load: Load, asked: Asked) {
  const { request, path } = asked
  if (request.method !== 'GET' && request.method !== 'HEAD') return null
  if (path === pathOf(load.file)) return pageAnswer(desk, load, asked)
  if ((request.headers['sec-fetch-site'] ?? 'same-origin') !== 'same-origin') return null
  if (path === START) return startAnswer(desk, load)
  return path.startsWith(`${MEDIA}/`) ? mediaAnswer(desk, load, asked) : fileAnswer(load, path)
}

/** False, with nothing sent, when it is nothing that this document may have. */
export async function serve(desk: Desk, load: Load, asked: Asked, response: ServerResponse) {
  const answer = await find(desk, load, asked)
  if (!answer) return false
  const { status, headers, body } = answer
  response.writeHead(status, { ...COMMON, ...headers })
  if (!body || body instanceof Uint8Array) response.end(body ?? undefined)
  // A player breaks off whenever it has enough.
  else await pipeline(body instanceof Readable ? body : Readable.fromWeb(body as never), response).catch(() => {})
  return true
}
