import { expect, test } from 'vitest'
import type { ModelView, WriterView } from '../../local-ai/service/types.ts'
import type { DownloadView } from '../../local-ai/types.ts'
import { GB } from '../../local-ai/units.ts'
import { jobView, timeLeft } from './job-view.ts'
import { words } from './older-names.ts'
import { localOption } from './write-records.ts'
import { writerNote, writerRows } from './writer-rows.ts'

const job = (more: Partial<DownloadView>): DownloadView => ({
  ...{ id: '', state: 'downloading', received: 1.2 * GB, total: 4.7 * GB },
  ...{ bytesPerSec: 0, file: '', error: '', update: false },
  ...more,
})

const writer = (id: string, more: Partial<WriterView> = {}) =>
  ({
    id,
    name: id,
    tagline: '',
    content: 'censored',
    fit: 'good',
    sizeGB: 4.5,
    chapterMinutes: 3,
    ...more,
  }) as WriterView

const view = (more: Partial<ModelView>) =>
  ({ supported: true, verdict: { level: 'ok' }, writers: [], jobs: [], ...more }) as ModelView

test.each([
  [Number.POSITIVE_INFINITY, ''],
  [0, ''],
  [45, 'less than a minute left'],
  [60, 'about 1 minute left'],
  [90, 'about 2 minutes left'],
  [3570, 'about 1 hour left'],
  [5400, 'about 1.5 hours left'],
])('%s seconds: %s', (seconds, text) => expect(timeLeft(seconds)).toBe(text))

test.each<[Partial<DownloadView>, object]>([
  [{}, { state: 'downloading', pct: 25.5, text: '1.2 of 4.7 GB' }],
  [{ bytesPerSec: GB / 60 }, { text: '1.2 of 4.7 GB · about 4 minutes left' }],
  [
    { total: 0, bytesPerSec: 9 },
    { pct: 0, text: 'Starting…' },
  ],
  [{ state: 'verifying' }, { state: 'downloading', pct: 100, text: 'Checking the download…' }],
  [{ state: 'paused' }, { text: 'Paused at 1.2 of 4.7 GB' }],
  [{ state: 'paused', total: 0 }, { text: 'Paused' }],
  [{ state: 'error' }, { text: '', error: 'The download stopped. Try again.' }],
  [{ state: 'error', error: 'Update Xandrel Manga.' }, { error: 'Update Quillane Forge.' }],
  [{ state: 'error', error: 'Free up space, then press Resume.' }, { error: 'Free up space, then press “Try again”.' }],
])('a download %j', (more, shown) => expect(jobView(job(more))).toMatchObject(shown))

test.each([
  [
    'In the Xandrel Manga app, open Settings › Local AI › Art to get one.',
    'In Quillane Forge, open AI set-up to get one.',
  ],
  ['Xandrel Text AI is in the Xandrel Audio app.', 'Quillane Forge AI is in Quillane Forge.'],
  ['See www.xandreltext.example/download or xandreltext.example.', 'See quillane.example/download or Quillane Forge.'],
  ['It costs $1.', 'It costs $1.'],
  [undefined, ''],
])('%s', (said, shown) => expect(words(said)).toBe(shown))

test.each<[Partial<WriterView>, string]>([
  [{ own: true, fit: 'no' }, 'Your own file'],
  [{ fit: 'no', content: 'uncensored' }, 'Too large for this computer'],
  [{ noChapters: true, memoryTight: true }, 'For ideas and short edits here: it can’t hold a whole chapter at once'],
  [{ memoryTight: true }, 'A tight fit: it may be stopped when memory runs low'],
  [{ chapterMinutes: 1, content: 'uncensored' }, 'For adults · About 1 minute a chapter'],
])('the note under %j', (more, note) => expect(writerNote(writer('w', more))).toBe(note))

test('rows stand in their groups, each group in the rated order', () => {
  const writers = [
    writer('large', { fit: 'no' }),
    writer('Nova Uncensored 7B', { content: 'uncensored' }),
    writer('retired', { retired: true }),
    writer('fits'),
    writer('update failed', { installed: true, retired: true }),
    writer('failed'),
    writer('active', { installed: true }),
    writer('best'),
  ]
  const jobs = [
    job({ id: 'fits', state: 'cancelled' }),
    ...['failed', 'update failed'].map(id => job({ id, state: 'error', error: 'Disk full.' })),
  ]
  const rows = writerRows(view({ writers, jobs, active: 'active', recommended: 'best' }))
  expect(rows.map(({ name, state, error }) => `${name}: ${state} ${error}`.trim())).toEqual([
    'best: none',
    'active: installed',
    'update failed: installed Disk full.',
    'failed: error Disk full.',
    'fits: none',
    'Nova Uncensored 7B: none',
    'large: none',
  ])
})

test('what is said of a computer that can’t write, or only slowly', () => {
  const option = (verdict: ModelView['verdict']) =>
    localOption(view({ verdict, writers: [writer('w')], recommended: 'w' }), {
      inUse: false,
      hosted: false,
      sharedWith: '',
    })
  expect(option({ level: 'ok' })).toMatchObject({ recommended: true, advice: null })
  const cannot = option({ level: 'cannot', title: '', message: 'Xandrel Text needs 4 GB.' })
  expect(cannot).toMatchObject({ available: false, why: 'Quillane Forge needs 4 GB.', models: [], guide: '' })
  const advice = (message: string) => option({ level: 'weak', title: '', message }).advice?.text
  expect(advice('Slow.')).toMatch(/^Slow\. Your own key or Quillane Forge AI write/)
  expect(advice('Try Xandrel Text AI.')).toBe('Try Quillane Forge AI.')
})
