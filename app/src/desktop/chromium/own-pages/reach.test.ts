import { createHash } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import sharp from 'sharp'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { eventually } from '../wait.fixture.ts'
import { ask, knock } from '../window/ask.fixture.ts'
import { frameIn, ownPages, STRICT } from './pages.fixture.ts'

// What an own page can reach, and what it can't.

const MB = 1024 * 1024

const { desktop, tab, folder, logged, add, stop } = await ownPages()
afterAll(stop)
beforeEach(() => void logged.splice(0))

test('a page talks through its bridge, and is known by its connection', async () => {
  const senders: unknown[] = []
  const notes: unknown[] = []
  desktop.channels.on('note', (_sender, ...args) => notes.push(args))
  desktop.channels.handle('ask', ({ page, isMainFrame, address }, what, ...rest) => {
    senders.push([page.id, isMainFrame, address])
    if (what === 'refuse') throw new Error('Not allowed.')
    return rest
  })
  const script = 'news = []; suite.on((...words) => news.push(words))'
  const shell = await add('shell', { script, args: ['--x=1'], atStart: () => ({ for: '</script>' }) })
  const audio = await add('audio', { script })
  expect(await shell.frame.evaluate('[suite.args, suite.start, typeof desktop, typeof desktopSetup]')).toEqual([
    ['--x=1'],
    { for: '</script>' },
    'undefined',
    'undefined',
  ])
  for (const { frame } of [shell, audio])
    expect(await frame.evaluate('suite.ask("refuse").catch(error => error.message)')).toBe('Not allowed.')
  expect(senders).toEqual([shell, audio].map(({ page, file }) => [page.id, true, pathToFileURL(file).href]))
  await expect(shell.frame.evaluate('suite.ask(() => {})')).rejects.toThrow("can't be sent")

  shell.page.send('news', 'one', { two: 2 })
  audio.page.send('news', 'for the other')
  shell.page.send('news', new Uint8Array([3]).length)
  await eventually(() => shell.frame.evaluate('news')).toEqual([['one', { two: 2 }], [1]])
  await shell.frame.evaluate('suite.send("a", new Uint8Array([1])); suite.send("b")')
  await eventually(() => notes).toEqual([['a', new Uint8Array([1])], ['b']])
  expect([desktop.app.processIds(), logged]).toEqual([[], []])
})

test('long byte arrays cross from page to main and back unchanged', async () => {
  let sum = ''
  desktop.channels.handle('ask', (_sender, bytes) => {
    sum = [
      ...createHash('sha256')
        .update(bytes as Uint8Array)
        .digest(),
    ].join()
    return bytes
  })
  const { frame } = await add('shell')
  await frame.evaluate(`(async () => {
    const sum = async bytes => new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)).join()
    const bytes = new Uint8Array(${10 * MB})
    for (let at = 0; at < bytes.length; at += 65536) crypto.getRandomValues(bytes.subarray(at, at + 65536))
    window.sums = [await sum(bytes), await sum((await suite.ask(bytes)).buffer)]
  })()`)
  expect(await frame.evaluate('sums')).toEqual([sum, sum])
})

/** A quiet mono recording of the given length in bytes. */
function sound(length: number) {
  const head = Buffer.alloc(44)
  head.write('RIFF', 0)
  head.writeUInt32LE(length - 8, 4)
  head.write('WAVEfmt ', 8)
  head.writeUInt32LE(16, 16)
  head.writeUInt16LE(1, 20)
  head.writeUInt16LE(1, 22)
  head.writeUInt32LE(44_100, 24)
  head.writeUInt32LE(88_200, 28)
  head.writeUInt16LE(2, 32)
  head.writeUInt16LE(16, 34)
  head.write('data', 36)
  head.writeUInt32LE(length - 44, 40)
  return Buffer.concat([head], length)
}

const MEDIA =
  "default-src 'none'; script-src 'self'; img-src 'self' qf-media:; media-src xa-media:; connect-src 'self' xa-media:"

const shows = (address: string) => `new Promise(done => {
  const picture = new Image()
  picture.onload = picture.onerror = () => done(picture.naturalWidth)
  picture.src = ${address}
})`
const fetches = (address: string, how = '{}') =>
  `fetch(${address}, ${how}).then(async answer => [answer.status, await answer.text()], error => error.name)`

