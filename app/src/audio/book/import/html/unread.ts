// What stands among a page's words without being any of them.

import { takesPower } from '../../cleanup/mark-rules.ts'

/** What a book says of an element, by `epub:type`, `role` or, in a FictionBook, `type`. */
const NOTE_KIND = /(?:^|\s)(?:(?:doc-)?(?:noteref|backlink)|note)(?:\s|$)/
const PAGE_KIND = /(?:^|\s)(?:doc-)?pagebreak(?:\s|$)/
const NOTE_CLASS =
  /(?:^|\s)(?:noteref|fnanchor|footnote-?(?:ref|reference|anchor|back)|sd(?:foot|end)notesym|mso(?:foot|end)notereference)(?:\s|$)/i
const PAGE_CLASS =
  /(?:^|\s)(?:pagenum|pageno|page-?number|x-ebookmaker-pageno|line-?num(?:ber)?|lineno|verse-?num(?:ber)?)(?:\s|$)/i
/** A number, a letter or a sign, bare or in brackets. More is text that a mark was put round, or never closed before. */
const MARK_TEXT = /^[^\p{L}\d]*(?:(?:page|pg|p|note|fn)\.?\s*)?(?:\d{1,4}[a-z]?|[ivxlcdm]{1,8}|[a-z])?[^\p{L}\d]*$/iu
const LONGEST_MARK = 24
const MARKABLE = new Set(['a', 'span', 'sup', 'div', 'p', 'hr'])

/** What an element marks: the way to a note or back from it, or the place where a printed page or a tenth verse began. */
export function markKind(element: Element, name: string): 'note' | 'place' | null {
  if (!MARKABLE.has(name) || !element.hasAttributes()) return null
  const kind = ['epub:type', 'role', 'type'].map(key => element.getAttribute(key) ?? '').join(' ')
  const classes = element.getAttribute('class') ?? ''
  const isNote =
    (name === 'a' || name === 'span' || name === 'sup') && (NOTE_KIND.test(kind) || NOTE_CLASS.test(classes))
  if (!isNote && !PAGE_KIND.test(kind) && !PAGE_CLASS.test(classes)) return null
  const text = (element.textContent ?? '').trim()
  if (text.length > LONGEST_MARK || !MARK_TEXT.test(text)) return null
  return isNote ? 'note' : 'place'
}

export const isMark = (element: Element, name: string) => markKind(element, name) !== null

const CAPTIONS = new Set(['label', 'legend'])
const LONGEST_CAPTION = 120

/** Whether an element is a field of a form or its caption. The form itself may hold the whole page. */
export function isControl(element: Element, name: string) {
  const isCaption = CAPTIONS.has(name) && (element.textContent ?? '').trim().length <= LONGEST_CAPTION
  return (isCaption || name === 'textarea' || name === 'datalist') && element.closest('form') !== null
}

/** By which Word hides words in a web page, and tells its comments. Letters hide from old mail programs alone what all others show. */
const UNSEEN = /display\s*:\s*none\s*;\s*mso-hide\s*:\s*all|mso-element\s*:\s*comment/i
const COMMENT_MARK = /^\s*\[[^[\]]+\]\s*$/

/** An editor's comment, the mark that leads to it, or hidden words: whoever reads the document itself sees none of them. */
export function isAside(element: Element, name: string) {
  if (UNSEEN.test(element.getAttribute('style') ?? '')) return true
  const isMarkTo = (link: Element, place: RegExp) =>
    place.test(link.getAttribute('href') ?? '') && COMMENT_MARK.test(link.textContent ?? '')
  if (name === 'a') return isMarkTo(element, /^#(?:cmnt|_msocom_)\d+$/)
  // The comment begins with the way back.
  const back = name === 'div' || name === 'p' ? element.querySelector('a') : null
  if (!back || !isMarkTo(back, /^#cmnt_ref\d+$/)) return false
  return !!element.textContent?.trim().startsWith(back.textContent!.trim())
}

const POWERS = new Map([
  ['2', '²'],
  ['3', '³'],
])

/** What a raised number leaves in the text: its power after a unit, else nothing, as it is a note's. Null for words. */
export function raisedNumber(sup: Element, before: string) {
  const text = sup.textContent ?? ''
  if (!/^\s*\[?\d+\]?\s*$/.test(text)) return null
  const power = sup.firstElementChild?.localName === 'a' ? undefined : POWERS.get(text)
  return power && takesPower(before) ? power : ''
}
