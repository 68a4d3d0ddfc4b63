// The book as Markdown and as plain text, in UTF-8.

import { upperIn } from '../../../common/language/every-script.ts'
import type { BookObject } from '../../../common/records/book-object.ts'
import { type Block, blocks, oneLine, plain, type Run, textChapters } from './text.ts'

const encoded = (text: string) => ({ bytes: new TextEncoder().encode(text) })

const marked = ({ t, b, i }: Run) => (b ? `**${t}**` : i ? `*${t}*` : t)
const markedBlock = (block: Block) => (block.type === 'break' ? '* * *' : block.runs.map(marked).join(''))

export function markdown(book: BookObject) {
  const author = oneLine(book.author)
  const chapters = textChapters(book).map(
    ({ label, text }) => `## ${label}\n\n${blocks(text).map(markedBlock).join('\n\n')}`,
  )
  return encoded(`# ${oneLine(book.title)}\n\n${author && `*${author}*\n\n`}${chapters.join('\n\n')}\n`)
}

export function plainText(book: BookObject) {
  const author = oneLine(book.author)
  const chapters = textChapters(book).map(({ label, text }) => `${upperIn(label, book.language)}\n\n${plain(text)}`)
  return encoded(
    `${upperIn(oneLine(book.title), book.language)}\n${author && `${author}\n`}\n\n${chapters.join('\n\n\n')}\n`,
  )
}
