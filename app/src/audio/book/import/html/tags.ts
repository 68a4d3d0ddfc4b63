// Finds the tags of a page where the HTML standard has them: quotes count only round an attribute's value, and a sign
// that opens no tag is text.

/** A tag as it stands in the markup, or a comment or declaration, whose name is '!'. */
export interface Tag {
  /** In small letters. */
  name: string
  isEnd: boolean
  start: number
  end: number
  attributes: number
  /** The tag with its attributes' names in small letters, where some are not: to HTML they are the same. */
  written?: string
}

const [SLASH, EQUALS, CLOSE] = [...'/=>'].map(sign => sign.charCodeAt(0))
const isSpace = (code: number) => code === 32 || (code >= 9 && code <= 13)
const isLetter = (code: number) => (code | 32) >= 97 && (code | 32) <= 122
const isCapital = (code: number) => code >= 65 && code <= 90

function afterSpaces(markup: string, from: number) {
  let at = from
  while (isSpace(markup.charCodeAt(at))) at++
  return at
}

/** The place after an attribute's value; `from` is that after its name. One without a value ends where its name does. */
function afterValue(markup: string, from: number) {
  const equals = afterSpaces(markup, from)
  if (markup.charCodeAt(equals) !== EQUALS) return from
  let at = afterSpaces(markup, equals + 1)
  const quote = markup[at]
  if (quote === '"' || quote === "'") return markup.indexOf(quote, at + 1) + 1 || Infinity
  while (at < markup.length && !isSpace(markup.charCodeAt(at)) && markup.charCodeAt(at) !== CLOSE) at++
  return at
}

/** The tag whose name begins at `nameAt`. */
function tagAt(markup: string, start: number, nameAt: number): Tag {
  let at = nameAt
  const isNameEnd = (code: number) => isSpace(code) || code === SLASH || code === CLOSE
  while (!isNameEnd(markup.charCodeAt(at))) at++
  const name = markup.slice(nameAt, at).toLowerCase()
  const isEnd = nameAt > start + 1
  let attributes = 0
  let copied = start
  let written = ''
  while (at < markup.length && markup.charCodeAt(at) !== CLOSE) {
    if (isNameEnd(markup.charCodeAt(at))) {
      at++
      continue
    }
    const from = at++
    let hasCapitals = isCapital(markup.charCodeAt(from))
    for (let code = markup.charCodeAt(at); at < markup.length && !isNameEnd(code) && code !== EQUALS; ) {
      hasCapitals ||= isCapital(code)
      code = markup.charCodeAt(++at)
    }
    attributes++
    if (hasCapitals) {
      written += markup.slice(copied, from) + markup.slice(from, at).toLowerCase()
      copied = at
    }
    at = afterValue(markup, at)
  }
  // A quote that never closes would hide the rest of the page: the tag ends at its first sign that could end it.
  if (at >= markup.length) {
    const end = markup.indexOf('>', nameAt) + 1
    return { name, isEnd, start, end, attributes, written: `<${isEnd ? '/' : ''}${name}>` }
  }
  const end = at + 1
  return { name, isEnd, start, end, attributes, ...(written && { written: written + markup.slice(copied, end) }) }
}

/** The first tag or comment from a place on; null when no more ends. `last` is the place of the markup's last ">". */
export function nextTag(markup: string, from: number, last: number): Tag | null {
  for (let start = markup.indexOf('<', from); start >= 0 && start < last; start = markup.indexOf('<', start + 1)) {
    const code = markup.charCodeAt(start + 1)
    if (isLetter(code)) return tagAt(markup, start, start + 1)
    if (code === SLASH && isLetter(markup.charCodeAt(start + 2))) return tagAt(markup, start, start + 2)
    const isComment = markup.startsWith('<!--', start)
    if (!isComment && !/[!?/]/.test(markup[start + 1])) continue
    const end = isComment ? markup.indexOf('-->', start + 4) + 3 : markup.indexOf('>', start) + 1
    return { name: '!', isEnd: false, start, end: end > 2 ? end : markup.length, attributes: 0 }
  }
  return null
}
