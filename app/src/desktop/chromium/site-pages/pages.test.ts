import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Page, WindowRequest } from '../../page-types.ts'
import { next, site, startUnseen, type Unseen } from '../desktop.fixture.ts'
import { eventually } from '../wait.fixture.ts'

const MB = 1024 * 1024

let suite: Unseen
let web: Awaited<ReturnType<typeof site>>
let bridge: string

const BRIDGE = `desktop.expose('suite', {
  platform: desktop.platform,
  args: desktop.args,
  start: desktop.start,
  ask: (...args) => desktop.request('ask', ...args),
  send: (...args) => desktop.send('note', ...args),
  on: handler => desktop.on('news', handler),
  each: handler => [1, 2].map(handler),
  fails: () => { throw new Error('Said at once.') },
  pathFor: file => desktop.pathFor(file),
})
addEventListener('pagehide', () => desktop.request('ask', 'closing'))
document.addEventListener('DOMContentLoaded', () => {
  const style = document.createElement('style')
  style.textContent = 'p { color: rgb(1, 2, 3) }'
  document.documentElement.append(style)
})`

const strict = (body: string) => (_: unknown, response: import('node:http').ServerResponse) => {
  response.writeHead(200, {
    'content-type': 'text/html',
    'content-security-policy': "default-src 'none'; script-src 'unsafe-inline'; img-src qf-media:",
  })
  response.end(body)
}

beforeAll(async () => {
  suite = await startUnseen(desktop => desktop.declareScheme('qf-media', { stream: true, fetch: false }))
  bridge = join(suite.folder, 'test-bridge.js')
  writeFileSync(bridge, BRIDGE)
  web = await site({
    '/': '<title>First</title><p>Text</p><a id="next" href="/next">next</a><script>window.early = typeof suite</script>',
    '/next': '<title>Next</title>',
    '/sent': (_, response) => response.writeHead(302, { location: '/login' }).end(),
    '/login': '<title>Login</title>',
    '/form': '<form id="form" method="post" target="_blank" action="/posted"><input name="word" value="hé"></form>',
    '/file': (_, response) =>
      response
        .writeHead(200, { 'content-disposition': 'attachment; filename="Book.txt"', 'content-length': 5 })
        .end('Hello'),
    '/strict': strict('<p>Text</p><img id="picture" src="qf-media://sample/a%2Fb.png">'),
    '/unending': (_, response) => {
      response.writeHead(200, { 'content-type': 'text/html' })
      response.end('<title>Never done</title><p>Here already</p><img src="/silent">')
    },
    '/silent': () => {},
    '/gone': request => request.socket.destroy(),
  })
})

afterAll(async () => {
  web?.close()
  await suite?.stop()
})

/** Everything that a page tells, in order. */
function record(page: Page) {
  const told: string[] = []
  page.on('navigation-started', ({ address, sameDocument }) =>
    told.push(`${sameDocument ? 'moves in' : 'starts'} ${new URL(address).pathname}`),
  )
  page.on('will-navigate', (_event, address) => told.push(`will go ${new URL(address).pathname}`))
  page.on('will-redirect', (_event, address) => told.push(`is sent ${new URL(address).pathname}`))
  page.on('navigate', address => told.push(`shows ${new URL(address).pathname}`))
  page.on('document-ready', () => told.push('ready'))
  page.on('finish-load', () => told.push('done'))
  return told
}

