import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

const SAYS = 'console.log(JSON.stringify({ env: process.env, args: process.argv.slice(1) }))'

/** Starts a program as `npm start` starts the suite, beside a profile that anybody may read. */
function start(...flags: string[]) {
  const folder = mkdtempSync(join(tmpdir(), 'start-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const usual = join(folder, 'profile')
  mkdirSync(usual, { mode: 0o755 })
  const run = ['--import', 'tsx', join(import.meta.dirname, 'run.ts')]
  const printed = execFileSync(process.execPath, [...run, process.execPath, '-e', SAYS, 'book.xmanga', ...flags], {
    env: { PATH: process.env.PATH, QF_USER_DATA_DIR: usual },
    encoding: 'utf8',
  })
  const { env, args } = JSON.parse(printed.trim().split('\n').at(-1)!)
  expect(args).toEqual(['book.xmanga'])
  expect(statSync(env.QF_USER_DATA_DIR).mode & 0o777).toBe(0o700)
  return { usual, printed, env }
}

test('by default everything stands in', () => {
  const { usual, printed, env } = start()
  expect(env).toMatchObject({ QF_USER_DATA_DIR: usual, QF_ENGINES: expect.any(String) })
  expect(printed).toMatch(/^Stand-ins: .*both engines, the voices/)
})

test('with --real only the maker’s services do, in a profile of its own', () => {
  const { usual, printed, env } = start('--real')
  expect(env.QF_USER_DATA_DIR).not.toBe(usual)
  const ours = Object.keys(env).filter(name => /^(QF|XA|XT|HF)_/.test(name))
  expect(ours.sort()).toEqual(['QF_ACCOUNTS', 'QF_SITE', 'QF_TEST_CERT', 'QF_USER_DATA_DIR'])
  expect(printed).toMatch(/^Real: the model hub/m)
})
