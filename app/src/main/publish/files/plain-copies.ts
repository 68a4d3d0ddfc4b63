// The book as Markdown and as plain text, in UTF-8.

import { upperIn } from '../../../common/language/every-script.ts'
import type { BookObject } from '../../../common/records/book-object.ts'
import { blocks, oneLine, type Run, textChapters } from './text.ts'

const encoded = (text: string) => ({ bytes: new TextEncoder().encode(text) })

/**
 * Bold wins where a run is both bold and italic.
 */
const marked = ({ t, b, i }: Run) => (b ? `**${t}**` : i ? `*${t}*` : t)
/** Between two stanzas, where there is a blank line before each paragraph. */
const GAP = '\u00a0\n\n'

const written = (text: string, said: (run: Run) => string) =>
  blocks(text)
    .map(block => (block.type === 'break' ? '* * *' : (block.apart ? GAP : '') + block.runs.map(said).join('')))
    .join('\n\n')

export function markdown(book: BookObject) {
  const author = oneLine(book.author)
  // A paragraph that opens with a hyphen and a space, as dialogue may, would turn into a list item
  // in Markdown, so that hyphen is escaped.
  const chapters = textChapters(book).map(
    ({ label, text }) => `## ${label}\n\n${written(text, marked).replace(/^- /gm, '\\- ')}`,
  )
  return encoded(`# ${oneLine(book.title)}\n\n${author && `*${author}*\n\n`}${chapters.join('\n\n')}\n`)
}

export function plainText(book: BookObject) {
  const author = oneLine(book.author)
  const chapters = textChapters(book).map(
    ({ label, text }) => `${upperIn(label, book.language)}\n\n${written(text, ({ t }) => t)}`,
  )
  // Without an author the name and its line break both drop out, and two blank lines still part
  // the title from the first chapter. Capitals follow the book's language, as they do for the
  // chapter labels.
  return encoded(
    `${upperIn(oneLine(book.title), book.language)}\n${author && `${author}\n`}\n\n${chapters.join('\n\n\n')}\n`,
  )
}
