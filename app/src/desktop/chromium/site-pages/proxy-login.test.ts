import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import { type AddressInfo, connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { makeCertificate } from '../../../../stand-ins/site/certificate.ts'
import { trusting } from '../../../common/trust.ts'
import { startUnseen } from '../desktop.fixture.ts'

// A school's or a company's proxy: every other computer is reached through it, and it wants to know who asks.

const folder = mkdtempSync(join(tmpdir(), 'proxy-'))
const { key, cert } = makeCertificate()
const certificate = join(folder, 'certificate.pem')
writeFileSync(certificate, cert)

const asked: string[] = []
let password = 'a secret'
const listen = (server: import('node:net').Server) =>
  new Promise<number>(resolve => server.listen(0, '127.0.0.1', () => resolve((server.address() as AddressInfo).port)))

const far = createSecureServer({ key, cert }, (request, response) => {
  if (request.url !== '/locked') return void response.end('<title>Far away</title>')
  response.writeHead(401, { 'www-authenticate': 'Basic realm="Here"' }).end(request.headers.authorization ?? 'Who?')
})
const farPort = await listen(far)
const proxy = createServer().on('connect', (request, socket) => {
  const said = request.headers['proxy-authorization']
  asked.push(said ? Buffer.from(said.slice('Basic '.length), 'base64').toString() : '')
  if (asked.at(-1) !== `ada:${password}`)
    return void socket.end('HTTP/1.1 407 Who?\r\nProxy-Authenticate: Basic realm="School"\r\nContent-Length: 0\r\n\r\n')
  socket.write('HTTP/1.1 200 OK\r\n\r\n')
  const there = connect(farPort, '127.0.0.1')
  there.pipe(socket).pipe(there)
  for (const end of [there, socket]) end.on('error', () => {})
})
vi.stubEnv('HTTPS_PROXY', `http://ada:a%20secret@127.0.0.1:${await listen(proxy)}`)
const suite = await startUnseen(undefined, { flags: trusting(certificate) })
afterAll(async () => {
  await suite.stop()
  for (const server of [proxy, far]) server.close()
  rmSync(folder, { recursive: true })
})

test('a page opens through a proxy that wants a password, and the site behind it never hears it', async () => {
  const page = suite.page()
  await page.load('https://studio.example/')
  expect(page.title()).toBe('Far away')
  expect(asked).toContain('ada:a secret')
  expect(await page.runScript(`fetch('/locked').then(answer => answer.text())`)).toBe('Who?')
})

test('a password that the proxy refuses is said once, and the page does not open', async () => {
  password = 'another one'
  asked.length = 0
  const page = suite.page({ partition: suite.desktop.partition('afresh') })
  await expect(page.load('https://library.example/')).rejects.toThrow()
  expect(asked.filter(Boolean)).toEqual(['ada:a secret'])
})
