import { selectFirst } from '../import/html/dom.ts'
import { fold } from '../import/plain/text.ts'

export const foldedText = (element: Element | null | undefined) => fold(element?.textContent)

/** The content of the first of these meta tags that says anything. */
export function meta(document: Document, ...names: string[]) {
  for (const name of names) {
    const tag = selectFirst(document, `meta[property="${name}"], meta[name="${name}"]`)
    const content = fold(tag?.getAttribute('content'))
    if (content) return content
  }
  return ''
}

/** The length of an element's text with its white space folded, without making that text. */
export function textSize(element: Element) {
  const text = element.textContent ?? ''
  let size = 0
  let inSpace = true
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    const isSpace = code === 32 || (code >= 9 && code <= 13) || code === 160
    if (!isSpace || !inSpace) size++
    inSpace = isSpace
  }
  return inSpace && size ? size - 1 : size
}
