import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import { afterAll, expect, test } from 'vitest'
import { voiceHome } from '../../../test/voice/index.ts'
import { Project } from '../book/project.ts'

const SCRIPT = fileURLToPath(new URL('../../../test/voice/record-book.ts', import.meta.url))
const TEXT = Array.from({ length: 30 }, (_, n) => `${'Down the road '.repeat((n % 3) + 1)}the lamp went out again.`)

const home = voiceHome()
afterAll(home.remove)

/** Records until a line of its output is the one to die at; gives how many sentences got a take, and whether it died. */
async function recordUntil(dir: string, dies: (said: string, lines: number) => boolean) {
  const child = spawn(process.execPath, ['--import', 'tsx', SCRIPT, dir, home.home, home.python], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  let lines = 0
  let killed = false
  for await (const said of createInterface({ input: child.stdout })) {
    expect(said).not.toMatch(/^failed/)
    if (said.startsWith('line')) lines++
    if (dies(said, lines)) killed = child.kill('SIGKILL') || killed
  }
  return { spoken: lines, killed }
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
  const moments: ((said: string, lines: number) => boolean)[] = [
    (_, lines) => lines === 1,
    (_, lines) => lines === 9,
    said => said.startsWith('recording 24/'),
    said => said.startsWith('checking'),
    () => false,
  ]
  for (const dies of moments) {
    home.steer({ faults: [{ does: 'wait', ms: 15, times: 99 }] })
    const { spoken, killed } = await recordUntil(made.dir, dies)
    expect(killed).toBe(dies !== moments.at(-1))
    const now = recorded()
    // What an earlier run saved was neither lost nor spoken again.
    expect(now).toEqual(expect.arrayContaining(before))
    expect(new Set(now.map(take => take.split(' ')[0])).size).toBe(now.length)
    expect(spoken).toBeLessThanOrEqual(30 - before.length)
    expect(now.length).toBeGreaterThanOrEqual(before.length)
    before = now
  }
  const { lines } = chapter()
  expect(lines.every(({ status, takes }) => status === 'ok' && takes.length === 1 && takes[0].m)).toBe(true)
  expect(lines).toHaveLength(30)
}, 180_000)