test('moves of the suite raise no question, moves of the page do, and redirects always', async () => {
  const page = suite.page()
  const told = record(page)
  expect([page.address(), page.isLoading()]).toEqual(['', false])
  const load = page.load(web.at('/'))
  expect(page.isLoading()).toBe(true)
  await load
  expect([page.address(), page.title(), page.canGoBack()]).toEqual([web.at('/'), 'First', false])
  expect(told.splice(0)).toEqual(['starts /', 'shows /', 'ready', 'done'])

  let done = next(page, 'finish-load')
  await page.runScript('next.click()')
  await done
  expect(told.splice(0)).toEqual(['will go /next', 'starts /next', 'shows /next', 'ready', 'done'])
  expect([page.canGoBack(), page.previous()]).toEqual([true, { address: web.at('/'), title: 'First' }])

  done = next(page, 'finish-load')
  page.back()
  await done
  expect(told.splice(0)).toEqual(['starts /', 'shows /', 'ready', 'done'])
  expect(page.canGoForward()).toBe(true)

  const off = page.on('will-redirect', event => event.preventDefault())
  await expect(page.load(web.at('/sent'))).rejects.toThrow('ERR_ABORTED')
  off()
  expect(told.splice(0)).toEqual(['starts /sent', 'is sent /login'])
  expect(page.address()).toBe(web.at('/'))

  const stop = page.on('will-navigate', event => event.preventDefault())
  await Promise.all([next(page, 'will-navigate'), page.runScript('next.click()')])
  const moved = next(page, 'navigate-in-page')
  await page.runScript('location.hash = "part"')
  expect(await moved).toEqual([web.at('/#part'), true])
  stop()
  expect(told).toEqual(['will go /next', 'moves in /'])
  expect(web.seen.filter(({ path }) => path === '/next')).toHaveLength(1)
})

test('the way back passes over a page that never came and what the suite showed in its stead', async () => {
  const page = suite.page()
  const instead = join(suite.folder, 'instead.html')
  writeFileSync(instead, '<title>Instead</title>')
  page.on('fail-load', () => void page.loadFile(instead).catch(() => {}))
  await page.load(web.at('/'))
  let done = next(page, 'finish-load')
  page.runScript('location.href = "/gone"').catch(() => {})
  await done
  expect([page.title(), page.previous()?.address]).toEqual(['Instead', web.at('/')])

  await page.load(web.at('/next'))
  expect(page.previous()?.address).toBe(web.at('/'))
  done = next(page, 'finish-load')
  page.back()
  await done
  expect([page.address(), page.canGoBack()]).toEqual([web.at('/'), false])
})

test('a failed load, a newer load and a stopped process are told', async () => {
  const page = suite.page()
  const failures: unknown[] = []
  page.on('fail-load', failure => failures.push(failure))
  const nowhere = 'http://127.0.0.1:1/'
  await expect(page.load(nowhere)).rejects.toThrow('ERR_UNSAFE_PORT')
  const early = page.load(web.at('/unending'))
  const late = page.load(web.at('/'))
  await expect(early).rejects.toThrow('-3')
  await late
  expect(failures).toEqual([
    { code: -312, text: 'ERR_UNSAFE_PORT', address: nowhere, isMainFrame: true },
    { code: -3, text: 'ERR_ABORTED', address: web.at('/unending'), isMainFrame: true },
  ])

  const gone = next(page, 'process-gone')
  const waiting = page.runScript('new Promise(() => {})')
  const ended = expect(waiting).rejects.toThrow()
  page.load('chrome://crash').catch(() => {})
  expect(await gone).toEqual(['crashed'])
  await ended
  expect(page.isAlive()).toBe(false)
  const back = next(page, 'finish-load')
  page.reload()
  await back
  expect([page.isAlive(), page.title(), await page.runScript('early')]).toEqual([true, 'First', 'undefined'])
})

test('a page that never finishes is read at once, in a world that its scripts do not see', async () => {
  const page = suite.page()
  const ready = next(page, 'document-ready')
  page.load(web.at('/unending')).catch(() => {})
  await ready
  expect(await page.runScriptApart(1207, 'globalThis.mine = document.body.textContent')).toBe('Here already')
  expect(page.isLoading()).toBe(true)
  expect(await page.runScriptApart(1207, 'mine')).toBe('Here already')
  expect(await page.runScript('typeof mine')).toBe('undefined')
  page.stop()
  await next(page, 'stop-loading')
  expect(page.isLoading()).toBe(false)
})

