import { expect, test } from 'vitest'
import type { DownloadView } from '../../../local-ai/types.ts'
import { GB } from '../kit/format.ts'
import { destinations, downloadProgress, size } from './settings-words.ts'

test('sizes turn into gigabytes at exactly one', () => {
  expect([-5e6, GB - 1, GB].map(size)).toEqual(['0 MB', '1024 MB', '1.0 GB'])
})

test.each<[Partial<DownloadView>, unknown]>([
  [
    { state: 'queued', total: 0 },
    { pct: 2, text: 'Starting…' },
  ],
  [{ bytesPerSec: GB / 60 }, { pct: 25, text: '1.0 GB of 4.0 GB · about 3 min left' }],
  [{ state: 'verifying' }, { pct: 25, text: 'Checking the download…' }],
  [
    { state: 'paused', total: 0 },
    { pct: 0, text: 'Paused' },
  ],
  [{ state: 'error' }, { pct: 25, text: 'Stopped · 1.0 GB of 4.0 GB' }],
  [{ state: 'done' }, null],
])('a download %o', (job, shown) => {
  const going = { id: 'w', state: 'downloading', received: GB, total: 4 * GB, bytesPerSec: 0 } as const
  expect(downloadProgress({ ...going, file: '', error: '', update: false, ...job })).toEqual(shown)
})

test('a library’s folders are named only when it has several', () => {
  const folder = (id: string) => ({ id, path: `/${id}` })
  const libraries = [
    { id: 'a', name: 'Books', folders: [folder('new'), folder('old')] },
    { id: 'b', name: 'Children', folders: [folder('kids')] },
  ]
  expect(destinations(libraries).map(({ label }) => label)).toEqual(['Books › /new', 'Books › /old', 'Children'])
})
