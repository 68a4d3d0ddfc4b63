import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { disk } from '../../../test/disk-troubles.ts'
import { testBackup, write } from './backup.fixture.ts'
import { bringBack } from './bring-back.ts'
import { runBackup } from './run.ts'
import { settingsIn } from './settings.ts'
import { type CopyNews, updateCopy } from './update-copy.ts'
import { backupWork } from './work.ts'

vi.mock('node:fs', async original => (await import('../../../test/disk-troubles.ts')).withTroubles(await original()))

const go = () => new Int32Array(1)

/** A folder of audiobooks, and the place of its copy. */
function home(files: Record<string, string>) {
  const folder = mkdtempSync(join(tmpdir(), 'update-copy-'))
  onTestFinished(() => {
    disk.unreadable = ''
    rmSync(folder, { recursive: true })
  })
  const books = { kind: 'audiobooks' as const, folder: join(folder, 'Audiobooks') }
  write(books.folder, files)
  return { books, root: join(folder, 'copy') }
}

test('a folder that can’t be read is told once, and the rest is copied', () => {
  const { books, root } = home({ 'p1/audio/1.wav': 'one', 'p2/audio/1.wav': 'two' })
  disk.unreadable = 'p1/audio'
  const told: CopyNews[] = []
  const job = { progress: (news: CopyNews) => void told.push(news), handOver: () => {} }
  expect(updateCopy({ root, sources: [books], stop: go() }, job)).toMatchObject({
    copied: 1,
    failed: 1,
    unread: 1,
  })
  expect(told.filter(news => 'warning' in news)).toEqual([
    { warning: 'A file couldn’t be copied (audiobooks/p1/audio/): EIO' },
  ])
  expect(existsSync(join(root, 'audiobooks/p2/audio/1.wav'))).toBe(true)
})

test.each([
  [1, 1, 9, true, /^Some files on this computer couldn’t be read/],
  [1, 1, 0, false, /^Some files on this computer couldn’t be read/],
  [1, 0, 9, true, /^Nothing could be copied to the backup folder/],
  [2, 1, 0, false, /^Nothing could be copied to the backup folder/],
])('of %d files that failed %d could not be read, and the copy has %d: is it up to date? %s', async (...given) => {
  const [failed, unread, held, isUpToDate, words] = given
  const { books } = home({ 'p1/project.json': '{}' })
  const { ctx, keepIn, drive } = testBackup(books.folder)
  keepIn(drive)
  const work = backupWork(ctx)
  const made = { copied: 0, bytes: 0, failed, unread, full: false, done: 1, total: 1, at: 1, held }
  vi.spyOn(work.disk, 'run').mockImplementation(async () => made as never)
  expect(await runBackup(ctx, work, true)).toMatchObject({ ok: false, error: expect.stringMatching(words) })
  expect(settingsIn(ctx.prefs).last > 0).toBe(isUpToDate)
})

test('what is saved while a backup is brought back stays', () => {
  const takes = Object.fromEntries(Array.from({ length: 30 }, (_, n) => [`p1/audio/${n}.wav`, 'take']))
  const { books, root } = home({ ...takes, 'p1/project.json': '{"title":"Before"}' })
  const job = { progress: () => {}, handOver: () => {} }
  updateCopy({ root, sources: [books], stop: go() }, job)
  rmSync(books.folder, { recursive: true })
  const record = join(books.folder, 'p1/project.json')
  const save = { ...job, progress: () => writeFileSync(record, '{"title":"Typed just now"}') }
  expect(bringBack({ folder: root, places: [books], stop: go() }, save)).toMatchObject({ copied: 30, failed: 0 })
  expect(readFileSync(record, 'utf8')).toContain('Typed just now')
})
