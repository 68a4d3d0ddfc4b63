// Chapters headed by hand: no heading style, only a short line in bold.

import { ITEM_SIGN, unescapeXml } from './text.ts'

const LONGEST = 90
/** A heading's paragraph, with all that Word leaves in it. */
const LONGEST_PARAGRAPH = 10_000
const RUN = /<w:r(?: [^<>]*)?>(.*?)<\/w:r>/gs
const BOLD = /<w:b(?: w:val="(?:1|true|on)")?\s*\/>|<w:rStyle w:val="Strong"\/>/
const PIECE = /<w:t(?: [^<>]*)?>([^<]*)<\/w:t>|<w:(?:tab|br)\b[^<>]*>/g

/** The short lines that are set in bold from end to end. */
export function boldLines(document: string) {
  const lines = new Set<string>()
  for (const piece of document.split('</w:p>')) {
    const from = Math.max(piece.lastIndexOf('<w:p>'), piece.lastIndexOf('<w:p '))
    if (from < 0 || piece.length - from > LONGEST_PARAGRAPH || !BOLD.test(piece)) continue
    let line = ''
    let isBold = true
    for (const [, run] of piece.slice(from).matchAll(RUN)) {
      const text = [...run.matchAll(PIECE)].map(([, words = ' ']) => unescapeXml(words)).join('')
      if (text.trim() && !BOLD.test(run) && !text.startsWith(ITEM_SIGN)) isBold = false
      line += text
    }
    line = line.replace(/\s+/g, ' ').trim()
    if (isBold && line && line.length <= LONGEST) lines.add(line)
  }
  return lines
}

const TAGS = String.raw`(?:<w:instrText\b[^<>]*>[^<]*</w:instrText>|<(?!/w:p>|w:instrText\b)[^<>]*>){0,60}`
/**
 * The tab before a page number at a paragraph's end, as contents pages have it; tabs are folded to spaces later. Word
 * writes between the two which page it means.
 */
export const PAGE_TAB = new RegExp(String.raw`<w:(?:tab|ptab)\b[^<>]*>(?=${TAGS}\d{1,4}${TAGS}</w:p>)`, 'g')
