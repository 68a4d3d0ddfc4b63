import type { BookRecord, Source } from '../../../common/book-record.ts'

export const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '')

/**
 * The lines before a manuscript's first chapter that no file has: its title page is made from the record. Who wrote a
 * dedication there would miss it in the printed book.
 */
export function unsaid({ firstLines = [], ...source }: Source, record: BookRecord) {
  const { title, subtitle, series, publisher, copyrightHolder, front } = record
  const names = [record.author, source.author, publisher, copyrightHolder].filter(Boolean)
  // The title may well have other names than its manuscript by now.
  const said = [title + subtitle, source.title, series, ...names, front.dedication].map(lettersOf)
  /** As "von Mara Ellison" and "Verlag: Kai" do, in any language. */
  const isNamed = (line: string) =>
    names.some(name => line.includes(name) && !/\S\s+\S/.test(line.replace(name, '').trim()))
  return firstLines.filter(line => !isNamed(line) && !said.some(words => words.includes(lettersOf(line))))
}
