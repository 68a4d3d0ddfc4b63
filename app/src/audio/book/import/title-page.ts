// What a manuscript calls itself on its title page. Its properties mostly name nobody, and its file is called
// "abbey_final (3)".

import { beginsLarge, countWords, endsSentence } from '../../../common/language/every-script.ts'
import { hasHeadingForm } from '../cleanup/headings.ts'
import { type Part, TITLE_PAGE } from '../cleanup/index.ts'
import { textMeta } from './plain/names.ts'
import { fold, unescapeXml } from './plain/text.ts'

const LONGEST = 150
const LEAST_SENTENCE = 4
const BYLINE = /^(?:written )?by:?(?:\s+(.+))?$/i
/** A manuscript for an agent opens with the author's address, and how many words it has. */
const ADDRESS = /@|\d\s*words\b|\d{5}|\d{3}[\s.)-]{1,2}\d{3,4}[\s.-]\d{3,4}/i
/** Words of a name that begin small. */
const BETWEEN =
  /^(?:&|and|und|et|y|e|og|och|en|von|vom|van|der|den|ter|zu|zum|zur|de|del|della|di|da|do|dos|das|du|la|le|af|av|al|el|ibn|bin)$/

const plainLine = (line: string) => fold(line.replace(/^[#*_\s]+|[*_\s]+$/g, ''))
const isTitle = (line: string) => /\p{L}/u.test(line) && line.length <= LONGEST && !hasHeadingForm(line)
/** "By the same author" opens a list of books, and "By Land and by Sea" or "By Night" may be more of the title. */
const isAuthor = (name: string) => {
  const words = name.split(' ')
  return words.length > 1 && name.length <= 80 && words.every(word => beginsLarge(word) || BETWEEN.test(word))
}

interface Names {
  title: string
  author: string
}

/** The title and the author that stand before a book's first chapter; '' for what nobody can tell for sure. */
export function titlePageNames([first]: readonly Part[]): Names {
  const none = { title: '', author: '' }
  if (!first?.aside || first.title !== TITLE_PAGE) return none
  const lines = first.text.split('\n').map(plainLine).filter(Boolean)
  const authorAt = (n: number) => BYLINE.exec(lines[n] ?? '') && (BYLINE.exec(lines[n])![1] ?? lines[n + 1] ?? '')
  const at = lines.findIndex((_, n) => isAuthor(authorAt(n) ?? ''))
  if (at < 1) return textMeta(first.text)
  const author = authorAt(at)!
  const above = lines.slice(0, at)
  // A motto has an author of its own.
  if (above.slice(1).some(line => countWords(line) >= LEAST_SENTENCE && endsSentence(line))) return none
  const isLetterhead = above.some(line => line === author || ADDRESS.test(line))
  const title = isLetterhead ? above[at - 1] : above[0]
  return isTitle(title) ? { title, author } : none
}

/** The one title that a Word document sets in Word's own style for it; some authors set each chapter's name so. */
export function titleInWord(document: string, styles: string) {
  const id = /<w:style\b[^<>]*w:styleId="([^"]*)"[^<>]*>\s*<w:name w:val="Title"/i.exec(styles)?.[1]
  if (!id) return ''
  const mark = `<w:pStyle w:val="${id}"/>`
  const at = document.indexOf(mark)
  if (at < 0 || document.includes(mark, at + 1)) return ''
  const words = document.slice(at, document.indexOf('</w:p>', at)).replace(/<w:(?:br|tab)\b[^<>]*>/g, '<w:t> <')
  const title = fold(unescapeXml([...words.matchAll(/<w:t(?: [^<>]*)?>([^<]*)</g)].map(([, text]) => text).join('')))
  return isTitle(title) ? title : ''
}
