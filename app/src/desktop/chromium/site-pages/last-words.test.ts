import { afterAll, beforeAll, expect, test } from 'vitest'
import { sleep } from '../../../common/time.ts'
import { site, startUnseen, type Unseen } from '../desktop.fixture.ts'

let suite: Unseen
let web: Awaited<ReturnType<typeof site>>
/** What the site answers to each save, and when; the last one holds. */
let answers: { status: number; after: number }[] = []

/** Its own timer never saves; a save that is refused waits for the next way out. */
const EDITOR = `<title>Editor</title><script>
  let waits = ''
  const type = words => { waits = words }
  addEventListener('pagehide', async () => {
    if (!waits) return
    const body = waits
    waits = ''
    const answer = await fetch('/save', { method: 'POST', body, keepalive: true })
    if (!answer.ok) waits = body
  })
</script>`

beforeAll(async () => {
  suite = await startUnseen()
  web = await site({
    '/': EDITOR,
    '/objects': '<script>onbeforeunload = event => event.preventDefault()</script>',
    async '/save'(_, response) {
      const { status, after } = answers.length > 1 ? answers.shift()! : answers[0]!
      await sleep(after)
      response.writeHead(status).end()
    },
    '/elsewhere': (_, response) => response.writeHead(500).end(),
  })
})
afterAll(async () => {
  web?.close()
  await suite?.stop()
})

const saves = (words: string) => web.seen.filter(({ path, body }) => path === '/save' && String(body) === words).length

test.each([
  ['a slow answer is waited for', [{ status: 200, after: 500 }], true, 1],
  [
    'a refusal is tried again',
    [
      { status: 503, after: 0 },
      { status: 200, after: 0 },
    ],
    true,
    2,
  ],
  ['what is always refused is left', [{ status: 503, after: 0 }], false, 3],
  ['an answer that never comes is not waited for', [{ status: 200, after: 30_000 }], false, 1],
])('%s', async (words, given, isSaved, times) => {
  answers = given
  const page = suite.page()
  await page.load(web.at('/'))
  expect(await page.lastWords()).toBe(true)
  await page.runScript(`type('${words}')`)
  const began = Date.now()
  expect([await page.lastWords(), page.isUnsaved(), page.isLosing()]).toEqual([isSaved, !isSaved, !isSaved])
  expect(Date.now() - began).toBeLessThan(6000)
  expect(saves(words)).toBe(times)
  // It lives on, and the next document starts afresh.
  await page.load(web.at('/'))
  expect(page.isUnsaved()).toBe(false)
})

test('a page that objects to being left says so, and what it tells others is not its saving', async () => {
  const page = suite.page()
  await page.load(web.at('/objects'))
  expect([await page.lastWords(), page.isLosing()]).toEqual([false, false])
  await page.load(web.at('/'))
  await page.runScript(
    `void addEventListener('pagehide', () => fetch('${web.at('/elsewhere', 'localhost')}', { method: 'POST', mode: 'no-cors' }))`,
  )
  expect(await page.lastWords()).toBe(true)
})
