import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { converterIn } from '../../../audio/render/export/ffmpeg.ts'
import { drawn } from '../files/books.fixture.ts'
import { publishForTest } from '../publish.fixture.ts'

async function title() {
  const pub = publishForTest()
  const { id } = await pub.sampleTitle({ title: '', parts: { audio: 'audio:p1' } })
  const temporary = join(pub.ctx.USER_DATA, 'tmp')
  mkdirSync(temporary)
  vi.stubEnv('TMPDIR', temporary)
  pub.audio.recorded = 1
  onTestFinished(() => {
    vi.unstubAllEnvs()
    converterIn(null)
    return pub.end()
  })
  return {
    ...pub,
    id,
    leftBehind: () => readdirSync(temporary),
    /** A converter that fails whenever that word is among its arguments. */
    converterWithout(word: string) {
      mkdirSync(join(pub.ctx.USER_DATA, 'ffmpeg'))
      const script = `#!/bin/sh\ncase "$*" in *${word}*) echo "Unknown" >&2; exit 1;; esac\nexec ffmpeg "$@"\n`
      writeFileSync(join(pub.ctx.USER_DATA, 'ffmpeg', 'ffmpeg'), script, { mode: 0o755 })
      converterIn(pub.ctx.USER_DATA)
    },
  }
}

test('a clip is 20 to 120 seconds of an audiobook that has some recorded', async () => {
  const { id, ok, ask, audio } = await title()
  const clips = await Promise.all([10, 500, 'long'].map(secs => ok('pub.audioClip', id, { secs })))
  expect(clips[0].name).toBe('Audiobook (sample).m4a')
  expect(audio.samplesAsked).toEqual([20, 120, 45].map(secs => ['p1', secs]))
  audio.recorded = 0
  expect(await ask('pub.audioClip', id)).toMatchObject({ code: 'nothing' })
  await ok('pub.save', id, { parts: { audio: '' } })
  expect(await ask('pub.audiogram', id)).toEqual({ ok: false, error: 'This title has no audiobook yet.' })
})

test('a picture that is none never reaches the converter', async () => {
  const { id, ask, audio } = await title()
  const torn = (await drawn(1080, 1080, 'png')).fill(7, 40)
  for (const picture of [undefined, await drawn(8, 8), new Uint8Array(5000), torn])
    expect(await ask('pub.audiogram', id, { picture })).toMatchObject({
      error: 'The picture couldn’t be drawn. Try again.',
    })
  expect(audio.samplesAsked).toEqual([])
})

test('a converter without H.264 still makes the video', async () => {
  const { id, ok, converterWithout } = await title()
  converterWithout('libx264')
  const video = await ok('pub.audiogram', id, { picture: await drawn(1080, 1920), tall: true })
  expect(video).toMatchObject({ name: 'Audiobook (audiobook clip, tall).mp4', secs: 1, chapter: 'The Ferry' })
  const asked = [
    '-v',
    'error',
    '-select_streams',
    'v',
    '-show_entries',
    'stream=codec_name,width,height',
    '-of',
    'csv=p=0',
  ]
  expect(execFileSync('ffprobe', [...asked, video.path], { encoding: 'utf8' }).trim()).toBe('mpeg4,1080,1920')
})

test('neither a cancelled save nor a failure leaves a folder behind', async () => {
  const { id, ask, desktop, converterWithout, leftBehind, logged } = await title()
  const picture = await drawn(1080, 1080)
  desktop.answers.save = () => null
  expect(await ask('pub.audiogram', id, { picture })).toEqual({ ok: false, cancelled: true })
  converterWithout('showwaves')
  expect(await ask('pub.audiogram', id, { picture })).toMatchObject({ error: expect.stringContaining('Try again') })
  expect(logged.at(-1)).toMatch(/^error publish /)
  expect(leftBehind()).toEqual([])
})
