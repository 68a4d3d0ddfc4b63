/*
 * Builds e-books in memory from the shared story and returns them as zipped bytes. String helpers
 * write the repeated markup; the book builders list their files by path and hand them to one
 * packing step. The container leads to the package document, whose manifest gives files their ids
 * and whose spine puts those ids in reading order, so a renamed file must be changed in all these
 * places.
 */
import { strToU8, type Zippable, zipSync } from 'fflate'
import { STORY, xml } from './story.ts'

type Files = Record<string, string | Uint8Array>

function packed(files: Files) {
  // The format wants this entry first in the archive and uncompressed. Object keys keep the order
  // in which they are set, so it has to be there before the loop. A file called mimetype in the
  // argument would replace it, with the default compression.
  const zipped: Zippable = { mimetype: [strToU8('application/epub+zip'), { level: 0 }] }
  for (const [name, content] of Object.entries(files))
    zipped[name] = typeof content === 'string' ? strToU8(content) : content
  return zipSync(zipped)
}

const container = (path: string) =>
  `<?xml version="1.0"?><container version="1.0" xmlns="urn:oasis:names:tc:opendocument:xmlns:container"><rootfiles><rootfile full-path="${path}" media-type="application/oebps-package+xml"/></rootfiles></container>`
/**
 * Body and head are ready markup, so callers must escape any text themselves.
 */
const page = (body: string, head = '<title>Unknown</title>') =>
  `<?xml version='1.0' encoding='utf-8'?>\n<html xmlns="http://www.w3.org/1999/xhtml" lang="en">\n<head>${head}</head>\n<body class="calibre">\n${body}\n</body></html>`
/**
 * The kind goes straight after the tag's name, so it needs its own leading space, as in '
 * class="calibre3"'. A text that is exactly '* * *' becomes a rule.
 */
const paragraphs = (texts: readonly string[], kind = '') =>
  texts.map(text => (text === '* * *' ? '<hr/>' : `<p${kind}>${xml(text)}</p>`)).join('\n')
const item = (id: string, href: string, type = 'application/xhtml+xml', more = '') =>
  `<item id="${id}" href="${href}" media-type="${type}"${more}/>`

/** As a converter writes it: files cut by size in the middle of a chapter, and the older kind of contents list. */
export function converted() {
  const [one, two, three] = STORY.chapters
  // The line break is put in before escaping, so its bracket is escaped too and has to be turned
  // back: 'Chapter 1: The Ferry' ends as two lines. Ampersands stay escaped, but a less-than sign
  // in a title would come out raw.
  const chapter = (title: string, texts: readonly string[]) =>
    page(
      `<h2 class="calibre5" id="calibre_pb_1">${xml(title.replace(': ', '<br class="calibre2"/>')).replaceAll('&lt;', '<')}</h2>\n${paragraphs(texts, ' class="calibre3"')}`,
    )
  const names = ['titlepage.xhtml', ...[0, 1, 2, 3, 4].map(n => `index_split_00${n}.html`)]
  const point = (title: string, src: string, n: number) =>
    `<navPoint id="n${n}" playOrder="${n}"><navLabel><text>${xml(title)}</text></navLabel><content src="${src}"/></navPoint>`
  // Chapter two is cut after its first paragraph: file 002 has the heading, file 003 the rest
  // without one. Hence the contents list points to 001, 002 and 004. Its links share one fragment,
  // because each chapter's heading bears the same id in its own file.
  return packed({
    'META-INF/container.xml': container('content.opf'),
    'content.opf': `<?xml version='1.0' encoding='utf-8'?><package xmlns="http://www.idpf.org/2007/opf" version="2.0"><metadata xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:opf="http://www.idpf.org/2007/opf"><dc:creator opf:role="aut" opf:file-as="Ellison, Mara">${STORY.author}</dc:creator><dc:title>${STORY.title}</dc:title></metadata><manifest>${names.map((name, n) => item(`id${n}`, name)).join('')}${item('ncx', 'toc.ncx', 'application/x-dtbncx+xml')}</manifest><spine toc="ncx">${names.map((_, n) => `<itemref idref="id${n}"/>`).join('')}</spine></package>`,
    'toc.ncx': `<?xml version='1.0'?><ncx xmlns="http://www.daisy.org/z3986/2005/ncx/"><navMap>${[one, two, three].map(({ title }, n) => point(title, `index_split_00${[1, 2, 4][n]}.html#calibre_pb_1`, n + 1)).join('')}</navMap></ncx>`,
    'titlepage.xhtml': page('<div><svg viewBox="0 0 600 800"><image width="600" xlink:href="cover.jpeg"/></svg></div>'),
    'index_split_000.html': page(`<p>${STORY.title}</p><p>Copyright © 2024 ${STORY.author}. All rights reserved.</p>`),
    'index_split_001.html': chapter(one.title, one.paragraphs),
    'index_split_002.html': chapter(two.title, two.paragraphs.slice(0, 1)),
    'index_split_003.html': page(paragraphs(two.paragraphs.slice(1))),
    'index_split_004.html': chapter(three.title, three.paragraphs),
  })
}

