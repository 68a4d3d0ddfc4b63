import { PersonError } from '../../../common/errors.ts'

/** The largest file read. */
export const MAX_BYTES = 200 * 1024 * 1024

export const tooLarge = () =>
  new PersonError('This file is over 200 MB. Is it a book? Try a text, Word, EPUB or PDF copy.', { code: 'too_large' })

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
