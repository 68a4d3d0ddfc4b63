import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { request } from 'node:https'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { shelf } from './books.ts'
import { keeper } from './kept.ts'
import { comics } from './manga-projects.ts'
import { ADA, BRAM, CLEO } from './people.ts'
import { startServices } from './services.ts'

/**
 * After `-e`, argv holds the path of node and then the arguments, so one is cut off.
 */
const SAYS = 'console.log(JSON.stringify({ env: process.env, args: process.argv.slice(1) }))'

/** Starts a program as `npm start` starts the suite, beside a profile that anybody may read. */
function start(flags: string[] = [], kept = '') {
  // The profile with --real is a sibling of the usual one, so it lands in this folder too and is
  // removed with it.
  const folder = mkdtempSync(join(tmpdir(), 'start-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const usual = join(folder, 'profile')
  // Open to all on purpose: the check for 0o700 below then shows that starting closes it.
  mkdirSync(usual, { mode: 0o755 })
  if (kept) writeFileSync(join(usual, 'local-services.json'), kept)
  const run = ['--import', 'tsx', join(import.meta.dirname, 'run.ts')]
  // Only these two variables are passed on, so settings of whoever runs the tests can't reach the
  // result. A run that fails makes execFileSync throw.
  const printed = execFileSync(process.execPath, [...run, process.execPath, '-e', SAYS, 'book.xmanga', ...flags], {
    env: { PATH: process.env.PATH, QF_USER_DATA_DIR: usual },
    encoding: 'utf8',
  })
  // The program shares the output of `run.ts`, which prints its own lines first, so the report is
  // the last line.
  const { env, args } = JSON.parse(printed.trim().split('\n').at(-1)!)
  // A flag such as --real is given after the program's own argument and must not reach it.
  expect(args).toEqual(['book.xmanga'])
  // The mask leaves the permission bits and drops those for the kind of file.
  expect(statSync(env.QF_USER_DATA_DIR).mode & 0o777).toBe(0o700)
  const services = readFileSync(join(env.QF_USER_DATA_DIR, 'local-services.json'), 'utf8')
  return { usual, printed, env, services }
}

test('by default everything stands in', () => {
  const { usual, printed, env } = start()
  expect(env).toMatchObject({ QF_USER_DATA_DIR: usual, QF_ENGINES: expect.any(String) })
  expect(printed).toMatch(/^Stand-ins: .*both engines, the voices/)
})

test('with --real only the maker’s services do, in a profile of its own', () => {
  const { usual, printed, env } = start(['--real'])
  expect(env.QF_USER_DATA_DIR).not.toBe(usual)
  // NODE_EXTRA_CA_CERTS is also set, but falls outside these prefixes.
  const ours = Object.keys(env).filter(name => /^(QF|XA|XT|HF)_/.test(name))
  expect(ours.sort()).toEqual(['QF_ACCOUNTS', 'QF_SITE', 'QF_TEST_CERT', 'QF_USER_DATA_DIR'])
  expect(printed).toMatch(/^Real: the model hub/m)
})

test('a person’s own authorities stay known beside the stand-ins’ certificate', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'authorities-'))
  const own = join(folder, 'company.pem')
  writeFileSync(own, 'A company’s certificate')
  // Must come before the start, since the services read this file once while starting.
  vi.stubEnv('NODE_EXTRA_CA_CERTS', own)
  const { env, close } = await startServices()
  onTestFinished(async () => {
    vi.unstubAllEnvs()
    await close()
    rmSync(folder, { recursive: true })
  })
  // The `s` flag lets the dot cross line breaks, as the certificate has many lines.
  expect(readFileSync(env.NODE_EXTRA_CA_CERTS, 'utf8')).toMatch(/^-----BEGIN .*-----\nA company’s certificate$/s)
})

