import { createServer } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ask, knock } from './ask.fixture.ts'
import { startWindowServer, type WindowServer } from './server.ts'

let server: WindowServer
let uploads = 0
const logged: string[] = []

beforeAll(async () => {
  server = await startWindowServer({
    file: async name => (name === 'index.html' ? { type: 'text/html', body: Buffer.from('the window') } : null),
    socket: socket => socket.send('hello'),
    upload: async () => ({ status: 200, text: String(++uploads) }),
    own: { answer: async () => false, connector: () => null },
    log: error => logged.push(String(error)),
  })
})
afterAll(() => server.close())

/** A fresh window with its key already traded for a cookie. */
async function enter() {
  const address = server.newAddress()
  const { status, headers } = await ask(address)
  expect(status).toBe(303)
  const place = new URL(headers.location as string, address).href
  const cookie = (headers['set-cookie']?.[0] ?? '').split(';')[0]
  return { address, place, cookie }
}

const live = (place: string, headers: Record<string, string>) => knock(new URL('live', place).href, headers)

test('a key opens its own window once, and only from here', async () => {
  const { address, place, cookie } = await enter()
  const other = await enter()
  expect(server.isSpent(address)).toBe(true)
  const { origin } = new URL(place)
  const cases: [string, string, Record<string, string>, number][] = [
    ['with its cookie', place, { cookie }, 200],
    ['at the far end of a tunnel', place, { cookie, host: 'qf.localhost:8000' }, 200],
    ['without a cookie', place, {}, 403],
    ['with the key once more', address, {}, 403],
    ['with a wrong key', server.newAddress().replace(/.$/, last => (last === 'a' ? 'b' : 'a')), {}, 403],
    ['with the cookie of another window', place, { cookie: other.cookie }, 403],
    ['through a name that somebody pointed here', place, { cookie, host: `evil.example:${new URL(place).port}` }, 403],
    ['from another page', place, { cookie, origin: 'http://evil.example' }, 403],
    ['from another program on this computer', place, { cookie, origin: 'http://127.0.0.1:1' }, 403],
    ['from one of the suite’s own pages', place, { cookie, origin: origin.replace('//', '//shell.') }, 403],
    ['at the origin of an own page', place.replace('//', '//shell.'), { cookie }, 404],
    ['at no window at all', `${origin}/`, { cookie }, 403],
  ]
  for (const [how, where, headers, status] of cases) expect((await ask(where, headers)).status, how).toBe(status)
  expect(logged).toHaveLength(cases.filter(([, , , status]) => status !== 200).length)
  for (const secret of [new URL(address).search, new URL(place).pathname]) expect(logged.join()).not.toContain(secret)
})

test('nobody else can listen where a browser looks for the window’s name', async () => {
  const port = Number(new URL(server.newAddress()).port)
  for (const address of ['127.0.0.1', '::1']) {
    const other = createServer()
    const isTaken = await new Promise(resolve =>
      other.once('error', () => resolve(true)).listen(port, address, () => resolve(false)),
    )
    other.close()
    expect(isTaken, address).toBe(true)
  }
  // Whoever listens on every address, for the whole network to knock at, has this one too.
  await expect(fetch(`http://127.0.0.2:${port}/`)).rejects.toThrow()
})

test('the live connection and uploads need the cookie and the page’s own origin', async () => {
  const { place, cookie } = await enter()
  const { origin } = new URL(place)
  expect(await live(place, { cookie, origin })).toBe('hello')
  for (const headers of [{ cookie }, { origin }, { cookie, origin: 'https://evil.example' }] as Record<
    string,
    string
  >[]) {
    expect(await live(place, headers)).toMatch('403')
  }
  const upload = new URL('upload?name=a', place).href
  expect((await ask(upload, { cookie }, 'POST')).status).toBe(403)
  expect((await ask(upload, { cookie, origin }, 'POST')).text).toBe('1')
})

test('no script or frame of others can join the page', async () => {
  const { place, cookie } = await enter()
  const { headers } = await ask(place, { cookie })
  expect(headers['content-security-policy']).toMatch(/default-src 'none'.*script-src 'self'.*frame-ancestors 'none'/)
  const [setCookie] = (await ask(server.newAddress())).headers['set-cookie'] ?? []
  expect(setCookie).toMatch(/Path=\/[\w-]{16}\/; HttpOnly; SameSite=/)
})
