/** "1 chapter", "1,200 chapters". */
export const plural = (count: number, one: string, many = `${one}s`) =>
  `${count.toLocaleString('en-GB')} ${count === 1 ? one : many}`

/** What two settings of a title share: in capitals it may lack its accents, and ß is SS. */
export const lettersOf = (text: string) =>
  text
    .normalize('NFKD')
    .toLowerCase()
    .replaceAll('ß', 'ss')
    .replace(/[^\p{L}\p{N}]+/gu, '')

/** The text as a pattern that matches just itself, also under the `u` flag; not for use inside `[…]`. */
export const escapePattern = (text: string) => text.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&')

/** One sign for a line's end. Word hands out a soft return as a vertical tab, other programs as a sign of its own. */
export const withLineFeeds = (text: string) => text.replace(/\r\n?|[\v\u2028]/g, '\n')

const NOT_XML =
  /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]|[\ud800-\udbff](?![\udc00-\udfff])|(?<![\ud800-\udbff])[\udc00-\udfff]/g
const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/** Without the characters that no XML file may hold. */
export const fitForXml = (text: string) => text.replace(NOT_XML, '')

/** Safe between tags and inside an attribute's double quotes, in XML and HTML. */
export const escapeXml = (text: string) => fitForXml(text).replace(/[&<>"]/g, sign => ENTITIES[sign])