test('where books are kept, no password from the source opens them', () => {
  const dora = { id: 4, email: 'dora@quillane.example', name: 'dora', password: 'her own words' }
  // An older file, with books and comics inside it. Dora is no ready-made account, so her password
  // has to survive.
  const older = { people: [ADA, BRAM, CLEO, dora], accountTokens: { qfa_x: 1 }, sessions: {} }
  const book = { id: 101, owner: 1, title: 'Salt', chapters: [{ id: 102, content: 'Fog.' }] }
  const comic = { id: 501, owner: 1, title: 'Moth', project: { id: 'm', pages: [[]] }, sheets: ['data:,eA=='] }
  const stores = { books: { next: 102, books: [book], welcomed: [1] }, comics: { next: 501, comics: [comic] } }
  // Once with nothing kept yet and once with the older file.
  for (const kept of ['', JSON.stringify({ held: older, stores })]) {
    const first = start([], kept)
    const { held, stores: after } = JSON.parse(first.services)
    const passwords: string[] = held.people.map(({ password }: typeof ADA) => password)
    // A set drops doubles, so all must differ from each other and from the three in the source: 3
    // + 3 = 6 at first, 4 + 3 = 7 with Dora.
    expect(new Set([...passwords, ADA.password, BRAM.password, CLEO.password]).size).toBe(passwords.length + 3)
    expect(first.printed).toContain(`Sign in with  ${ADA.email}  and the password  ${passwords[0]}\n`)
    if (kept) {
      expect([held, after.books]).toMatchObject([
        { accountTokens: { qfa_x: 1 }, people: { 3: dora } },
        { next: 102, welcomed: [1] },
      ])
      // Each book has one file, and a comic two: a short description and its pages.
      const read = (name: string) => JSON.parse(readFileSync(join(first.usual, 'local-services-books', name), 'utf8'))
      expect([read('book-101.json'), read('comic-501.json'), read('comic-501.pages')]).toMatchObject([
        book,
        { title: 'Moth', name: 'm', pages: 1 },
        { project: comic.project, sheets: comic.sheets },
      ])
    }
    // The next start keeps them.
    expect(start([], first.services).services).toBe(first.services)
  }
})

test('a book is written by itself, and what was asked is forgotten', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kept-'))
  const keepIn = join(folder, 'kept.json')
  const first = await startServices({ keepIn })
  const [one, other] = ['One', 'Two'].map(title => shelf(first).add(ADA.id, { title }))
  // It has to be a POST, as a GET doesn't make the server keep anything. Keeping comes before the
  // reply, so the files can be looked at once that has arrived.
  const ask = async () => {
    const asking = request(`${first.accounts}/me`, { method: 'POST', rejectUnauthorized: false }).end()
    const [answer] = await once(asking, 'response')
    await once(answer.resume(), 'end')
    return [keepIn, ...[one, other].map(({ id }) => join(folder, `kept-books/book-${id}.json`))].map(
      file => statSync(file).ino,
    )
  }
  const before = await ask()
  shelf(first).addChapter(one, 'One', 'Fog.')
  shelf(first).changed(one)
  const after = await ask()
  // The account file and the first book are new; the second book, which nobody touched, is still
  // the same file.
  expect(after.map((file, at) => file === before[at])).toEqual([false, false, true])
  // Requests are remembered only in a run without `keepIn`.
  expect(first.asked).toEqual([])
  await first.close()

  // As after a kill between the two files.
  rmSync(keepIn)
  const unfinished = join(folder, 'kept-books/comic-501.pages.tmp-1')
  writeFileSync(unfinished, '{')
  const next = await startServices({ keepIn })
  onTestFinished(() => next.close().then(() => rmSync(folder, { recursive: true })))
  expect(
    shelf(next)
      .of(ADA)
      .find(({ id }) => id === one.id)?.chapters,
  ).toMatchObject([{ content: 'Fog.' }])
  // The counter was lost with the account file, so new ids must start above those found in the
  // books, or two things would share one.
  expect(shelf(next).add(ADA.id).id).toBeGreaterThan(one.chapters[0].id)
  expect(existsSync(unfinished)).toBe(false)
})

test('a comic that a full disk refused is there once when it is saved again', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kept-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const { things } = keeper(join(folder, 'kept.json'), folder)
  // This `store` keeps nothing and just makes the first value, which is enough for the single call
  // here.
  const { add, draw, find, of } = comics({ things, store: (_, first) => first() })
  // Looks for the comic before adding it, so a comic left behind by a failed save would be drawn
  // again or, if not found, doubled.
  const save = () => draw(find(ADA, 'moth') ?? add(ADA, false), { project: { id: 'moth', pages: [] } as never })
  // Nothing can be written where a file has the folder's name.
  writeFileSync(join(folder, 'kept-books'), '')
  expect(save).toThrow()
  expect(save).toThrow()
  rmSync(join(folder, 'kept-books'))
  save()
  expect(of(ADA)).toHaveLength(1)
})

test('the account is written to the disk when something changed, and not for each question', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kept-'))
  const keepIn = join(folder, 'kept.json')
  const { accounts, held, close } = await startServices({ keepIn })
  onTestFinished(() => close().then(() => rmSync(folder, { recursive: true })))
  async function ask() {
    const asking = request(`${accounts}/me`, { method: 'POST', rejectUnauthorized: false }).end()
    const [answer] = await once(asking, 'response')
    await once(answer.resume(), 'end')
    return statSync(keepIn).ino
  }
  const first = await ask()
  // The same question again changes nothing, so the file stays.
  expect(await ask()).toBe(first)
  // Changed directly in the data, with no call to announce it; the next request has to notice.
  held.people[0]!.name = 'Ada Lovelace'
  expect(await ask()).not.toBe(first)
  expect(readFileSync(keepIn, 'utf8')).toContain('Ada Lovelace')
})
