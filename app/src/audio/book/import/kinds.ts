import { basename, extname } from 'node:path'
import { PersonError } from '../../../common/errors.ts'

/** The endings of the files that can be read; a file without one counts as plain text. */
const ENDINGS = [
  '',
  '.txt',
  '.text',
  '.md',
  '.markdown',
  '.html',
  '.htm',
  '.xhtml',
  '.docx',
  '.epub',
  '.pdf',
  '.rtf',
  '.fb2',
] as const
export type Ending = (typeof ENDINGS)[number]

/** A file's ending in lower case, with its dot; fails for one that can't be read. */
export function endingOf(path: string): Ending {
  const written = extname(path).toLowerCase()
  const ending = ENDINGS.find(known => known === written)
  if (ending !== undefined) return ending
  throw new PersonError(
    `Quillane Forge can’t read ${written} files yet. Use a text, Word (.docx), EPUB, PDF, web page, RTF or Markdown file.`,
    { code: 'unknown_kind' },
  )
}

/** A book's title from its file's name. */
export const baseTitle = (path: string) => basename(path, extname(path)).replace(/_+/g, ' ').replace(/\s+/g, ' ').trim()

/** Whether a book's text may come from pages, whose heads and numbers then stand among its lines. */
export const hasPages = (source: { kind?: unknown; name?: unknown }) =>
  source.kind === 'paste' || (source.kind === 'file' && /\.(?:txt|text|pdf)$|^[^.]*$/i.test(String(source.name)))