/** As made by hand: odd names and quotes, landmarks, a missing file, contents among the pages, a note in the text. */
export function handMade(extra: Files = {}) {
  const [one, two, three] = STORY.chapters
  const links = STORY.chapters.map(
    ({ title }, n) => `<li><a href="../text/chapter%20${n + 1}.xhtml">${xml(title)}</a></li>`,
  )
  // The self-closed title and script are complete in XHTML, but an HTML parser ignores the slash
  // and would swallow the rest of the page as the title's text.
  const chapter = ({ title, paragraphs: texts }: typeof one) =>
    page(`<section><h1>${xml(title)}</h1>\n${paragraphs(texts)}</section>`, '<title/><script src="x.js"/>')
  // The spine names an id without a manifest item, an item without a file, the contents page, and
  // c1 twice. Links write %20 where the archive's names have a space. The note's mark follows
  // 'gone.', the end of chapter one. Extra files are spread last, so they replace built ones of
  // the same name.
  return packed({
    'META-INF/container.xml': container('OEBPS/book.opf').replaceAll('"', "'"),
    'OEBPS/book.opf': `<package version="3.0" xmlns="http://www.idpf.org/2007/opf"><metadata xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:title id="t">${STORY.title}</dc:title><dc:creator>${STORY.author}</dc:creator></metadata>
<manifest><!-- <item id="old" href="text/old.xhtml" media-type="application/xhtml+xml"/> -->
${item('toc', 'nav/toc.xhtml', 'application/xhtml+xml', ' properties="nav"')}${item('c1', 'text/chapter%201.xhtml')}${item('c2', 'text/chapter%202.xhtml')}${item('c3', './text/../text/chapter%203.xhtml')}${item('gone', 'text/gone.xhtml')}${item('ded', 'text/dedication.xhtml')}</manifest>
<spine><itemref idref='ded'/><itemref idref="toc"/><itemref idref="c1"/><itemref idref="gone"/><itemref idref="nowhere"/><itemref idref="c2"/><itemref idref="c3"/><itemref idref="c1"/></spine></package>`,
    'OEBPS/nav/toc.xhtml': page(
      `<nav epub:type="landmarks"><ol><li><a epub:type="bodymatter" href="../text/chapter%201.xhtml">Start of Content</a></li></ol></nav><nav epub:type="toc" id="toc"><h1>Contents</h1><ol>${links.join('')}</ol></nav>`,
    ),
    'OEBPS/text/dedication.xhtml': page('<p>For my brother.</p>'),
    'OEBPS/text/chapter 1.xhtml': chapter(one).replace('gone.</p>', 'gone.<sup><a href="#n1">1</a></sup></p>'),
    'OEBPS/text/chapter 2.xhtml': chapter(two),
    'OEBPS/text/chapter 3.xhtml': chapter(three),
    ...extra,
  })
}

/** An e-book of the given pages, each a file's name without its ending and its body, without any contents list. */
export function pages(bodies: Record<string, string>, extra: Files = {}) {
  // The names serve as ids and file names, unescaped, and their order is the reading order.
  // JavaScript puts whole-number keys first, so b, 2, 1 would be read as 1, 2, b.
  const names = Object.keys(bodies)
  const files = Object.fromEntries(names.map(name => [`${name}.html`, page(bodies[name])]))
  return packed({
    'META-INF/container.xml': container('book.opf'),
    'book.opf': `<package><metadata><dc:title>${STORY.title}</dc:title><dc:creator>${STORY.author}</dc:creator></metadata><manifest>${names.map(name => item(name, `${name}.html`)).join('')}</manifest><spine>${names.map(name => `<itemref idref="${name}"/>`).join('')}</spine></package>`,
    ...files,
    ...extra,
  })
}

/** The whole book in one file. */
export const oneFile = () =>
  pages({
    all: STORY.chapters.map(({ title, paragraphs: texts }) => `<h1>${xml(title)}</h1>${paragraphs(texts)}`).join('\n'),
  })

/** An `encryption.xml` that names files and how they are encrypted. */
export const encryption = (entries: [algorithm: string, path: string][]) =>
  `<encryption xmlns="urn:oasis:names:tc:opendocument:xmlns:container" xmlns:enc="http://www.w3.org/2001/04/xmlenc#">${entries
    .map(
      ([algorithm, path]) =>
        `<enc:EncryptedData><enc:EncryptionMethod Algorithm="${algorithm}"/><enc:CipherData><enc:CipherReference URI="${path}"/></enc:CipherData></enc:EncryptedData>`,
    )
    .join('')}</encryption>`