test('pictures and sound load under a strict policy, by range, and for that page alone', async () => {
  const file = join(folder, 'long.wav')
  writeFileSync(file, sound(100 * MB))
  const body = await sharp({ create: { width: 3, height: 2, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  const asked: unknown[] = []
  desktop.partition('').handleScheme('qf-media', ({ address, page }) => {
    asked.push([address, page?.id])
    return { status: 200, headers: { 'content-type': 'image/png' }, body }
  })
  desktop.partition('').handleScheme('xa-media', ({ address, page }) => {
    asked.push([address, page?.id])
    return { status: 200, body: { file } }
  })
  const { frame, page } = await add('audio', { policy: MEDIA })
  const picture = `ownPage.mediaAddress('qf-media://sample/a%2Fb.png')`
  const wav = `ownPage.mediaAddress('xa-media://f/%2Fhome%2Flong.wav?t=1')`
  expect(await frame.evaluate(shows(picture))).toBe(3)
  const seek = `new Promise(done => {
    const sound = new Audio(${wav})
    sound.onerror = () => done('refused')
    sound.onloadedmetadata = () => { sound.currentTime = 1000 }
    sound.onseeked = () => done([Math.round(sound.duration), sound.currentTime])
  })`
  expect(await frame.evaluate(seek)).toEqual([1189, 1000])
  expect(asked.slice(0, 2)).toEqual([
    ['qf-media://sample/a%2Fb.png', page.id],
    ['xa-media://f/%2Fhome%2Flong.wav?t=1', page.id],
  ])
  const ranged = (range: string) => frame.evaluate(fetches(wav, `{ headers: { Range: 'bytes=${range}' } }`))
  expect([await ranged('0-3'), await ranged(`${200 * MB}-`)]).toEqual([
    [206, 'RIFF'],
    [416, ''],
  ])
  expect(await frame.evaluate(`ownPage.mediaAddress('data:,a')`)).toBe('data:,a')

  const addressHere = JSON.stringify(await frame.evaluate(`ownPage.mediaAddress('qf-media://sample/other.png')`))
  const open = await add('shell', { policy: "img-src *; script-src 'self'" })
  const elsewhere = await add('reader', { policy: MEDIA, partition: desktop.partition('elsewhere') })
  asked.length = 0
  expect(await frame.evaluate(fetches(picture)), 'a scheme that is not for fetching').toEqual([404, ''])
  expect(await open.frame.evaluate(shows(addressHere)), 'the address of another page').toBe(0)
  const unnamed = `location.href.replace(/[^/]*$/, '~media/qf-media/qf-media%3A%2F%2Fa')`
  expect(await open.frame.evaluate(shows(unnamed)), 'a scheme that its policy does not name').toBe(0)
  expect(await elsewhere.frame.evaluate(shows(picture)), 'another partition').toBe(0)
  expect(asked).toEqual([])
})

test('a page reaches neither another page nor the window', async () => {
  const shell = await add('shell', { script: 'localStorage.mine = "shell"' })
  const audio = await add('audio', { policy: '' })
  const tries = `[() => parent.document, () => parent.frames.shell.suite, () => parent.frames[0].localStorage, () => top.location.assign('/')]
    .map(reach => { try { reach(); return 'reached' } catch { return 'refused' } })`
  expect(await audio.frame.evaluate(tries)).toEqual(['refused', 'refused', 'refused', 'refused'])
  expect(await audio.frame.evaluate('[localStorage.length, document.cookie, document.referrer]')).toEqual([0, '', ''])

  // Even one that had learnt their addresses.
  const others = [new URL('~live', shell.frame.url()), new URL('live', tab.url()), new URL('~live', audio.frame.url())]
  for (const { href } of others) {
    const opens = `new Promise(done => Object.assign(new WebSocket('${href}'), { onopen: () => done(true), onerror: () => done(false) }))`
    expect(await audio.frame.evaluate(opens), href).toBe(false)
  }
  for (const address of [new URL('~start.js', shell.frame.url()).href, tab.url()])
    expect(await audio.frame.evaluate(fetches(`'${address}'`, `{ credentials: 'include' }`))).toBe('TypeError')
  await eventually(() => logged).toHaveLength(5)
})

test('only the page that may has the microphone', async () => {
  desktop
    .partition('')
    .onPermission((page, permission) => permission === 'media' && !!page?.address().includes('/audio/'))
  const listen = `navigator.mediaDevices.getUserMedia({ audio: true }).then(() => 'heard', error => error.name)`
  expect(await (await add('audio')).frame.evaluate(listen)).toBe('heard')
  expect(await (await add('shell')).frame.evaluate(listen)).toBe('NotAllowedError')
})

test('paths that lead elsewhere are refused and logged, and a ticket ends with its document', async () => {
  const { frame, page } = await add('shell', { policy: `${STRICT}; img-src qf-media:` })
  writeFileSync(join(folder, 'secret.js'), 'secret')
  const base = frame.url().replace(/[^/]*$/, '')
  expect((await ask(`${base}index.js`)).status).toBe(200)
  const refused = [
    `${base}../secret.js`,
    `${base}..%2Fsecret.js`,
    `${base}${encodeURIComponent(join(folder, 'secret.js'))}`,
    `${base}%00.js`,
    `${base}%E0%A4%A`,
    `${base}~media/qf-media/file%3A%2F%2F%2Fetc%2Fpasswd`,
    `${base}~media/`,
    `${base.replace('//shell.', '//audio.')}index.js`,
    `${new URL(base).origin}/index.js`,
  ]
  for (const address of refused) expect([400, 404], address).toContain((await ask(address)).status)
  expect(logged).toHaveLength(refused.length)

  page.reload()
  await new Promise<void>(resolve => page.once('finish-load', resolve))
  expect((await ask(`${base}index.js`)).status).toBe(404)
  expect(await knock(`${base}~live`, { origin: new URL(base).origin })).toContain('403')
})

test('what a page says that is no message is refused and logged, and it is heard on', async () => {
  desktop.channels.handle('ask', () => 'still here')
  await add('shell')
  const frame = await frameIn(tab, 'shell')
  const answer = await frame.evaluate(`(async () => {
    const { send } = WebSocket.prototype
    let socket
    WebSocket.prototype.send = function (parcel) { socket = this; send.call(this, parcel) }
    await suite.ask()
    const texts = ['', '{', '[]', '{"kind":"constructor"}', '{"kind":"request","id":1,"channel":"ask"}', '{"kind":"store","key":1}']
    for (const text of texts) socket.send(text)
    socket.send(JSON.stringify({ kind: 'store', key: 'big', value: 'x'.repeat(${6 * MB}) }))
    for (const bytes of [[], [255, 255, 255, 255], [0, 0, 0, 1, 9, 9, 9, 9]]) socket.send(new Uint8Array(bytes))
    return suite.ask()
  })()`)
  expect([answer, logged.length]).toEqual(['still here', 10])
})
