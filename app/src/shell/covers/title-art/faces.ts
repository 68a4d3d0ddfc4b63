// Which typefaces letter a cover, by the letters that its words need. Few have those of every language, so a look has
// others to fall back on that come near its own.

import { font as fontOf } from '../classic/faces.ts'
import { QF_COVER_FONTS, spells } from '../cover-fonts.ts'
import { findGenre } from '../genres.ts'
import { isLook, LOOK_TEXTS, type LookId } from './look-table.ts'
import type { Part, Replaced, Words } from './record.ts'

/** These three have Greek letters as well. */
const SHARP = 'Noto Serif Display'
const NARROW = 'Sofia Sans Extra Condensed'
const ROUND = 'Comfortaa'

/** For titles whose letters none of a look's own typefaces has, best first. */
const INSTEAD: Record<LookId, readonly string[]> = {
  forged: ['Cormorant SC', 'Playfair Display', SHARP],
  chrome: ['Exo 2', 'Chakra Petch', 'Montserrat', ROUND],
  block: ['Oswald', 'Montserrat', NARROW],
  emblem: ['Playfair Display', 'Montserrat', SHARP],
  brush: ['Bangers', 'Russo One', 'Oswald', NARROW],
  script: ['Great Vibes', 'Dancing Script', 'Playfair Display', SHARP],
  mixed: ['Playfair Display', 'Montserrat', SHARP, NARROW],
  clean: ['Jost', 'Playfair Display', 'Montserrat', SHARP, ROUND],
  arched: ['Playfair Display', 'Russo One', SHARP],
  gothic: ['Cormorant SC', 'Playfair Display', SHARP],
  slant: ['Russo One', 'Oswald', NARROW],
  neon: ['Exo 2', 'Jost', 'Montserrat', ROUND],
  classic: ['Playfair Display', 'Cormorant Garamond', SHARP],
  playful: ['Montserrat', 'Russo One', 'Bungee', ROUND],
}

/** The edges of these looks swallow thin strokes. */
const STURDIER: Partial<Record<LookId, readonly string[]>> = {
  forged: ['Playfair Display', SHARP],
  gothic: ['Source Serif 4'],
  mixed: ['Russo One', 'Montserrat', 'Source Serif 4'],
}
const insteadIn = (look: LookId) => STURDIER[look] ?? INSTEAD[look]

const SERIFS = ['Cormorant SC', 'Playfair Display', 'Lora', 'Source Serif 4']
const OTHERS = ['Montserrat', 'Oswald', 'Josefin Sans', ROUND, 'Source Serif 4']

/** The typefaces that a look takes in a genre, best first. */
export function fontsFor(genre: string, look: string) {
  const own = isLook(look) ? findGenre(genre)?.fonts[look] : undefined
  const { title, author } = LOOK_TEXTS[isLook(look) ? look : 'classic'].fonts
  return { title: [...new Set([...(own ?? []), ...title])], author: [...author] }
}

/** All that the cover says. A look may set any of it in either typeface. */
export const saidBy = ({ title, subtitle, author, series, tagline, narrator }: Words) =>
  [title, subtitle, author, series, tagline, narrator].join(' ')

const instead = (wanted: string) => (fontOf(wanted)?.kind === 'serif' ? SERIFS : OTHERS)

/** Those that have the letters of the whole cover, or else of these words; all when there is no such typeface. */
function able(families: readonly string[], others: readonly string[], text: unknown, words: Words) {
  const has = (letters: string) => (family: string) => spells(family, letters)
  const own = String(text ?? '')
  for (const [among, letters] of [
    [families, saidBy(words)],
    [families, own],
    [others, own],
  ] as const) {
    const found = among.filter(has(letters))
    if (found.length) return found
  }
  return [...families]
}

/** Like `fontsFor`, for a cover's own words: never empty. */
export function fontsThatSpell(words: Words, look: string) {
  const { title, author } = fontsFor(String(words.genre || 'fantasy'), look)
  const others = [...insteadIn(isLook(look) ? look : 'classic'), 'Montserrat', 'Source Serif 4']
  // This look's own last one is thin as well.
  const sturdy = look === 'mixed' ? title.filter(family => family !== 'Playfair Display') : title
  const own = sturdy.some(family => spells(family, String(words.title))) ? title : sturdy
  const further = instead(author[0] ?? '')
  return {
    title: able(own, others, words.title || 'Untitled', words),
    // The title may take the only one of them.
    author: [
      ...able(author, further, words.author, words),
      ...further.filter(family => spells(family, String(words.author ?? ''))),
    ],
  }
}

/** Whether a look can set the title in a typeface of its own. */
export const hasOwnFace = (words: Words, look: string) =>
  fontsFor(String(words.genre || 'fantasy'), look).title.some(family => spells(family, String(words.title ?? '')))

/** For letters that few have, as those of Hausa and Twi: one of the same kind, or else any. */
function anyFace(wanted: string, text: string) {
  const found = QF_COVER_FONTS.filter(({ family }) => spells(family, text))
  return (found.find(({ kind }) => kind === fontOf(wanted)?.kind) ?? found[0])?.family
}

/** Gives each line one typeface that has all its letters; the lines of a title share theirs. Answers what it changed. */
export function setWhole(parts: Part[], look: LookId, textOf: (part: Part) => string): Replaced[] {
  const title = parts
    .filter(({ role }) => role === 'title')
    .map(textOf)
    .join(' ')
  return parts.flatMap(part => {
    const { role, font: wanted } = part
    const text = role === 'title' ? title : textOf(part)
    if (!text || spells(wanted, text)) return []
    const others = [...(role === 'title' ? insteadIn(look) : []), ...instead(wanted)]
    const font = others.find(family => spells(family, text)) ?? anyFace(wanted, text)
    if (!font) return []
    part.font = font
    return [{ role, wanted, font, text }]
  })
}
