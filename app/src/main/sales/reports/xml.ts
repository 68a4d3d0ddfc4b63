// The XML of a workbook's parts, read by scanning: no tree of a million cells is ever built.

const NAMED: Readonly<Record<string, string>> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" }

function character(code: number) {
  return code >= 1 && code <= 0x10ffff ? String.fromCodePoint(code) : ''
}

/** Decodes references, then the spreadsheet's own escapes (_x000D_). */
export function xmlText(text: string) {
  let plain = text
  if (plain.includes('&')) {
    plain = plain.replace(/&(?:(lt|gt|amp|quot|apos)|#(\d+)|#x([\da-f]+));/gi, (whole, name, decimal, hex) => {
      if (name) return NAMED[name] ?? whole
      return character(decimal ? Number(decimal) : Number.parseInt(hex, 16))
    })
  }
  if (!plain.includes('_x')) return plain
  return plain.replace(/_x([\da-f]{4})_/gi, (_, hex: string) =>
    Number.parseInt(hex, 16) === 13 ? '' : String.fromCharCode(Number.parseInt(hex, 16)),
  )
}

export interface Tag {
  /** Without its namespace prefix. */
  name: string
  /** `</name>` */
  closes: boolean
  /** `<name/>` */
  empty: boolean
  /** What stands between the name and the end of the tag. */
  rest: string
  /** Where the tag begins, and where what follows it does. */
  start: number
  end: number
}

const isNameEnd = (code: number) => code <= 32 || code === 47 || code === 62

/** The next tag from a place in the text; null when there is none. */
export function nextTag(xml: string, from: number): Tag | null {
  const start = xml.indexOf('<', from)
  const end = start === -1 ? -1 : xml.indexOf('>', start)
  if (end === -1) return null
  const closes = xml.charCodeAt(start + 1) === 47
  let name = start + (closes ? 2 : 1)
  let at = name
  while (!isNameEnd(xml.charCodeAt(at))) {
    if (xml.charCodeAt(at) === 58) name = at + 1
    at++
  }
  const empty = !closes && xml.charCodeAt(end - 1) === 47
  return { name: xml.slice(name, at), closes, empty, rest: xml.slice(at, empty ? end - 1 : end), start, end: end + 1 }
}

const isSpace = (code: number) => code === 32 || (code >= 9 && code <= 13)

/** An attribute's text as it is written; undefined when the tag lacks it. `:id` finds one of any prefix. */
export function attribute(rest: string, name: string) {
  const prefixed = name.startsWith(':')
  for (let at = rest.indexOf(name); at !== -1; at = rest.indexOf(name, at + 1)) {
    if (!prefixed && at > 0 && !isSpace(rest.charCodeAt(at - 1))) continue
    let value = at + name.length
    while (isSpace(rest.charCodeAt(value))) value++
    if (rest[value++] !== '=') continue
    while (isSpace(rest.charCodeAt(value))) value++
    const quote = rest[value]
    const end = quote === '"' || quote === "'" ? rest.indexOf(quote, value + 1) : -1
    if (end !== -1) return rest.slice(value + 1, end)
  }
  return undefined
}

/** Every element of a name, in order, with what it holds. Elements of one name don't hold each other. */
export function* elements(xml: string, name: string) {
  let open: Tag | null = null
  for (let tag = nextTag(xml, 0); tag; tag = nextTag(xml, tag.end)) {
    if (tag.name !== name) continue
    if (tag.closes) {
      if (open) yield { rest: open.rest, inside: xml.slice(open.end, tag.start) }
      open = null
    } else if (tag.empty) yield { rest: tag.rest, inside: '' }
    else open = tag
  }
}

/** The words of a string item, without its phonetic runs. */
export function stringOf(inside: string) {
  let words = ''
  let phonetic = false
  for (let tag = nextTag(inside, 0); tag; tag = nextTag(inside, tag.end)) {
    if (tag.name === 'rPh') phonetic = !tag.closes && !tag.empty
    if (tag.name !== 't' || tag.closes || tag.empty || phonetic) continue
    const end = inside.indexOf('<', tag.end)
    words += xmlText(inside.slice(tag.end, end === -1 ? inside.length : end))
  }
  return words
}
