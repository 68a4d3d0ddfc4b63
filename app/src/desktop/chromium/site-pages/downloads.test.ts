/*
 * Saves files from a local site through a running suite and checks what is left on disk. One
 * download breaks off half way; the other is large and goes to a different drive. `save` starts a
 * download and resolves with the arguments of its `done` event, which the tests compare with the
 * outcome and the place.
 */
import { existsSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { site, startUnseen, type Unseen } from '../desktop.fixture.ts'

const MB = 2 ** 20
const LARGE = 300 * MB
/** Another drive, held in memory. */
const ELSEWHERE = '/dev/shm'

let suite: Unseen
let web: Awaited<ReturnType<typeof site>>

beforeAll(async () => {
  suite = await startUnseen()
  const attached = { 'content-disposition': 'attachment; filename="Book.txt"' }
  web = await site({
    '/large': (_, response) => response.writeHead(200, attached).end(Buffer.alloc(LARGE)),
    '/half': (_, response) => {
      // Two megabytes are promised and one is sent before the connection is cut, so the browser
      // can tell that the file is not whole.
      response.writeHead(200, { ...attached, 'content-length': 2 * MB }).write(Buffer.alloc(MB))
      setTimeout(() => response.destroy(), 300)
    },
  })
})
// Either may be unset if the setup failed, and the other must still be closed.
afterAll(async () => {
  web?.close()
  await suite?.stop()
})

async function save(path: string, place: string) {
  const page = suite.page()
  // Listens before the page loads, so the download can't begin unheard. `once` keeps a later
  // test's download from reaching this listener.
  const done = new Promise<unknown[]>(resolve =>
    suite.desktop.partition('').once('download', download => {
      download.on('done', (...how) => resolve(how))
      download.saveTo(place)
    }),
  )
  // How the load itself ends doesn't matter here; the outcome is read from the download.
  page.load(web.at(path)).catch(() => {})
  return done
}

test('a file that breaks off half way is told, and leaves nothing', async () => {
  const place = join(suite.folder, 'half.txt')
  expect(await save('/half', place)).toEqual(['interrupted', place])
  expect(existsSync(place)).toBe(false)
})

// Skipped on systems without this folder.
test.runIf(existsSync(ELSEWHERE))('a large file goes to another drive while the suite works on', async () => {
  const folder = mkdtempSync(join(ELSEWHERE, 'downloads-'))
  const place = join(folder, 'Book.txt')
  let turns = 0
  // Counts only while the partial file exists, so `turns` shows how often the main process was
  // free during the copy.
  const counting = setInterval(() => existsSync(`${place}.part`) && turns++, 1)
  expect(await save('/large', place)).toEqual(['completed', place])
  clearInterval(counting)
  // The full size and no partial file: the copy was finished and moved into its place.
  expect([statSync(place).size, existsSync(`${place}.part`)]).toEqual([LARGE, false])
  // Copied in one go, nothing else would have had its turn meanwhile.
  expect(turns).toBeGreaterThan(3)
  rmSync(folder, { recursive: true })
})
