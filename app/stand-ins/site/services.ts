// The maker's accounts service and studio site, in one local server with two origins: 127.0.0.1 is the accounts
// service, localhost the site. Each subject has a file of its own; add yours to SUBJECTS.

import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { accounts } from './accounts.ts'
import { ai } from './ai.ts'
import { assets } from './assets.ts'
import { audioLibrary } from './audio-library.ts'
import { coverCalls } from './book-covers.ts'
import { books } from './books.ts'
import { makeCertificate } from './certificate.ts'
import { type Answer, type Ask, page, type Routes, readAsk } from './http.ts'
import { keeper, type Things } from './kept.ts'
import { library } from './library.ts'
import { mangaAi } from './manga-ai.ts'
import { mangaPages } from './manga-pages.ts'
import { mangaProjects } from './manga-projects.ts'
import { modelList } from './model-list.ts'
import { pages } from './pages.ts'
import { ADA, BRAM, CLEO, changePasswords, type Held, type People, people } from './people.ts'
import { readers } from './readers.ts'
import { relay } from './relay.ts'
import { shelf } from './shelf.ts'
import { signIn } from './sign-in.ts'
import { usage } from './usage.ts'
import { writeAi } from './write-ai.ts'
import { writePages } from './write-pages.ts'

const SUBJECTS: ((services: Services) => Routes)[] = [
  accounts,
  signIn,
  ai,
  assets,
  pages,
  books,
  coverCalls,
  writePages,
  writeAi,
  mangaPages,
  mangaProjects,
  mangaAi,
  library,
  usage,
  audioLibrary,
  modelList,
  relay,
  shelf,
  readers,
]

export interface Services {
  people: People
  /** Who exists and who is signed in. Plain data: a test may change it. */
  held: Held
  /** Data of a subject that outlives the run, when it is kept; made on first use. */
  store<T extends object>(name: string, first: () => T): T
  /** What is kept each in a file of its own. */
  things<T extends { id: number }>(kind: string): Things<T>
}

/** How a request goes wrong; the first that matches the path counts. */
export interface Trouble {
  path: string | RegExp
  /** 'silent' takes the request and never answers, 'cut' drops the connection. A promise holds the answer back. */
  how: 'silent' | 'cut' | Answer | Promise<unknown>
  /** So many times; always when left out. */
  times?: number
}

export interface Options {
  /** 0 takes any free one. */
  port?: number
  /**
   * A file that keeps accounts from one run to the next, and beside it a folder with what people made. The ready-made
   * accounts then have passwords of their own; without it, those in `people.ts` hold.
   */
  keepIn?: string
}

const fresh = (): Held => ({
  people: structuredClone([ADA, BRAM, CLEO]),
  accountTokens: {},
  appTokens: {},
  handoffs: {},
  attests: {},
  sessions: {},
})

interface Kept {
  held: Held
  stores: Record<string, object>
}

function findRoute(routes: Routes, { method, url }: Ask) {
  const path = url.pathname.length > 1 ? url.pathname.replace(/\/$/, '') : url.pathname
  const exact = routes[`${method} ${url.pathname}`] ?? routes[`${method} ${path}`]
  if (exact) return exact
  const open = Object.keys(routes).filter(
    key => key.endsWith('*') && `${method} ${url.pathname}`.startsWith(key.slice(0, -1)),
  )
  return routes[open.sort((a, b) => b.length - a.length)[0] ?? '']
}

/** Those by which a person's own services are known, as a company's are. There is one place to name any. */
function ownAuthorities() {
  try {
    return readFileSync(process.env.NODE_EXTRA_CA_CERTS ?? '', 'utf8')
  } catch {
    return ''
  }
}

export async function startServices({ port = 0, keepIn }: Options = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'local-services-'))
  const { account, things, keep } = keeper(keepIn, folder)
  const kept = (account() ?? { held: fresh(), stores: {} }) as unknown as Kept
  const { held, stores } = kept
  if (keepIn) changePasswords(held.people)
  const services: Services = {
    people: people(held),
    held,
    store: <T extends object>(name: string, first: () => T) => (stores[name] ??= first()) as T,
    things,
  }
  const routes: Routes = Object.assign({}, ...SUBJECTS.map(subject => subject(services)))
  keep(kept)
  const asked: Ask[] = []
  const troubles: Trouble[] = []

  function troubleFor(path: string) {
    const at = troubles.findIndex(trouble =>
      typeof trouble.path === 'string' ? path.startsWith(trouble.path) : trouble.path.test(path),
    )
    const trouble = troubles[at]
    if (trouble?.times !== undefined && --trouble.times <= 0) troubles.splice(at, 1)
    return trouble?.how
  }

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const ask = await readAsk(request, `https://${request.headers.host}`)
    if (!keepIn) asked.push(ask)
    const found = troubleFor(ask.url.pathname + ask.url.search)
    if (found === 'silent') return
    if (found === 'cut') return void request.socket.destroy()
    const trouble = found instanceof Promise ? void (await found) : found
    const route = findRoute(routes, ask)
    const {
      status = 200,
      headers = {},
      body = '',
    } = trouble ?? (route ? await route(ask) : { ...page('Not found', '<h1>Not found</h1>'), status: 404 })
    if (ask.method !== 'GET') keep(kept)
    response.writeHead(status, headers).end(body)
  }

  const { key, cert } = makeCertificate()
  const server = createServer({ key, cert }, (request, response) => {
    answer(request, response).catch(error => response.writeHead(500).end(String(error)))
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  const certificate = join(folder, 'certificate.pem')
  writeFileSync(certificate, cert + ownAuthorities())
  const at = (server.address() as AddressInfo).port
  const site = `https://localhost:${at}`
  const accountsOrigin = `https://127.0.0.1:${at}`

  return {
    ...services,
    site,
    accounts: accountsOrigin,
    /** What a copy run from source needs to find these services and to trust their certificate. */
    env: {
      QF_SITE: site,
      QF_ACCOUNTS: accountsOrigin,
      QF_TEST_CERT: certificate,
      NODE_EXTRA_CA_CERTS: certificate,
    },
    /** Every request, in order, for tests: a run that keeps what people make would fill the memory with it. */
    asked,
    troubles,
    async close() {
      server.closeAllConnections()
      await new Promise(resolve => server.close(resolve))
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

export type LocalServices = Awaited<ReturnType<typeof startServices>>
