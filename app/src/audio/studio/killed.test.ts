import { execFile } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { Project } from '../book/project/project.ts'
import { PLAIN, sentences, testStudio } from './each-test.fixture.ts'
import { unfinishedIn } from './projects/unfinished.ts'

const SCRIPT = fileURLToPath(new URL('killed.fixture.ts', import.meta.url))

/** Gives how many sentences the run spoke. */
const run = (home: string, pid: string, task: string, ...killedAt: string[]) =>
  new Promise<number>((resolve, reject) =>
    execFile(process.execPath, ['--import', 'tsx', SCRIPT, home, pid, task, ...killedAt], (error, told, trace) => {
      if (killedAt.length ? error?.signal !== 'SIGKILL' : error) reject(new Error(`${killedAt}: ${error} ${trace}`))
      else resolve(Number(told.trim().split('\n').at(-1)))
    }),
  )

test('killed at any moment, the next start carries the queue on and records only what is missing', async () => {
  const { book, home } = testStudio()
  const { pid, dir } = await book([sentences(30), sentences(6, 'ferry'), sentences(6, 'barge')], PLAIN)
  const takes = () => {
    const stored = Project.open(dir)
    const lines = stored.data.chapters.flatMap(({ id }) => stored.chapter(id).lines)
    return lines.flatMap(({ id, takes }) => takes.map(({ at }) => `${id} ${at}`))
  }
  let before: string[] = []
  for (const [task, least, ...killedAt] of [
    ['record', 1, 'line', '26'],
    ['resume', 30, 'checking', '3'],
    ['resume', 36, 'done', '2'],
    ['resume', 42],
  ] as const) {
    const spoken = await run(home, pid, task, ...killedAt)
    expect(spoken).toBeLessThanOrEqual(42 - before.length)
    expect(takes()).toEqual(expect.arrayContaining(before))
    before = takes()
    expect(before.length).toBeGreaterThanOrEqual(least)
  }
  expect(before).toHaveLength(42)
  const { studio } = testStudio({ home })
  expect((await studio.summary(pid)).stats).toMatchObject({ lines: 42, ok: 42 })
  expect((await studio.queue()).jobs).toEqual([])
}, 120_000)

test('a translation that the end of the suite cut off is gone at the next start', async () => {
  const { book, home, studio } = testStudio()
  const { pid } = await book([sentences(2), sentences(2)])
  await run(home, pid, 'translate', 'translate', '3')
  expect(readdirSync(studio.paths.projects)).toHaveLength(2)
  testStudio({ home })
  expect(readdirSync(studio.paths.projects)).toEqual([pid])
  // A finished one stays.
  await run(home, pid, 'translate')
  expect(testStudio({ home }).studio.list()).toHaveLength(2)
}, 60_000)

test('what a killed export left where nobody sees it is gone at the next start', async () => {
  const { book, home, record } = testStudio()
  const { pid, dir } = await book([sentences(2)], PLAIN)
  await record(pid)
  await run(home, pid, 'export', 'export', '1')
  const out = join(dir, 'export')
  const [work] = readdirSync(out)
  expect(work).toMatch(/^\.book-/)
  // Of an export that was killed while its files took the place of the earlier ones.
  mkdirSync(join(out, work, '.earlier'))
  writeFileSync(join(out, work, '.earlier/The Ninth Boat.m4b'), 'The earlier one.')
  writeFileSync(join(out, 'The Ninth Boat.m4b'), 'The new one.')
  const older = '.book-0123456789ab'
  for (const name of ['.notes', older]) writeFileSync(join(out, name), 'Mine.')
  utimesSync(join(out, older), 1e9, 1e9)
  testStudio({ home })
  await expect.poll(() => readdirSync(join(dir, 'render')), { timeout: 20_000 }).not.toContain('export')
  expect(readdirSync(out).sort()).toEqual([older, '.notes', 'The Ninth Boat.m4b'])
  expect(readFileSync(join(out, 'The Ninth Boat.m4b'), 'utf8')).toBe('The earlier one.')
}, 60_000)

test('a note of a killed export that is damaged or of another studio takes nothing away', async () => {
  const { book, home, studio } = testStudio()
  const { pid, dir } = await book([sentences(1)])
  const [note, elsewhere, out] = [join(studio.paths.userData, 'exporting.json'), join(home, 'else'), join(home, 'out')]
  const files = [join(elsewhere, 'render/export/mine.wav'), join(dir, 'render/export/mine.wav'), join(out, 'mine.wav')]
  const work = join(out, '.book-0123456789ab/raw')
  for (const [named, kept] of [
    [{ dir: elsewhere, outDir: out }, files],
    [{ dir: '..', outDir: out }, files],
    [{ dir: 7, outDir: out }, files],
    [{ dir: join(elsewhere, pid), outDir: out }, [files[0], files[2]]],
  ] as const) {
    for (const file of [...files, work]) {
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(file, 'Mine.')
    }
    writeFileSync(note, JSON.stringify(named))
    testStudio({ home })
    await expect.poll(() => existsSync(note), { timeout: 20_000 }).toBe(false)
    expect([...files, work].filter(file => existsSync(file))).toEqual(kept)
  }
}, 60_000)

test('what is no note of a half-made book takes no finished one away, and that of one whose drive is away stays', async () => {
  const { book, home, studio } = testStudio()
  const { pid, dir } = await book([sentences(1)])
  const notes = unfinishedIn(studio.paths.userData)
  mkdirSync(notes, { recursive: true })
  writeFileSync(join(notes, pid.slice(0, -1)), dir)
  writeFileSync(join(notes, `${pid}.tmp`), dir)
  const later = join(notes, 'plater')
  writeFileSync(later, join(home, 'away/plater'))
  expect(testStudio({ home }).studio.list()).toMatchObject([{ id: pid }])
  expect(existsSync(later)).toBe(true)
})
