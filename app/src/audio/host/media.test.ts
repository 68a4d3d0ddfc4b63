import { mkdirSync, mkdtempSync, renameSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { testDesktop } from '../../../test/desktop.ts'
import { OLD_SITE, SITE } from '../../main/core/config.ts'
import { clipFile, setupDemos, withSamples } from './clips.ts'
import { exportFolder, noteOwner, safeName } from './export-folder.ts'
import { answerMedia, fileOf, mediaUrl, withMedia } from './media.ts'
import { recentRows, thumbnails } from './rows.ts'

const home = mkdtempSync(join(tmpdir(), 'audio-media-'))
afterAll(() => rmSync(home, { recursive: true }))

function put(name: string, content: string | Buffer = 'x') {
  const file = join(home, name)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
  return file
}

test('an address holds the whole path as one piece, and the time the file was written', () => {
  const file = put('My Books/x.wav')
  utimesSync(file, 12, 12)
  expect(mediaUrl('/home/a/My Books/x.wav')).toBe('xa-media://f/%2Fhome%2Fa%2FMy%20Books%2Fx.wav?t=0')
  expect(mediaUrl(file)).toMatch(/x\.wav\?t=12000$/)
  expect(fileOf('xa-media://f/C%3A%5CBooks%5Cx.wav?t=1', 'win32')).toBe('C:\\Books\\x.wav')
})

test('every file of an answer gains its address, in a copy', () => {
  const answer = {
    file: '',
    coverFile: '/c.png',
    lines: [{ takes: [{ file: '/t.wav' }] }],
    shareUrl: `${OLD_SITE}/a?t=1`,
  }
  const before = structuredClone(answer)
  expect(withMedia(answer)).toEqual({
    file: '',
    coverFile: '/c.png',
    coverUrl: mediaUrl('/c.png'),
    lines: [{ takes: [{ file: '/t.wav', url: mediaUrl('/t.wav') }] }],
    shareUrl: `${SITE}/a?t=1`,
  })
  expect(answer).toEqual(before)
})

test('only files that really lie in the studio’s folders are served', async () => {
  const take = put('disk/books/p1/take.wav')
  const secret = put('secret/keys.json')
  put('books-too/take.wav')
  symlinkSync(dirname(dirname(take)), join(home, 'books'))
  symlinkSync(secret, join(home, 'books/p1/link.wav'))
  symlinkSync(dirname(secret), join(home, 'books/p2'))
  const status = async (address: string) =>
    (await answerMedia(address, [join(home, 'books'), join(home, 'none')])).status
  const at = (path: string) => `xa-media://f/${encodeURIComponent(`${home}/${path}`)}?t=1`

  expect(await status(at('books/p1/take.wav'))).toBe(200)
  const outside = ['books/../secret/keys.json', 'books/p1/link.wav', 'books/p2/keys.json', 'books-too/take.wav']
  for (const path of [...outside, 'books/p1', 'books/p1/gone.wav', 'books/p1/take.wav\0'])
    expect(await status(at(path)), path).toBe(404)
  for (const address of ['xa-media://f/%E0%A4%A', 'no address']) expect(await status(address)).toBe(400)
})

test('only shipped clips are given out', () => {
  const solo = put('resources/samples/kokoro-solo.m4a')
  const others = ['samples/../prefs.m4a', 'voices/Everett.wav', 'samples/voices/other/a.m4a']
  for (const path of others) put(`resources/${path}`)
  const resources = join(home, 'resources')
  expect(clipFile(resources, 'samples/kokoro-solo.m4a')).toBe(solo)
  for (const path of [...others, 'samples/kokoro-duet.m4a']) expect(clipFile(resources, path)).toBeNull()
  expect(setupDemos(resources, 'kokoro')).toEqual([
    { id: 'demo:solo', label: 'A passage read by one narrator', url: 'qf-media://sample/samples/kokoro-solo.m4a' },
  ])
  expect(withSamples(resources, { local: [{ id: 'kokoro' }, { id: 'edge' }] }).local).toEqual([
    { id: 'kokoro', samples: { solo: mediaUrl(solo) } },
    { id: 'edge' },
  ])
})

test.each([
  [1, null, '1 chapter', null],
  [12, { lines: 0, done: 0 }, '12 chapters', null],
  [12, { lines: 1000, done: 0 }, '12 chapters · Not recorded yet', 0],
  [12, { lines: 1000, done: 3 }, '12 chapters · Under 1% recorded', 0],
  [12, { lines: 1000, done: 400 }, '12 chapters · 40% recorded', 40],
  [12, { lines: 1000, done: 999 }, '12 chapters · 99% recorded', 99],
  [12, { lines: 1000, done: 1000 }, '12 chapters · Recorded', 100],
])('a row of %i chapters with %j says "%s"', async (chapters, progress, sub, recorded) => {
  const [row] = await recentRows([{ id: 'p1', title: '', chapters, progress }])
  expect(row).toMatchObject({ title: 'Untitled', sub, recorded, cover: '', target: { route: 'project', arg: 'p1' } })
})

test('a thumbnail is at most 240 wide, and follows its file', async () => {
  const picture = (width: number) =>
    sharp({ create: { width, height: width, channels: 3, background: 'red' } })
      .png()
      .toBuffer()
  const coverOf = thumbnails(testDesktop({ userData: home }).pictures).coverIn(join(home, 'shelf'))
  const width = async () => {
    const [, bytes] = (await coverOf({ id: 'p1', cover: 'cover.png' })).split('data:image/jpeg;base64,')
    return (await sharp(Buffer.from(bytes, 'base64')).metadata()).width
  }
  utimesSync(put('shelf/p1/cover.png', await picture(900)), 1, 1)
  expect(await width()).toBe(240)
  put('shelf/p1/cover.png', await picture(200))
  expect(await width()).toBe(200)
  put('shelf/p2/cover.png', 'no picture')
  for (const cover of ['cover.png', '../p1/cover.png', null]) expect(await coverOf({ id: 'p2', cover })).toBe('')
})

test.each([
  ['..', 'Audiobook'],
  [' . . ', 'Audiobook'],
  ['./.', 'Audiobook'],
  ['', 'Audiobook'],
  ['../../etc', 'etc'],
  ['And then…', 'And then…'],
  ['And then...', 'And then'],
  ['Aux.', '_Aux'],
  ['Console', 'Console'],
  ['What? A "Tale":\n\tof / Two\0', 'What A Tale of Two'],
  [`${'a'.repeat(79)}😀`, 'a'.repeat(79)],
])('the title %j exports into %j', (title, name) => expect(safeName(title)).toBe(name))

test('books of one title each have an export folder of their own, and keep it', async () => {
  const [projects, exports] = [join(home, 'projects'), join(home, 'exports')]
  const book = (id: string, used?: string) => {
    const data = { title: 'Salt', ...(used && { lastExport: { outDir: join(exports, used) } }) }
    put(`projects/${id}/project.json`, JSON.stringify(data))
    return { id, data }
  }
  const folderOf = async (made: ReturnType<typeof book>) =>
    (await exportFolder(made, projects, exports)).slice(exports.length + 1)

  expect(await folderOf(book('a', 'salt/Store files'))).toBe('Salt')
  expect(await folderOf(book('b'))).toBe('Salt (2)')
  const second = book('b', 'Salt (2)')
  expect(await folderOf(book('c'))).toBe('Salt (3)')
  rmSync(join(projects, 'a'), { recursive: true })
  expect(await folderOf(second)).toBe('Salt (2)')
})

test('an export takes the place of nothing that its very book didn’t make', async () => {
  const [projects, music, moved] = ['others', 'music', 'moved'].map(name => join(home, name))
  const folderOf = async (id: string, title: string, exported = '', exports = music) => {
    const data = { title, ...(exported && { lastExport: { outDir: join(music, exported) } }) }
    return (await exportFolder({ id, data }, projects, exports)).slice(exports.length + 1)
  }
  for (const folder of [projects, join(music, 'Empty')]) mkdirSync(folder, { recursive: true })
  put('music/By hand/Read by Jo.mp3')
  expect([await folderOf('a', 'Empty'), await folderOf('a', 'By hand')]).toEqual(['Empty', 'By hand (2)'])
  // The book was exported before its folder said whose it is.
  expect(await folderOf('a', 'By hand', 'By hand')).toBe('By hand')

  put('music/Salt/Salt.m4b')
  await noteOwner(join(music, 'Salt'), 'in the trash')
  expect(await folderOf('a', 'Salt')).toBe('Salt (2)')
  put('music/Salt (2)/Salt.m4b')
  await noteOwner(join(music, 'Salt (2)'), 'a')
  // Brought back as it was before the export; named otherwise for a while.
  expect([await folderOf('a', 'Salt'), await folderOf('a', 'Salt', 'Sugar')]).toEqual(['Salt (2)', 'Salt (2)'])
  renameSync(music, moved)
  expect(await folderOf('a', 'Salt', 'Salt (2)', moved)).toBe('Salt (2)')
})
