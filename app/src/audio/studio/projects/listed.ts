// The audiobooks of this computer as they lie on the disk: the one list for the studio and for the rest of the suite.

import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { Project } from '../../book/project/project.ts'
import type { BookRow } from '../types.ts'
import { coverFileOf } from './book.ts'

/** An id as it names a folder: its letters and digits. */
export const folderOf = (id: string) => id.replace(/[^a-z\d]/gi, '')

/** The ids of the books that are still being made; `folder` holds a file named after each. */
export function unfinishedBooks(folder: string) {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}

/** Newest first. */
export function booksIn(projects: string, unfinished: string): BookRow[] {
  const making = unfinishedBooks(unfinished)
  return Project.list(projects).map(row => ({
    ...row,
    coverFile: coverFileOf(join(projects, folderOf(row.id)), row.cover),
    ...(making.includes(row.id) && { unfinished: true }),
  }))
}