test('a posted form, a download and a permission request arrive as they are', async () => {
  const asked: string[] = []
  const partition = suite.desktop.partition('once')
  partition.onPermission((page, permission) => {
    if (page) asked.push(permission)
    return permission === 'notifications'
  })
  const page = suite.page({ partition })
  await page.load(web.at('/form'))
  expect(asked).toContain('geolocation')
  expect(
    await page.runScript(`Promise.all(['notifications', 'geolocation', 'microphone'].map(name =>
      navigator.permissions.query({ name }).then(({ state }) => state)))`),
  ).toEqual(['granted', 'denied', 'denied'])
  expect(
    await page.runScript('new Promise(done => navigator.geolocation.getCurrentPosition(done, e => done(e.code)))'),
  ).toBe(1)

  const wanted = next(page, 'window-request')
  await page.runScript('form.submit()', { asPerson: true })
  const [request] = (await wanted) as [WindowRequest]
  expect(request).toMatchObject({
    address: web.at('/posted'),
    post: { contentType: 'application/x-www-form-urlencoded' },
  })
  expect(Buffer.from(request.post!.body).toString()).toBe('word=h%C3%A9')
  expect(web.seen.some(({ path }) => path === '/posted')).toBe(false)

  // Loaded elsewhere as it was posted.
  const { contentType, body } = request.post!
  const elsewhere = suite.page({ partition })
  await elsewhere.load(request.address, {
    post: body,
    headers: { 'content-type': contentType },
    referrer: request.referrer,
  })
  expect(web.seen.findLast(({ path }) => path === '/posted')).toMatchObject({
    method: 'POST',
    headers: { 'content-type': contentType, referer: web.at('/form') },
    body: Buffer.from(body),
  })

  const target = join(suite.folder, 'kept', 'Book.txt')
  const download = new Promise<unknown[]>(resolve =>
    partition.once('download', (item, from) => {
      item.on('done', (...result) => resolve([item.fileName, item.totalBytes, from === page, ...result]))
      item.saveTo(target)
    }),
  )
  page.load(web.at('/file')).catch(() => {})
  expect(await download).toEqual(['Book.txt', 5, true, 'completed', target])
  expect(readFileSync(target, 'utf8')).toBe('Hello')

  const cancelled = new Promise<unknown>(resolve => partition.once('download', item => item.on('done', resolve)))
  page.load(web.at('/file')).catch(() => {})
  expect(await cancelled).toBe('cancelled')
  expect(suite.save.asked).toEqual([{ startAt: 'Book.txt' }])
})

