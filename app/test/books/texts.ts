/*
 * Writes the story in formats that are a single file: plain text, Markdown, HTML, FictionBook and
 * RTF. The web page comes back as Windows-1252 bytes, the other books as strings. One table of
 * signs and codes, filled when the module loads, serves both the web page and the RTF builders,
 * which write its bytes as hex escapes.
 */
import { STORY, wrapped, xml } from './story.ts'

/**
 * Signs and codes are matched by place, so both lists must keep the same length and order. A sign
 * above U+00FF has to be in this table: otherwise its character code is used, and Uint8Array keeps
 * just the low eight bits of that.
 */
const HIGH = new Map([...'€‚ƒ„…†‡ˆ‰Š‹Œ'].map((sign, n) => [sign, '80 82 83 84 85 86 87 88 89 8a 8b 8c'.split(' ')[n]]))
for (const [sign, code] of Object.entries({
  '‘': '91',
  '’': '92',
  '“': '93',
  '”': '94',
  '•': '95',
  '–': '96',
  '—': '97',
}))
  HIGH.set(sign, code)

/** Text in Windows-1252. */
export const latin = (text: string) =>
  Uint8Array.from([...text].map(sign => (HIGH.has(sign) ? Number.parseInt(HIGH.get(sign)!, 16) : sign.charCodeAt(0))))

const ROMAN = ['I', 'II', 'III']
const name = (title: string) => title.replace(/^Chapter \d: /, '')

/** An e-text of an old book: licence at both ends, contents, hard-wrapped lines, a heading inside a picture's caption. */
export function gutenberg() {
  const chapters = STORY.chapters.map(({ title, paragraphs }, n) => {
    const heading = `CHAPTER ${ROMAN[n]}.\n${name(title)}`
    // Chapter two has its heading inside the caption's brackets, on one line and with a colon,
    // while the others read 'CHAPTER I.' with the name on the next line.
    const above = n === 1 ? `[Illustration: _The estuary at dawn._\n\nCHAPTER II: Salt\n]` : heading
    const story = paragraphs.map(text => (text === '* * *' ? '       *       *       *' : wrapped(text).join('\n')))
    // These swaps come after the wrapping, so a line can run a little past 70 characters, and
    // 'never hurry' is found just because both words fall on one line.
    return `${above}\n\n\n${story.join('\n\n').replace('never hurry', '_never_ hurry').replaceAll('—', '--')}`
  })
  // The pieces above use bare line feeds; the call at the end turns them all into CRLF at once.
  // The closing terms have a chapter heading of their own, after the END line.
  return `\ufeffThe Project Gutenberg eBook of The Salt Road

This ebook is for the use of anyone anywhere at no cost.

Title: ${STORY.title}

Author: ${STORY.author}

*** START OF THE PROJECT GUTENBERG EBOOK THE SALT ROAD ***

Produced by a few volunteers

THE SALT ROAD

by ${STORY.author}


CONTENTS

${STORY.chapters.map(({ title }, n) => `CHAPTER ${ROMAN[n]}. ${name(title)}`).join('\n')}


${chapters.join('\n\n\n\n')}

*** END OF THE PROJECT GUTENBERG EBOOK THE SALT ROAD ***

CHAPTER 1. GENERAL TERMS OF USE

Updated editions will replace the previous one.
`.replaceAll('\n', '\r\n')
}

/** A text typed in a plain editor. */
export const typed = () =>
  STORY.chapters.map(({ title, paragraphs }) => [title, ...paragraphs].join('\n\n')).join('\n\n\n')

/**
 * The heading inside the comment is no chapter. Chapter two is underlined with dashes, while the
 * others have hashes on both sides.
 */
export const markdown = () => `---
title: "${STORY.title}"
author: [${STORY.author}, An Editor]
---
<!-- draft 3
## Chapter 0: Cut -->
${STORY.chapters
  .map(({ title, paragraphs }, n) => {
    const heading = n === 1 ? `${title}\n------` : `## ${title} ##`
    return `${heading}\n\n${paragraphs.map(text => (text === '* * *' ? '* * *' : text.replace('least', '*least*'))).join('\n\n')}`
  })
  .join('\n\n')}
`

/** A page as a word processor saves it for the web, in the old encoding. */
export const webPage = () =>
  latin(`<html>
