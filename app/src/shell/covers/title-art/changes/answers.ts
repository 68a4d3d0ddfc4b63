// The writer's answers, read strictly: known looks, typefaces and metals only. With nothing usable left the work goes on
// without the writer, from the genre's own looks.

import { objectInAnswer } from '../../../../common/files/json.ts'
import { clamp, isRecord } from '../../../../common/values.ts'
import { QF_COVER_FONTS, thatSpell } from '../../cover-fonts.ts'
import { isMetal } from '../drawing/metals.ts'
import { fontsThatSpell, hasOwnFace, saidBy } from '../faces.ts'
import { looksFor } from '../knobs.ts'
import { isLook } from '../look-table.ts'
import { num } from '../numbers.ts'
import { calmZone } from '../reading.ts'
import type { Knobs, Op, Reading, TitleLine, Words } from '../record.ts'
import type { Loose } from '../style.ts'
import { isZone } from '../tables.ts'

function familyOf(value: unknown, families: readonly string[]) {
  const name = String(value ?? '')
    .trim()
    .toLowerCase()
  return families.find(family => family.toLowerCase() === name)
}

/** At most 6 designs, each in another look; still to be filled. */
export function readDesigns(answer: unknown, words: Words): Knobs[] {
  const families = thatSpell(
    saidBy(words),
    QF_COVER_FONTS.map(font => font.family),
  )
  const object = objectInAnswer(answer)
  const given = Array.isArray(object?.designs) ? object.designs : object?.look ? [object] : []
  const taken = new Map<string, Knobs>()
  for (const design of given.slice(0, 6)) {
    if (!isRecord(design)) continue
    const look = String(design.look ?? '')
      .trim()
      .toLowerCase()
    if (!isLook(look) || taken.has(look)) continue
    const titleFont = familyOf(design.titleFont, families)
    const authorFont = familyOf(design.authorFont, families)
    const metal = String(design.metal ?? '').toLowerCase()
    const knobs: Knobs = { look }
    if (titleFont) knobs.titleFont = titleFont
    if (authorFont && authorFont !== titleFont) knobs.authorFont = authorFont
    if (isMetal(metal)) knobs.metal = metal
    if (isZone(design.zone)) knobs.zone = design.zone
    // Whether they spell the title is checked when the choices are filled.
    if (Array.isArray(design.lines)) knobs.lines = design.lines as TitleLine[]
    for (const key of ['glow', 'texture'] as const) {
      const n = num(design[key], Number.NaN)
      if (!Number.isNaN(n)) knobs[key] = clamp(n, 0, 1)
    }
    if (design.why) knobs.why = String(design.why).slice(0, 200)
    taken.set(look, knobs)
  }
  return [...taken.values()]
}

/** Designs without the writer: the genre's looks in order, the next ones with each turn. */
export function presetKnobs(words: Words, an: Reading | null | undefined, count = 3, turn = 0): Knobs[] {
  const genre = words.genre || 'fantasy'
  // A look lives by its typefaces: those that have the title's letters come first.
  const has = (look: string) => hasOwnFace({ ...words, genre }, look)
  const looks = looksFor(genre).toSorted((a, b) => Number(has(b)) - Number(has(a)))
  const n = count || 3
  return Array.from({ length: n }, (_, i) => {
    const look = looks[(turn * n + i) % looks.length]!
    const { title, author } = fontsThatSpell({ ...words, genre }, look)
    const titleFont = title[Math.floor((turn + i) / looks.length) % title.length]!
    return { look, titleFont, authorFont: author.find(font => font !== titleFont) ?? 'Montserrat', zone: calmZone(an) }
  })
}

function knobsOp({ look, zone, lines, metal }: Loose): Op[] {
  const knobs = {
    ...(isLook(look) ? { look } : {}),
    ...(isZone(zone) ? { zone } : {}),
    ...(Array.isArray(lines) ? { lines } : {}),
    ...(isMetal(metal) ? { metal } : {}),
  }
  return Object.keys(knobs).length ? [{ knobs }] : []
}

/** A change on both covers; the values inside are checked when it is carried out. */
export function readChange(answer: unknown): { say: string; ops: Op[] } {
  const object = objectInAnswer(answer)
  const given = Array.isArray(object?.ops) ? object.ops : []
  const ops = given.slice(0, 20).flatMap((op): Op[] => {
    if (!isRecord(op)) return []
    return [
      ...(isRecord(op.knobs) ? knobsOp(op.knobs) : []),
      ...(isRecord(op.layer) ? [{ layer: op.layer }] : []),
      ...(isRecord(op.scrim) ? [{ scrim: op.scrim }] : []),
      ...(op.to && isRecord(op.set) ? [{ to: String(op.to).slice(0, 40), set: op.set }] : []),
    ]
  })
  return { say: String(object?.say ?? '').slice(0, 300), ops }
}
