import { namesContents } from '../../../../common/language/heading-words.ts'
import { hasWords } from '../plain/text.ts'
import { withoutMarks } from '../textform.ts'
import type { Item } from './package.ts'

/** What is known of one page of an e-book. */
export interface Page {
  item: Item
  body: Element
  /** Its text with heading marks, and without its headings. */
  text: string
  plain: string
  /** From the contents list; empty when it names no such page. */
  title: string
  heading: string
}

const SHORT = 150
const MOST_LINKS = 0.6

const CONTENTS = /^(?:table of )?contents$/
const FILE_NAMES =
  /\b(?:cover|titlepage|title|toc|nav|contents|copyright|copy|dedication|ack|acknowledg[a-z]*|alsoby|also by|colophon|imprint|uncopyright|halftitle[a-z]*|frontmatter)\b/
const STORY_NAMES = /\b(?:chapter[a-z]*|ch|part|story)\b/
const TITLES = new RegExp(
  '^(?:impressum|widmung|danksagung|mentions légales|dédicace|remerciements|créditos|dedicatoria|agradecimientos|' +
    'dedica|ringraziamenti|colofon|opdracht|посвящение|版权页|版权信息|版權頁|奥付|판권|حقوق النشر|cover|title page|half title(?: page)?|copyright(?: (?:page|notice))?|dedication|acknowledge?ments?|colophon|' +
    String.raw`about this (?:title|e-?book))$|^(?:also by|other books by)\b`,
)
const WORDING =
  /all rights reserved|\bisbn\b|copyright\s*(?:©|\(c\))|©\s*(?:\d{4}|copyright)|this e-?book was created|produced by overdrive/i

const COUNTED = /^\s*(?:chapter\s|\d{1,3}[.:)]\s+\p{L})/iu

const signs = (text: string) => text.replace(/\s+/g, '').length

/**
 * Whether a page is none of the story: a contents list for `sure`; by its name or a few of its words perhaps a cover, a
 * title page, a copyright page or the like.
 */
export function matterIn({ item, body, text, plain, title, heading }: Page): 'sure' | 'perhaps' | null {
  const titles = [title, heading, /\S[^\n]*/.exec(plain)?.[0] ?? ''].map(written =>
    written
      .toLowerCase()
      .replace(/^\P{L}+/u, '')
      .replace(/(?<!\P{L})\P{L}+$/u, ''),
  )
  if (titles.some(name => CONTENTS.test(name) || namesContents(name))) return 'sure'
  let linked = 0
  for (const link of body.querySelectorAll('a[href]')) linked += signs(link.textContent ?? '')
  if (linked && linked > MOST_LINKS * signs(plain)) return 'sure'
  if (hasWords(withoutMarks(text), SHORT)) return null
  const name = `${item.id} ${item.address.replace(/\.[^./]*$/, '')}`.toLowerCase().replace(/[^a-z]+/g, ' ')
  const isNamed = (FILE_NAMES.test(name) && !STORY_NAMES.test(name)) || titles.some(name => TITLES.test(name))
  // A guide's chapter may well speak of ISBNs and copyright.
  const isCounted = [title, heading].some(written => COUNTED.test(written))
  return isNamed || (WORDING.test(text) && !isCounted) ? 'perhaps' : null
}
