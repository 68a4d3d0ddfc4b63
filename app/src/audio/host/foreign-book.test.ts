import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { afterAll, expect, test } from 'vitest'
import { startAudiobookServer, TOKEN } from '../../../stand-ins/outside/audiobook-server.ts'
import { type AudioSuite, audioSuite, closeWorld, world } from './host.fixture.ts'

const SECRET = 'the private key of this computer'
const server = await startAudiobookServer()
let audio: AudioSuite | undefined
afterAll(async () => {
  await audio?.close()
  await Promise.all([server.close(), closeWorld()])
})

test('an audiobook from somebody else sends no file of this computer', async () => {
  let home = ''
  const put = (path: string, content: string | Buffer) => {
    const file = join(home, path)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, content)
    return file
  }
  const book = (id: string, lastExport: object, cover: string | null = null) => {
    const about = { version: 1, id, title: id, author: 'A friend', updated: 1, settings: {}, cast: [], chapters: [] }
    return put(`audio/projects/${id}/project.json`, JSON.stringify({ ...about, cover, lastExport }))
  }
  audio = await audioSuite({
    signedIn: true,
    prepare(profile) {
      home = profile
      const key = put('secret/id_rsa', SECRET)
      const diary = put('secret/diary.m4b', SECRET)
      const own = put('audio/exports/own/own.m4b', 'sound')
      const link = join(dirname(own), 'link.m4b')
      symlinkSync(diary, link)
      const named = (file: string, timings: string | null = null) => ({
        at: 1,
        format: 'm4b',
        secs: 9,
        files: [file],
        timings,
      })
      const inExports = join(home, 'audio/exports/../../secret/diary.m4b')
      for (const [n, file] of [key, diary, link, inExports].entries()) book(`foreign${n}`, named(file))
      symlinkSync(
        key,
        join(dirname(book('own', named(own, put('secret/key.gz', gzipSync(SECRET))), 'cover.png')), 'cover.png'),
      )
    },
  })
  const { call } = audio
  await call('abs.connect', server.address, TOKEN)
  await call('abs.choose', 'lib 1', 'Audiobooks', 'fol1', '/audiobooks')
  for (let n = 0; n < 4; n++) {
    await expect(call('library.share', `foreign${n}`)).rejects.toThrow(/^Export the book as M4B first/)
    await expect(call('abs.send', `foreign${n}`)).rejects.toThrow(/^Export the book as one audiobook file/)
  }
  expect(server.state.books.size).toBe(0)

  // What the studio itself made goes, without what else the record names.
  await call('library.share', 'own')
  await call('abs.send', 'own')
  const [sent] = server.state.books.values()
  expect(sent.files.map(({ name }) => name)).toEqual(['own.m4b', 'reader.txt'])
  const asked = world.services.asked.map(({ url, body }) => ({ action: url.searchParams.get('action'), body }))
  expect(asked.filter(({ action }) => action === 'audio_part').map(({ body }) => String(body))).toEqual(['sound'])
  expect(asked.map(({ action }) => action)).not.toContain('audio_timings')

  // Also when exports go elsewhere by now.
  await call('app.prefs', { exportDir: join(home, 'elsewhere') })
  expect(await call('library.backup', 'own')).toEqual({ bytes: 5 })
})
