// The audiobooks on this computer as the suite's Home and Library list them, read without starting the studio.

import { mkdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { writeFileAtomic } from '../../common/files/atomic-file.ts'
import type { LibraryItem } from '../../common/records/library-item.ts'
import { recordedShare, SAVED_BY_NEWER } from '../../common/records/recorded-share.ts'
import { inTime } from '../../common/time.ts'
import type { Pictures } from '../../desktop/types.ts'
import { isFileName, isId, sha } from '../book/project/project-files.ts'
import type { Progress } from '../book/project/records.ts'
import { changedAt } from './media.ts'

/** What the rows read of the project list. */
export interface ListedBook {
  id: string
  title?: string
  updated?: number
  chapters?: number
  progress?: Pick<Progress, 'lines' | 'done'> | null
  fromBook?: string
  listenUrl?: string
  cover?: string | null
  newer?: true
}

/** Fields of the Library's own row, so that each has one name on both sides. Its cover is a small JPEG. */
export type AudiobookRow = Required<
  Pick<LibraryItem, 'id' | 'title' | 'sub' | 'updated' | 'cover' | 'fromBook' | 'recorded' | 'listenUrl' | 'target'>
>

const THUMB_WIDTH = 240
const THUMB_QUALITY = 82

const percentOf = ({ progress }: ListedBook) =>
  progress && progress.lines > 0 ? (100 * progress.done) / progress.lines : null

export function subLine(book: ListedBook) {
  if (book.newer) return SAVED_BY_NEWER
  const count = book.chapters ?? 0
  const chapters = `${count} chapter${count === 1 ? '' : 's'}`
  const share = recordedShare(book.progress)
  return share ? `${chapters} · ${share.words}` : chapters
}

const timeOf = ({ updated }: ListedBook) => Number(updated) || 0

/** Newest first. */
export async function recentRows(books: readonly ListedBook[], coverOf?: (book: ListedBook) => Promise<string>) {
  const rows: AudiobookRow[] = []
  for (const book of books.toSorted((a, b) => timeOf(b) - timeOf(a))) {
    const id = String(book.id)
    const percent = percentOf(book)
    rows.push({
      id,
      title: book.title || 'Untitled',
      sub: subLine(book),
      updated: timeOf(book),
      cover: (await coverOf?.(book)) ?? '',
      fromBook: book.fromBook ?? '',
      recorded: percent === null ? null : Math.min(100, Math.floor(percent)),
      listenUrl: book.listenUrl ?? '',
      target: { route: 'project', arg: id },
    })
  }
  return rows
}

/**
 * Small covers, each made once for one version of its file and kept in `cache`. They are made one at a time: a large cover
 * takes 40 MB and a good part of a second.
 */
export function thumbnails(pictures: Pictures, cache = '') {
  const made = new Map<string, { at: number; url: Promise<string> }>()
  let last: Promise<unknown> = Promise.resolve()

  async function make(file: string) {
    const picture = await pictures.open(file)
    if (!picture) return null
    const small = picture.width > THUMB_WIDTH ? await picture.scale({ width: THUMB_WIDTH, quality: 'good' }) : picture
    return small.jpeg(THUMB_QUALITY)
  }

  async function keep(kept: string, bytes: Uint8Array) {
    await mkdir(cache, { recursive: true })
    writeFileAtomic(kept, bytes)
  }

  async function small(file: string, at: number) {
    const kept = cache && join(cache, `${sha(`${file}|${at}`)}.jpg`)
    const known = kept && (await readFile(kept).catch(() => null))
    if (known) return known
    const making = last.then(() => make(file))
    last = making.catch(() => {})
    const bytes = await making
    // Without its copy it is made again at the next start.
    if (kept && bytes) await keep(kept, bytes).catch(() => {})
    return bytes
  }

  async function address(file: string, at: number) {
    const bytes = await small(file, at).catch(() => null)
    return bytes ? `data:image/jpeg;base64,${Buffer.from(bytes).toString('base64')}` : ''
  }

  return {
    coverIn:
      (root: string) =>
      async ({ id, cover }: ListedBook) => {
        if (!isId(id) || !isFileName(cover)) return ''
        const file = join(root, id, cover)
        const at = changedAt(file)
        if (!at) return ''
        const known = made.get(file)
        if (known?.at === at) return known.url
        const url = address(file, at)
        made.set(file, { at, url })
        return url
      },
  }
}

/** The covers that are there within `ms`. The rows never wait for the others: `later` is told when those are made. */
export function coversInTime(coverOf: (book: ListedBook) => Promise<string>, ms: number, later: () => void) {
  const end = Date.now() + ms
  let missing = 0
  return async (book: ListedBook) => {
    const cover = coverOf(book)
    const soon = await inTime(cover, Math.max(0, end - Date.now()))
    if (soon !== undefined) return soon
    missing++
    cover.then(() => {
      if (!--missing) later()
    })
    return ''
  }
}
