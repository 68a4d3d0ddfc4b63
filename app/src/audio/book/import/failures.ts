import { PersonError } from '../../../common/errors.ts'

/** The largest file read. */
export const MAX_BYTES = 200 * 1024 * 1024
/** In one page: several times what the longest book has. Each takes some hundred bytes of memory. */
export const MOST_TAGS = 600_000

export const tooLarge = () =>
  new PersonError('This file is over 200 MB. Is it a book? Try a text, Word, EPUB or PDF copy.', { code: 'too_large' })

export const tooMuch = () =>
  new PersonError('This file holds far more than any book, so it can’t be read. Try another copy of the book.', {
    code: 'too_large',
  })

/** Refuses markup of more than `most` tags in all, before time and memory go into it. */
export function limitTags(files: Iterable<Uint8Array | string>, most: number) {
  let count = 0
  for (const file of files) {
    const next = (from: number) => (typeof file === 'string' ? file.indexOf('<', from) : file.indexOf(0x3c, from))
    for (let at = next(0); at >= 0; at = next(at + 1)) if (++count > most) throw tooMuch()
  }
}

export const damaged = (kind: 'EPUB' | 'Word file' | 'PDF', cause?: unknown) =>
  new PersonError(`This ${kind} is damaged, so it can’t be read. Try another copy of the book.`, {
    code: 'damaged',
    cause,
  })

export const noText = () =>
  new PersonError(
    'No text was found in this file. If it is a scanned PDF (pictures of pages), try an EPUB or Word copy, or paste the text.',
    { code: 'no_text' },
  )
