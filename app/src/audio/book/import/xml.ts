const NAMED: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

/** Undoes XML's own five entities and its numeric character references. */
export const unescapeXml = (text: string) =>
  text.replace(/&(?:#x([\da-f]{1,6})|#(\d{1,7})|(amp|lt|gt|quot|apos));/gi, (whole, hex, decimal, name) => {
    if (name) return NAMED[name.toLowerCase()]
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    return code >= 1 && code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })

export const withoutComments = (text: string) => {
  let out = ''
  let from = 0
  for (let at = text.indexOf('<!--'); at >= 0; at = text.indexOf('<!--', from)) {
    out += text.slice(from, at)
    const end = text.indexOf('-->', at + 4)
    if (end < 0) return out + text.slice(at)
    from = end + 3
  }
  return out + text.slice(from)
}

/** The attributes of every start tag of a name, with or without a namespace prefix, escapes undone. */
export function tags(xml: string, name: string) {
  const tag = new RegExp(String.raw`<(?:[\w.-]+:)?${name}(?=[\s/>])([^<>]*)>`, 'gi')
  return [...xml.matchAll(tag)].map(({ 0: whole, 1: inner, index }) => ({
    attributes: new Map(
      [...inner.matchAll(/([\w:.-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g)].map(([, key, double, single]) => [
        key.toLowerCase(),
        unescapeXml(double ?? single),
      ]),
    ),
    end: index + whole.length,
  }))
}

/** The content of the first element of a name; `attributes` says whether its start tag may have any. */
export function contentOf(xml: string, name: string, attributes = true) {
  const start = new RegExp(`<${name}${attributes ? String.raw`(?:\s[^<>]*)?` : ''}>`, 'i').exec(xml)
  if (!start || start[0].endsWith('/>')) return null
  const from = start.index + start[0].length
  const end = xml.indexOf('</', from)
  return end < 0 ? null : xml.slice(from, end)
}
