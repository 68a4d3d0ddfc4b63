/*
 * Builds two Word documents in memory as zipped bytes, with the story's chapters as styled
 * paragraphs. Each builder writes paragraphs in its own manner and hands properties, styles, body
 * and footnotes to a shared function, which adds the fixed parts and zips them. Those four strings
 * go in as raw XML, so text must be escaped before.
 */
import { strToU8, zipSync } from 'fflate'
import { STORY, xml } from './story.ts'

const HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\r\n'
const MAIN = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
const REL = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml'

function archive(parts: Record<string, string>) {
  return zipSync(Object.fromEntries(Object.entries(parts).map(([name, text]) => [name, strToU8(text)])))
}

/**
 * The footnotes may be empty: their part is still written, with the separator, so the relationship
 * and the content type that name it hold good.
 */
function packaged(core: string, styles: string, body: string, footnotes: string) {
  const part = (name: string, type: string) =>
    `<Override PartName="/word/${name}.xml" ContentType="${TYPE}.${type}+xml"/>`
  // Targets count from the folder that holds _rels, so 'styles.xml' means word/styles.xml, while
  // the top one has to say word/document.xml.
  return archive({
    '[Content_Types].xml': `${HEAD}<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/>${part('document', 'document.main')}${part('styles', 'styles')}${part('footnotes', 'footnotes')}</Types>`,
    '_rels/.rels': `${HEAD}<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="${REL}/officeDocument" Target="word/document.xml"/></Relationships>`,
    'docProps/core.xml': `${HEAD}<cp:coreProperties xmlns:cp="http://schemas.openxmlformats.org/package/2006/metadata/core-properties" xmlns:dc="http://purl.org/dc/elements/1.1/">${core}</cp:coreProperties>`,
    'word/_rels/document.xml.rels': `${HEAD}<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="${REL}/styles" Target="styles.xml"/><Relationship Id="rId2" Type="${REL}/footnotes" Target="footnotes.xml"/></Relationships>`,
    'word/styles.xml': `${HEAD}<w:styles ${MAIN}>${styles}</w:styles>`,
    'word/footnotes.xml': `${HEAD}<w:footnotes ${MAIN}><w:footnote w:type="separator" w:id="-1"><w:p><w:r><w:separator/></w:r></w:p></w:footnote>${footnotes}</w:footnotes>`,
    'word/document.xml': `${HEAD}<w:document ${MAIN}><w:body>${body}<w:sectPr><w:pgSz w:w="12240" w:h="15840"/></w:sectPr></w:body></w:document>`,
  })
}

/**
 * Paragraphs refer to the id, not the name. The size is in half-points, so 32 is 16 points, and it
 * is the same for all styles here: it does not tell a heading from text.
 */
const style = (id: string, name: string) =>
  `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${name}"/><w:rPr><w:sz w:val="32"/></w:rPr></w:style>`

/** As Word saves it after some editing: words cut into runs, a contents list, a deleted sentence and a footnote. */
export function fromWord() {
  const font = '<w:rPr><w:rFonts w:ascii="Garamond" w:hAnsi="Garamond"/><w:lang w:val="en-GB"/></w:rPr>'
  const run = (text: string) => `<w:r w:rsidRPr="00A73C11">${font}<w:t xml:space="preserve">${xml(text)}</w:t></w:r>`
  const paragraph = (inner: string, id = '') =>
    `<w:p w14:paraId="3F2A" w:rsidR="00A73C11" w:rsidRDefault="00B41F02"><w:pPr>${id && `<w:pStyle w:val="${id}"/>`}${font}</w:pPr>${inner}</w:p>`
  // Each chapter gives its heading, its paragraphs and an empty paragraph, in that order. So
  // body[1] is the first paragraph of chapter one, on which the edit below relies.
  const body = STORY.chapters.flatMap(({ title, paragraphs }) => [
    paragraph(`<w:bookmarkStart w:id="0" w:name="_Toc1"/>${run(title)}<w:bookmarkEnd w:id="0"/>`, 'Heading1'),
    ...paragraphs.map(text => {
      // Cuts at the first space from the middle on, and the space goes to the second run, where
      // xml:space keeps it: '* * *' is cut at 3 into '* *' and ' *'. Without such a space the
      // result is -1, which cuts before the last character, so no text is lost.
      const half = text.indexOf(' ', text.length / 2)
      return paragraph(`${run(text.slice(0, half))}<w:proofErr w:type="spellStart"/>${run(text.slice(half))}`)
    }),
    paragraph(''),
  ])
  const deleted =
    '<w:del w:id="7" w:author="M"><w:r><w:delText>A sentence she thought better of.</w:delText></w:r></w:del>'
  const note = `<w:r><w:rPr><w:rStyle w:val="FootnoteReference"/></w:rPr><w:footnoteReference w:id="1"/></w:r>`
  // Puts the deleted sentence and the note's mark inside the paragraph, before its closing tag.
  body[1] = body[1].replace(/<\/w:p>$/, `${deleted}${note}</w:p>`)
  // A line holds the title, a tab and a page number from 3 up. Its words repeat a heading's, so
  // the style is what marks it as contents.
  const contents = STORY.chapters.map(({ title }, n) =>
    paragraph(`${run(title)}<w:r><w:tab/></w:r>${run(`${n + 3}`)}`, 'TOC1'),
  )
  // The w14 prefix is not declared in the root elements, so its attribute is taken out again here,
  // from the body and from the footnote; left in, it would break the XML's namespaces.
  return packaged(
    `<dc:title>${STORY.title}</dc:title><dc:creator>${STORY.author}</dc:creator>`,
    style('Title', 'Title') +
      style('Heading1', 'heading 1') +
      style('TOC1', 'toc 1') +
      style('FootnoteText', 'footnote text'),
    [paragraph(run(STORY.title), 'Title'), paragraph(run(`by ${STORY.author}`)), ...contents, ...body]
      .join('')
      .replaceAll(' w14:paraId="3F2A"', ''),
    `<w:footnote w:id="1">${paragraph(`<w:r><w:footnoteRef/></w:r>${run(' The ferry ran until 1931.')}`, 'FootnoteText').replace(' w14:paraId="3F2A"', '')}</w:footnote>`,
  )
}

/** As LibreOffice saves it, with nobody's name in its properties. */
export function fromLibreOffice() {
  const paragraph = (text: string, id: string) =>
    `<w:p><w:pPr><w:pStyle w:val="${id}"/><w:bidi w:val="0"/><w:rPr></w:rPr></w:pPr><w:r><w:rPr></w:rPr><w:t>${xml(text)}</w:t></w:r></w:p>`
  const body = STORY.chapters.flatMap(({ title, paragraphs }) => [
    paragraph(title, 'Heading1'),
    ...paragraphs.map(text => paragraph(text, 'BodyText')),
  ])
  // The title is empty, and the body holds just the chapters, so neither the book's title nor its
  // author can be found in this document.
  return packaged(
    '<dc:title></dc:title><dc:creator>Microsoft Office User</dc:creator>',
    style('Heading1', 'Heading 1') + style('BodyText', 'Body Text'),
    body.join(''),
    '',
  )
}