<head>
<meta http-equiv=Content-Type content="text/html; charset=windows-1252">
<title>${STORY.title}</title>
<style>p.MsoNormal {margin:0}</style>
</head>
<body lang=EN-GB>
<div class=WordSection1>
${STORY.chapters
  .map(
    ({ title, paragraphs }) =>
      `<h1>${title.replace(': ', ':<br>\n')}</h1>\n${paragraphs.map(text => `<p class=MsoNormal>${xml(text).replace('least', '<i>least</i>')}</p>`).join('\n<p class=MsoNormal>&nbsp;</p>\n')}`,
  )
  .join('\n')}
</div></body></html>`)

/**
 * Each title is split at its colon into two paragraphs, 'Chapter 1:' and 'The Ferry'.
 */
export const fictionBook = () => `<?xml version="1.0" encoding="utf-8"?>
<FictionBook xmlns="http://www.gribuser.ru/xml/fictionbook/2.0" xmlns:l="http://www.w3.org/1999/xlink">
<description><title-info><author><first-name>Mara</first-name></author><book-title>${STORY.title}</book-title><annotation><p>A river, a sack, a song.</p></annotation></title-info></description>
<body><title><p>${STORY.author}</p><p>${STORY.title}</p></title>
${STORY.chapters
  .map(({ title, paragraphs }) => {
    const [number, words] = title.split(': ')
    return `<section><title><p>${number}:</p><p>${words}</p></title><empty-line/>${paragraphs.map(text => (text === '* * *' ? '<subtitle>* * *</subtitle>' : `<p>${xml(text)}</p>`)).join('')}</section>`
  })
  .join('\n')}</body>
<body name="notes"><title><p>Notes</p></title><section id="n1"><p>Never read.</p></section></body>
<binary id="cover.jpg" content-type="image/jpeg">/9j/4AAQSkZJRg==</binary></FictionBook>`

/**
 * The bytes are spread into a plain array first, because a Uint8Array's own map would turn the
 * strings back into numbers. So é becomes \'e9. Backslashes and braces are not escaped, so the
 * text must hold none.
 */
const hex = (text: string) =>
  [...latin(text)].map(byte => (byte > 127 ? `\\'${byte.toString(16)}` : String.fromCharCode(byte))).join('')

/** As TextEdit saves it: each paragraph ends in a backslash at the line's end. */
export const textEdit = () => `{\\rtf1\\ansi\\ansicpg1252\\cocoartf2639
\\cocoatextscaling0\\cocoaplatform0{\\fonttbl\\f0\\froman\\fcharset0 Times-Roman;}
{\\colortbl;\\red255\\green255\\blue255;}
{\\*\\expandedcolortbl;;}
\\pard\\tx566\\pardirnatural\\partightenfactor0

\\f0\\fs24 \\cf0 ${STORY.chapters.map(({ title, paragraphs }) => [title, ...paragraphs].map(hex).join('\\\n\\\n')).join('\\\n\\\n')}}`

/** As Word saves it: Unicode escapes with their fallbacks, a picture, a page header, a note and a link. */
export function wordRtf() {
  const escaped = (text: string) =>
    text.replace(/[^ -~]/g, sign => `\\u${sign.charCodeAt(0)}\\'${latin(sign)[0].toString(16)}`)
  // RTF ignores the raw line break; \par is what ends the paragraph. Titles pass through here too,
  // so no style sets them apart.
  const paragraph = (text: string) =>
    `\\pard\\plain \\ltrpar\\ql \\li0\\fi720 {\\rtlch\\fcs1 \\af0 \\ltrch\\fcs0 \\insrsid1 ${escaped(text)}}{\\insrsid2 \r\n\\par }`
  const body = STORY.chapters.flatMap(({ title, paragraphs }) => [title, ...paragraphs].map(paragraph))
  return `{\\rtf1\\adeflang1025\\ansi\\ansicpg1252\\uc1\\deff0{\\fonttbl{\\f0\\froman Times New Roman;}}{\\stylesheet{\\ql Normal;}}{\\info{\\title Draft}{\\author Someone}}
{\\header \\pard ${STORY.title}\\par}{\\*\\generator Riched20;}${body.join('\r\n')}{\\*\\shppict{\\pict\\pngblip 89504e470d0a1a0a}}{\\nonshppict{\\pict 0102}}}`
}