test('a page talks to the suite through its bridge alone', async () => {
  const { channels } = suite.desktop
  const notes: unknown[] = []
  const senders: string[] = []
  channels.on('note', (_sender, ...args) => notes.push(args))
  channels.handle('ask', (sender, what, ...rest) => {
    senders.push(`${sender.isMainFrame} ${sender.address}`)
    if (what === 'refuse') throw new Error('Not allowed.')
    return rest
  })
  const page = suite.page({ bridge, args: ['--x=1'], atStart: address => ({ for: address }) })
  const other = suite.page({ bridge })
  await Promise.all([page.load(web.at('/')), other.load(web.at('/next'))])
  expect(await page.runScript('[early, suite.platform, suite.args, suite.start]')).toEqual([
    'object',
    'linux',
    ['--x=1'],
    { for: web.at('/') },
  ])
  expect(await page.runScript('suite.ask("refuse").catch(error => error.message)')).toBe('Not allowed.')
  expect(senders).toEqual([`true ${web.at('/')}`])
  expect(await page.runScript('try { suite.fails() } catch (error) { error.message }')).toBe('Said at once.')
  expect(await page.runScript('suite.each(number => number * 2)')).toEqual([2, 4])
  expect(await page.runScript('suite.ask = 1; delete window.suite; window.suite = 2; typeof suite.ask')).toBe(
    'function',
  )

  await page.runScript('window.news = []; window.stop = suite.on((...words) => { news.push(words) })')
  page.send('news', 'one', { two: 2 })
  other.send('news', 'for the other')
  page.send('news', 'three')
  await eventually(() => page.runScript('news')).toEqual([['one', { two: 2 }], ['three']])
  await page.runScript('stop(); suite.send("a", 1); suite.send("b")')
  await eventually(() => notes).toEqual([['a', 1], ['b']])

  const values = `{ none: null, list: [undefined, -0.5, NaN], when: new Date(5), big: 'é'.repeat(2e6), bytes: new Uint8Array([1, 2]) }`
  expect(
    await page.runScript(`(async () => {
      const sent = ${values}
      const [back] = await suite.ask('echo', sent)
      return [back.none, back.list.length, back.list[1], isNaN(back.list[2]), back.when.getTime(), back.big === sent.big, [...back.bytes]]
    })()`),
  ).toEqual([null, 3, -0.5, true, 5, true, [1, 2]])
  await expect(page.runScript('suite.ask("echo", window)')).rejects.toThrow('no plain data')

  // Neither the bridge's world nor its way out is anywhere in the page.
  expect(
    await page.runScript(
      '[typeof desktop, typeof desktopOut, typeof desktopIn, Object.getOwnPropertyNames(window).filter(name => /desktop/i.test(name)), navigator.webdriver]',
    ),
  ).toEqual(['undefined', 'undefined', 'undefined', [], false])

  // A page that closes is still heard.
  senders.length = 0
  other.on('destroyed', () => senders.push('gone'))
  suite.host.closePage(other)
  await eventually(() => senders).toEqual([`true ${web.at('/next')}`, 'gone'])
})

test('100 MB cross from page to main and back unchanged', async () => {
  let received: Uint8Array = new Uint8Array()
  suite.desktop.channels.handle('ask', (_sender, _what, bytes) => {
    received = bytes as Uint8Array
    return [bytes]
  })
  const page = suite.page({ bridge })
  await page.load(web.at('/'))
  const [before, after, size] = (await page.runScript(`(async () => {
    const sum = async bytes => Array.from(new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))).join()
    const bytes = new Uint8Array(${100 * MB})
    crypto.getRandomValues(bytes.subarray(0, 65536))
    for (let at = 65536; at < bytes.length; at *= 2) bytes.copyWithin(at, 0, at)
    bytes[bytes.length - 1] = 7
    const [back] = await suite.ask('bytes', bytes)
    return [await sum(bytes), await sum(back), back.length]
  })()`)) as [string, string, number]
  expect([after, size, received.length]).toEqual([before, 100 * MB, 100 * MB])
  expect([...createHash('sha256').update(received).digest()].join()).toBe(before)
})

test('the styles of a bridge apply under a strict policy, and the suite’s schemes are not answered', async () => {
  const asked: string[] = []
  suite.desktop.partition('').handleScheme('qf-media', ({ address }) => {
    asked.push(address)
    return { status: 404 }
  })
  const page = suite.page({ bridge })
  await page.load(web.at('/strict'))
  expect(await page.runScript('getComputedStyle(document.querySelector("p")).color')).toBe('rgb(1, 2, 3)')
  expect([await page.runScript('picture.naturalWidth'), asked]).toEqual([0, []])
})

test('no debugging port listens, and only root does without the sandbox', async () => {
  const page = suite.page()
  await page.load(web.at('/'))
  const lines = execFileSync('ps', ['-eo', 'pid=,args='], { encoding: 'utf8' })
    .split('\n')
    .filter(line => line.includes(suite.folder))
  expect(lines.length).toBeGreaterThan(0)
  expect(lines.filter(line => line.includes('--remote-debugging-port'))).toEqual([])
  expect(lines[0].includes('--no-sandbox')).toBe(process.getuid?.() === 0)
  expect(suite.desktop.app.processIds()).toContain(Number.parseInt(lines[0], 10))
})
