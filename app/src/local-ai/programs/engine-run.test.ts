import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { endOf } from './engine-process.ts'
import { startEngine } from './engine-run.ts'

const cwd = mkdtempSync(join(tmpdir(), 'run-'))
afterAll(() => rmSync(cwd, { recursive: true, force: true }))

const run = (script: string) =>
  startEngine(
    {
      build: { variant: 'linux-x64-cpu', exe: '/bin/sh', dir: '/bin' },
      args: ['-c', script],
      cwd,
      pidFile: join(cwd, 'engine.pid'),
      env: {},
      platform: 'linux',
    },
    { tripped() {} },
  )

test('an engine says how it ended, whoever asks and whenever', async () => {
  const ended = async (script: string, act: (engine: ReturnType<typeof run>) => unknown = () => {}) => {
    const engine = run(script)
    const exit = once(engine.proc, 'exit')
    expect(engine.ending()).toBe(null)
    act(engine)
    await exit
    return engine.ending()
  }
  const ways = [
    ended('exit 3'),
    ended('kill -SEGV $$'),
    ended('kill -KILL $$'),
    ended('exec sleep 60', engine => engine.stop()),
    // One that ignores a polite request is killed, and was stopped all the same.
    ended('trap "" TERM; while :; do sleep 0.1; done', engine => setTimeout(() => engine.stop(100), 200)),
    ended('exec sleep 60', engine => engine.giveUp()),
  ]
  expect(await Promise.all(ways)).toEqual(['by itself', 'by itself', 'killed', 'stopped', 'stopped', 'by itself'])
})

test('Ctrl+C in the terminal reaches the suite, which asks first, and not its engines', async () => {
  const engine = run('exec sleep 60')
  const groupOf = (pid: number) =>
    spawnSync('ps', ['-o', 'pgid=', '-p', String(pid)])
      .stdout.toString()
      .trim()
  expect(groupOf(engine.proc.pid!)).toBe(String(engine.proc.pid))
  expect(groupOf(process.pid)).not.toBe(groupOf(engine.proc.pid!))
  await engine.stop()
  expect(endOf(engine.proc)).toBe('SIGTERM')
})

test('a suite that is killed outright takes its engine along', async () => {
  const code = `import { spawnEngine } from ${JSON.stringify(import.meta.resolve('./engine-run.ts'))}
    const { pid } = spawnEngine('/bin/sleep', ['600'], { cwd: '/', env: {} })
    setTimeout(() => {}, 600_000)
    console.log(pid)`
  const file = join(cwd, 'suite.mts')
  writeFileSync(file, code)
  const suite = spawn(process.execPath, ['--import', import.meta.resolve('tsx'), file], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const [told] = await once(suite.stdout, 'data')
  const isThere = () => existsSync(`/proc/${Number(told)}/cwd`)
  onTestFinished(() => void (isThere() && process.kill(Number(told), 'SIGKILL')))
  expect(isThere()).toBe(true)
  suite.kill('SIGKILL')
  await expect.poll(isThere, { timeout: 20_000 }).toBe(false)
})
