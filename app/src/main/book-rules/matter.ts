// What stands before a story, behind it or between its chapters, by its title: nobody looks for the story there.

import { isNamedPart } from '../../audio/book/cleanup/heading-words.ts'
import { allPhrases } from '../../common/language/book-phrases.ts'
import lists from './lists.json' with { type: 'json' }

const MATTER = new Set(lists.matter)
/** "About the Author", "Notes" and "The cast" in the languages that books are made in. */
const PHRASES = new Set(
  allPhrases().flatMap(({ about, notes, contents, map, cast, thanks }) =>
    [about, notes, contents, map, cast, thanks].map(phrase => phrase.toLowerCase()),
  ),
)
const NAMED =
  /^(?:an? )?(?:(?:author|editor|translator|publisher)['’]?s )?(?:note|preface|foreword|afterword)s?(?: (?:on|from|to|by|about) .*)?$|^(?:about (?:the|this)|also by|other books by) /

/** Whether a title names a dedication, a motto, a prologue, notes, a page about the author or the like, and no chapter. */
export function isMatter(title: string) {
  const name = title.trim().toLowerCase()
  const [first] = name.split(/[\s:.–—-]/)
  return MATTER.has(first) || PHRASES.has(name) || NAMED.test(name) || (!/[\p{N}第]/u.test(first) && isNamedPart(first))
}
