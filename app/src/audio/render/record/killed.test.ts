import { execFile } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { afterAll, expect, test } from 'vitest'
import { voiceHome } from '../../../../stand-ins/voice/index.ts'
import { Project } from '../../book/project/project.ts'

const SCRIPT = fileURLToPath(new URL('../../../../stand-ins/voice/record-book.ts', import.meta.url))
const SENTENCES = 40
const TEXT = Array.from(
  { length: SENTENCES },
  (_, n) => `${'Down the road '.repeat((n % 3) + 1)}the lamp went out again.`,
)

const home = voiceHome()
afterAll(home.remove)

/** Records until an event is told for the nth time, and gives how many sentences got a take. */
function recordUntil(dir: string, event = '', n = 0) {
  const args = ['--import', 'tsx', SCRIPT, dir, home.home, home.python, event, String(n)]
  return new Promise<number>((resolve, reject) =>
    execFile(process.execPath, args, (error, told, trace) => {
      if ((error?.signal ?? '') !== (event && 'SIGKILL') || /^failed/m.test(told)) reject(new Error(told + trace))
      else resolve(told.match(/^line/gm)?.length ?? 0)
    }),
  )
}

// Ten processes start one after another.
test('killed at any moment, the next start records only what is missing', async () => {
  const made = Project.create(home.home, { chapters: [{ title: 'One', text: TEXT.join('\n\n') }] })
  Object.assign(made.data.settings, { engine: 'kokoro', autoFix: false })
  made.data.settings.voices.narrator = 'kokoro:af_heart'
  made.save()
  const chapter = () => Project.open(made.dir).chapter(made.data.chapters[0].id)
  const recorded = () => chapter().lines.flatMap(({ id, takes }) => takes.map(take => `${id} ${take.n} ${take.at}`))

  let before: string[] = []
  for (const [event, n, least] of [
    ['line', 1, 0],
    ['line', 9, 1],
    ['recording 25/', 1, 24],
    ['checking', 1, SENTENCES],
    [undefined, 0, SENTENCES],
  ] as const) {
    const spoken = await recordUntil(made.dir, event, n)
    const now = recorded()
    // What an earlier run saved was neither lost nor spoken again.
    expect(now).toEqual(expect.arrayContaining(before))
    expect(new Set(now.map(take => take.split(' ')[0])).size).toBe(now.length)
    expect(spoken).toBeLessThanOrEqual(SENTENCES - before.length)
    expect(now.length).toBeGreaterThanOrEqual(least)
    before = now
  }
  const { lines } = chapter()
  expect(lines.every(({ status, takes }) => status === 'ok' && takes.length === 1 && takes[0].m)).toBe(true)
  expect(lines).toHaveLength(SENTENCES)
}, 180_000)
