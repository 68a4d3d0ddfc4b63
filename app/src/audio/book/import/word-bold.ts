// Chapters headed by hand: no heading style, only a short line in bold.

import { ITEM_SIGN, unescapeXml } from './text.ts'

const LONGEST = 90
/** A heading's paragraph, with all that Word leaves in it. */
const LONGEST_PARAGRAPH = 10_000
const RUN = /<w:r(?: [^<>]*)?>(.*?)<\/w:r>/gs
const BOLD = /<w:b(?: w:val="(?:1|true|on)")?\s*\/>|<w:rStyle w:val="Strong"\/>/
const PIECE = /<w:t(?: [^<>]*)?>([^<]*)<\/w:t>|<w:(?:tab|br)\b[^<>]*>/g

/** A paragraph's line where it is short and set in bold from end to end; else ''. What stands before its start is no part of it. */
export function boldLine(piece: string) {
  const from = Math.max(piece.lastIndexOf('<w:p>'), piece.lastIndexOf('<w:p '))
  if (from < 0 || piece.length - from > LONGEST_PARAGRAPH || !BOLD.test(piece)) return ''
  let line = ''
  for (const [, run] of piece.slice(from).matchAll(RUN)) {
    const text = [...run.matchAll(PIECE)].map(([, words = ' ']) => unescapeXml(words)).join('')
    if (text.trim() && !BOLD.test(run) && !text.startsWith(ITEM_SIGN)) return ''
    line += text
  }
  line = line.replace(/\s+/g, ' ').trim()
  return line.length <= LONGEST ? line : ''
}

/** The short lines that are set in bold from end to end. */
export const boldLines = (document: string) => new Set(document.split('</w:p>').map(boldLine).filter(Boolean))

const TAGS = String.raw`(?:<w:instrText\b[^<>]*>[^<]*</w:instrText>|<(?!/w:p>|w:instrText\b)[^<>]*>){0,60}`
/**
 * The tab before a page number at a paragraph's end, as contents pages have it; tabs are folded to spaces later. Word
 * writes between the two which page it means.
 */
export const PAGE_TAB = new RegExp(String.raw`<w:(?:tab|ptab)\b[^<>]*>(?=${TAGS}\p{Nd}{1,4}${TAGS}</w:p>)`, 'gu')
