// What is said where a title's language is not that of its manuscript: its files would be in two languages.

import { btn } from '../../kit/elements.ts'
import { note } from '../../kit/rows.ts'
import type { Desk } from '../desk.ts'

const nameOf = (language: string) => new Intl.DisplayNames('en', { type: 'language' }).of(language) ?? language
const codeOf = (language: string) => language.split('-')[0]!.replace(/^n[bn]$/, 'no')

/** `read` is the language that the manuscript's own words tell, '' where they don't. */
export function languageNote(desk: Desk, read: string) {
  const said = codeOf(desk.rec.language)
  if (!read || codeOf(read) === said) return null
  return note(
    'warn',
    `The book reads as ${nameOf(read)}, but its language in Details is ${nameOf(said)}: so would be the copyright page, the headings that are added and the way words are broken. Choose the book’s own language there first.`,
    { action: btn('sm', null, 'Details', () => desk.go('details')) },
  )
}
