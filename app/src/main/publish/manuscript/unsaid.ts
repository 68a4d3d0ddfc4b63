import type { BookRecord, Source } from '../../../common/records/book-record.ts'
import { lettersOf } from '../../../common/text.ts'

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
  /** "by" or "von", on a line of its own above the name. */
  const leadsToName = (line: string, next = '') =>
    !/\s/.test(line) && names.some(name => lettersOf(name) === lettersOf(next))
  return firstLines.filter(
    (line, at) =>
      !isNamed(line) && !leadsToName(line, firstLines[at + 1]) && !said.some(words => words.includes(lettersOf(line))),
  )
}
