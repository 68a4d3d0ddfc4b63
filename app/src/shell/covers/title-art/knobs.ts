// Fills the choices that a design leaves open, anew each time it is composed: so a stored design keeps working when its
// typefaces, its genre or its artwork change.

import { isRecord } from '../../../common/values.ts'
import { QF_COVER_FONTS } from '../cover-fonts.ts'
import { findGenre } from '../genres.ts'
import { isMetal } from './drawing/metals.ts'
import { fontsThatSpell } from './faces.ts'
import { isLook, LOOK_IDS, type LookId } from './look-table.ts'
import { calmZone } from './reading.ts'
import type { FilledKnobs, Knobs, Reading, TitleLine, Words } from './record.ts'
import { isZone } from './tables.ts'

export const isFamily = (value: unknown): value is string => QF_COVER_FONTS.some(font => font.family === value)

/** All looks, those that suit the genre first. */
export const looksFor = (genre: string): LookId[] => [...new Set([...(findGenre(genre)?.looks ?? []), ...LOOK_IDS])]

const letters = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '')

/** Line breaks count only when they spell the title. */
function cleanLines(value: unknown, title: string): TitleLine[] | undefined {
  if (!Array.isArray(value)) return
  const lines = value
    .map(line => (isRecord(line) ? { t: String(line.t ?? ''), small: !!line.small } : { t: line, small: false }))
    .flatMap(({ t, small }) => (typeof t === 'string' && t.trim() ? [{ t, small }] : []))
  const spelled = letters(lines.map(line => line.t).join(' ')) === letters(title)
  return lines.length > 0 && lines.length <= 7 && spelled ? lines : undefined
}

/** A new record; the given one stays as it is. */
export function fillKnobs(words: Words, an: Reading | null | undefined, knobs: Knobs | undefined): FilledKnobs {
  const { authorZone, metal, lines, ...given } = knobs ?? {}
  const genre = String(words.genre || 'fantasy')
  const look = isLook(given.look) ? given.look : looksFor(genre)[0]!
  const fonts = fontsThatSpell({ ...words, genre }, look)
  const titleFont = isFamily(given.titleFont) ? given.titleFont : (fonts.title.find(isFamily) ?? 'Cinzel')
  const mayLetter = (family: unknown): family is string => isFamily(family) && family !== titleFont
  const usual = an ? undefined : findGenre(genre)?.metal
  const chosen = isMetal(metal) ? metal : usual
  const kept = cleanLines(lines, String(words.title ?? ''))
  return {
    ...given,
    genre,
    look,
    zone: isZone(given.zone) ? given.zone : calmZone(an),
    titleFont,
    authorFont: mayLetter(given.authorFont) ? given.authorFont : (fonts.author.find(mayLetter) ?? 'Montserrat'),
    ...(authorZone === 'top' || authorZone === 'bottom' ? { authorZone } : {}),
    ...(chosen ? { metal: chosen } : {}),
    ...(kept ? { lines: kept } : {}),
  }
}
