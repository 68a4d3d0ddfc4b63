// A Word file's properties name whoever typed it: one of its authors, or its translator. Its title page names them all.

import { type Part, TITLE_PAGE } from '../cleanup/index.ts'
import { fold } from './plain/text.ts'

const LONGEST = 120
const AND = /\s(?:&|and|und|et|y|e|og|och|en)\s/
const BETWEEN = /,\s|\s(?:&|and|und|et|y|e|og|och|en)\s/

const TRANSLATED =
  /(?<!\p{L})(?:tradui|traduc|traduz|tradotto|translat|übersetz|vertaal|vertaling|översätt|oversat|przekład|tłum|перев)/iu

/** Karim Haddad, Jean d’Aubigné, Ada van der Meer */
function isName(words: string) {
  const all = words.split(' ')
  return all.length > 1 && all.every(word => /\p{Lu}/u.test(word) || /^\p{L}{1,3}$/u.test(word))
}

/** All who are named with this author on the title page, as "Anaïs Béraud & Karim Haddad"; '' for a translator. */
export function allAuthors(author: string, [first]: readonly Part[]) {
  if (!author || !first?.aside || first.title !== TITLE_PAGE) return author
  const lines = first.text.split('\n', 20).map(line => fold(line.replace(/[#*_]+/g, '')))
  const namesAll = (line: string) => {
    if (line.length > LONGEST || !AND.test(line)) return false
    const names = line.split(BETWEEN)
    return names.includes(author) && names.every(isName)
  }
  if (lines.some(line => TRANSLATED.test(line) && line.includes(author))) return ''
  return lines.find(namesAll) ?? author
}
