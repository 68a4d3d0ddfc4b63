// An audiobook from its EPUB to the person's own server, by the page's requests alone. The voices really speak.

import { execFileSync } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { Readable } from 'node:stream'
import { afterAll, expect, test } from 'vitest'
import { audioSuite, closeWorld } from '../../src/audio/host/host.fixture.ts'
import { startAudiobookServer, TOKEN } from '../../stand-ins/outside/audiobook-server.ts'

interface Probed {
  streams: { codec_name: string }[]
  chapters: { start_time: string; end_time: string; tags: { title: string } }[]
  format: { duration: string; tags: Record<string, string> }
}

const SHOWN = ['-show_streams', '-show_chapters', '-show_format']
const probe = (file: string): Probed =>
  JSON.parse(execFileSync('ffprobe', ['-v', 'error', '-of', 'json', ...SHOWN, file], { encoding: 'utf8' }))

const audio = await audioSuite()
const server = await startAudiobookServer()
const { call } = audio

afterAll(async () => {
  await audio.close()
  await Promise.all([server.close(), closeWorld()])
})

test('an EPUB is read, prepared, cast, recorded, fixed and exported', { timeout: 180_000 }, async () => {
  const { draftId, title, author, chapters: listed } = await audio.prepared()
  expect([title, author]).toEqual(['The Salt Road', 'Mara Ellison'])
  // The dedication is listed, but not ticked.
  expect(listed.map(({ aside, skip }) => [aside, skip])).toEqual([[true, true], ...Array(3).fill([false, false])])
  const [, ...read] = listed
  await call('import.edit', draftId, { type: 'skip', i: read[1].i, on: true })
  await call('import.edit', draftId, { type: 'rename', i: read[2].i, title: 'I Remember the Tide' })
  const { id: pid, chapters } = await call('import.create', draftId)
  const cid = chapters[0].id

  const { cast } = await call('cast.scan', pid, { ai: false })
  const osric = cast.find(({ name }) => name === 'Osric')!
  await call('cast.update', pid, osric.key, { voice: 'kokoro:bm_george' })

  // However often it is tried, until it is said another way.
  audio.steer({
    tones: false,
    faults: [{ does: 'misread', text: 'let the fog decide', as: 'lead a frog aside', times: 99 }],
  })
  await call('review.mode', pid, 'later')
  await call('record.start', { pid })
  expect((await audio.recordingEnded()).failed).toEqual([])
  const { lines } = await call('project.chapter', pid, cid)
  const flagged = lines.filter(({ status }) => status === 'flagged')
  expect(flagged).toMatchObject([
    { text: expect.stringMatching(/let the fog decide/), take: { heard: expect.stringMatching(/a frog/) } },
  ])
  const { lines: last } = await call('project.chapter', pid, chapters[1].id)
  expect(last.find(({ text }) => text.startsWith('“Gladly'))?.voice).toBe(osric.key)
  const part = await audio.media(flagged[0].take!.url, { Range: 'bytes=100-199' })
  expect(part).toMatchObject({ status: 206, headers: { 'content-type': 'audio/wav', 'content-length': '100' } })
  // Windows removes no file that is still open.
  if (part.body instanceof Readable) part.body.destroy()

  const before = audio.heard('line').length
  const note = 'It should sound like de-side'
  const fix = await call('line.fix', { pid, cid, lineIds: [flagged[0].id], highlight: 'decide', note })
  expect(fix).toMatchObject({ recorded: true, affected: 1 })
  await audio.recordingEnded()
  const recordedAgain = audio.heard('line').slice(before)
  expect(new Set(recordedAgain.map(({ lineId }) => lineId))).toEqual(new Set([flagged[0].id]))
  const { stats } = await call('project.get', pid)
  expect(stats).toMatchObject({ ok: stats.lines, flagged: 0 })

  const { files, secs = 0 } = await call('export.book', pid, { format: 'm4b' })
  expect(files).toEqual([join(audio.profile, 'audio/exports/The Salt Road/The Salt Road.m4b')])
  const { streams, chapters: marks, format } = probe(files[0])
  expect(streams[0].codec_name).toBe('aac')
  expect(format.tags).toMatchObject({ title: 'The Salt Road', artist: 'Mara Ellison' })
  expect(marks.map(({ tags }) => tags.title)).toEqual([
    'Opening Credits',
    read[0].title,
    'I Remember the Tide',
    'End Credits',
  ])
  expect(marks.every(mark => Number(mark.end_time) - Number(mark.start_time) > 2)).toBe(true)
  expect(Number(format.duration)).toBeCloseTo(secs, 0)
  expect(secs).toBeGreaterThan(stats.seconds)
  expect(audio.heard('activity').at(-2)).toMatchObject([{ label: 'Exporting', title: 'The Salt Road' }])

  await call('abs.connect', server.address, TOKEN)
  await call('abs.choose', 'lib 1', 'Audiobooks', 'fol1', '/audiobooks')
  const { folder } = await call('abs.send', pid)
  // An hour's work on a slow line: a quit asks, and the computer stays awake.
  expect(audio.heard('activity').at(-2)).toMatchObject([{ label: 'Sharing', title: 'The Salt Road' }])
  expect(server.state.books.get(folder)?.files[0].bytes.equals(readFileSync(files[0]))).toBe(true)
  expect(await audio.shell.ask('library.recent', 'audio')).toMatchObject([
    { sub: '2 chapters · Recorded', recorded: 100 },
  ])
})

test('books titled ".." each export into a folder of their own inside the exports folder', async () => {
  audio.steer({})
  const exports = join(audio.profile, 'audio/exports')
  rmSync(exports, { recursive: true, force: true })
  const folders: string[] = []
  for (const text of ['The first one speaks.', 'And the second one answers.']) {
    const { draftId } = await call('import.draft', { kind: 'paste', text })
    const { id } = await call('import.create', draftId, { title: '..' })
    await call('record.start', { pid: id })
    await audio.recordingEnded()
    const { files } = await call('export.book', id, { format: 'mp3', outDir: audio.profile } as object)
    folders.push(dirname(files[0]))
  }
  expect(folders).toEqual([join(exports, 'Audiobook'), join(exports, 'Audiobook (2)')])
})
