// Letter outlines for cover lettering: one line of words in one of the cover typefaces becomes vector paths, kerned and
// with its ligatures. The page scales, bends and paints them.

import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import * as fontkit from 'fontkit'
import { ownFile } from '../../common/places.ts'
import { clamp } from '../../common/values.ts'
import {
  type CoverFont,
  type FaceStyle,
  fontFile,
  QF_COVER_FONTS,
  SUBSETS,
  spells,
} from '../../shell/covers/cover-fonts.ts'
import { outline } from './glyph-path.ts'

export interface ShapeRequest {
  family: string
  weight: number
  italic: boolean
  text: string
  /** Pixels. */
  size: number
  /** Extra room after every letter, as a fraction of the size. */
  tracking: number
}

/** Pixels at the asked size. */
export interface Glyph {
  /** Path data about the letter's own origin: baseline at 0, y downwards, only M, L, Q, C and Z. */
  d: string
  x: number
  w: number
}

export interface GlyphShape {
  /** The typeface that was used. */
  family: string
  glyphs: Glyph[]
  width: number
  ascent: number
  descent: number
  cap: number
  xh: number
  /** Letters that no file of the typeface draws; they are left out of the line. */
  missing?: string
  /** Those of them that no other cover typeface draws either. */
  nowhere?: string
}

const FALLBACK = 'Montserrat'
/** Such as the mark that gives a heart its colour: nothing is missing without it. */
const UNSEEN = /\p{Default_Ignorable_Code_Point}/u
/** A letter and the marks that follow it. */
const MARKED = /\P{M}?\p{M}+|\P{M}/gu
/** Between a letter and a mark that its font doesn't place, in letter sizes. */
const AIR = 0.05
const MAX_CACHE = 3000
const MAX_REQUESTS = 200
const MAX_TEXT = 400

const r1 = (n: number) => Math.round(n * 10) / 10 || 0
const number = (value: unknown, otherwise: number) => {
  const n = typeof value === 'string' && !value.trim() ? Number.NaN : Number(value)
  return value !== null && Number.isFinite(n) ? n : otherwise
}

const nearest = (weights: readonly number[], wanted: number) =>
  weights.reduce((best, weight) => (Math.abs(weight - wanted) < Math.abs(best - wanted) ? weight : best))

/** Some typefaces state a cap height far below the capitals they draw; lettering is sized by it, so the letter wins. */
function capHeight(font: fontkit.Font) {
  const drawn = font.glyphForCodePoint(0x48).bbox.maxY
  return font.capHeight && drawn > 1.25 * font.capHeight ? drawn : font.capHeight
}

/** Moves a mark that its font leaves beside the letter over the letter's middle, or under it. */
function onLetter(mark: fontkit.Glyph, { bbox, advanceWidth }: fontkit.Glyph, em: number) {
  const { minX, maxX, minY, maxY } = mark.bbox
  const up = Math.max(0, bbox.maxY + AIR * em - minY)
  const down = Math.min(0, bbox.minY - AIR * em - maxY)
  return { xOffset: (bbox.minX + bbox.maxX - minX - maxX) / 2 - advanceWidth, yOffset: minY + maxY > 0 ? up : down }
}

/** Opened fonts stay open, and the last lines shaped stay at hand, for as long as the object lives. */
export function glyphOutlines(folder: string, fonts: readonly CoverFont[]) {
  const faces = new Map<string, fontkit.Font | null>()
  const cache = new Map<string, GlyphShape>()

  function open(file: string) {
    const known = faces.get(file)
    if (known !== undefined) return known
    let font: fontkit.Font | null = null
    try {
      const read = fontkit.create(readFileSync(join(folder, file)))
      // A damaged file may open and fail only at its first use.
      if ('layout' in read && read.unitsPerEm > 0 && Number.isFinite(read.ascent)) font = read
    } catch {}
    faces.set(file, font)
    return font
  }

  /** The files of the nearest weight that is shipped, the one for plain Latin first. */
  function filesFor(family: string, weight?: unknown, italic?: unknown) {
    const entry = fonts.find(font => font.family === family) ?? fonts.find(font => font.family === FALLBACK)
    if (!entry) return { family, weight: 400, style: 'normal' as FaceStyle, files: [] as string[] }
    const slanted = !!italic && entry.italics.length > 0
    const pool = slanted ? entry.italics : entry.weights
    const chosen = pool.length ? nearest(pool, number(weight, 0) || 400) : 400
    const style: FaceStyle = slanted ? 'italic' : 'normal'
    const files = SUBSETS.map(subset => fontFile(entry.family, subset, chosen, style)).filter(file =>
      existsSync(join(folder, file)),
    )
    return { family: entry.family, weight: chosen, style, files }
  }

  /** The line cut where it passes from one font to another. */
  function runsOf(text: string, from: fontkit.Font[]) {
    const runs: { font: fontkit.Font; text: string }[] = []
    let missing = ''
    const has = (font: fontkit.Font, letter: string) => font.hasGlyphForCodePoint(letter.codePointAt(0)!)
    const seen = [...text].filter(letter => !UNSEEN.test(letter) || from.some(font => has(font, letter))).join('')
    // A font sets its marks only on letters of its own.
    const letters = (seen.match(MARKED) ?? []).flatMap(marked => {
      const whole = from.find(font => [...marked].every(letter => has(font, letter)))
      return [...marked].map(letter => ({ letter, font: whole ?? from.find(font => has(font, letter)) }))
    })
    for (const [at, { letter, font = /\s/.test(letter) ? from[0] : undefined }] of letters.entries()) {
      const last = runs.at(-1)
      if (!font) {
        missing += missing.includes(letter) ? '' : letter
        // The blank before a picture goes with it: "Salt 🌊: A Novel".
        const isBeforeWord = /[\p{L}\p{N}]/u.test(letters[at + 1]?.letter ?? '')
        if (last && !isBeforeWord && !/\p{L}/u.test(letter)) last.text = last.text.trimEnd()
      } else if (last?.font === font) last.text += letter
      else runs.push({ font, text: letter })
    }
    return { runs, missing }
  }

  const isDrawnSomewhere = (letter: string) => fonts.some(({ family }) => spells(family, letter))

  function layOut(line: string, from: fontkit.Font[], size: number, tracking: number) {
    const { runs, missing } = runsOf(line, from)
    const glyphs: Glyph[] = []
    let pen = 0
    for (const { font, text } of runs) {
      const scale = size / font.unitsPerEm
      let run: fontkit.GlyphRun
      try {
        run = font.layout(text)
      } catch {
        continue
      }
      const widthOf = (n: number) => run.positions[n]?.xAdvance ?? run.glyphs[n]?.advanceWidth
      run.glyphs.forEach((glyph, n) => {
        const { xOffset = 0, yOffset = 0 } = run.positions[n] ?? {}
        const isLoose = n > 0 && glyph.isMark && !xOffset && !yOffset
        const moved = isLoose ? onLetter(glyph, run.glyphs[n - 1]!, font.unitsPerEm) : { xOffset, yOffset }
        const advance = widthOf(n)! * scale
        glyphs.push({ d: outline(glyph, scale, moved.xOffset, moved.yOffset), x: r1(pen), w: r1(advance) })
        // What takes no room is a mark on this letter.
        pen += advance + (widthOf(n + 1) === 0 ? 0 : tracking * size)
      })
    }
    const width = glyphs.length ? Math.max(0, pen - tracking * size) : 0
    const nowhere = [...missing].filter(letter => !isDrawnSomewhere(letter)).join('')
    return { glyphs, width, ...(missing && { missing }), ...(nowhere && { nowhere }) }
  }

  function shape(request: { [Key in keyof ShapeRequest]?: unknown }): GlyphShape {
    const size = clamp(number(request.size, 0) || 100, 1, 4000)
    const tracking = clamp(number(request.tracking, 0), -0.2, 2)
    // An accent that follows its letter as a mark of its own has no glyph; as one letter it has.
    const text = String(request.text ?? '')
      .normalize('NFC')
      .slice(0, MAX_TEXT)
    const { family, files } = filesFor(String(request.family ?? ''), request.weight, request.italic)
    const key = [family, request.weight, !!request.italic, size, tracking, text].join('|')
    const known = cache.get(key)
    if (known) return known

    const from = files.map(open).filter(font => font !== null)
    const [first] = from
    let made: GlyphShape = {
      family,
      glyphs: [],
      width: 0,
      ascent: 0.8 * size,
      descent: 0.2 * size,
      cap: 0.7 * size,
      xh: 0.5 * size,
    }
    if (first && text) {
      const scale = size / first.unitsPerEm
      const ascent = first.ascent * scale
      made = {
        family,
        ...layOut(text, from, size, tracking),
        ascent,
        descent: -first.descent * scale,
        cap: capHeight(first) * scale || 0.7 * ascent,
        xh: first.xHeight * scale || 0.5 * ascent,
      }
    }
    if (cache.size >= MAX_CACHE) cache.delete(cache.keys().next().value!)
    cache.set(key, made)
    return made
  }

  return {
    filesFor,
    shape,
    /** One shape for each request, in order; the first 200 are served. */
    shapeAll: (requests: unknown) =>
      Array.isArray(requests) ? requests.slice(0, MAX_REQUESTS).map(request => shape(Object(request))) : [],
  }
}

export const { filesFor, shape, shapeAll } = glyphOutlines(ownFile('shell/fonts/cover'), QF_COVER_FONTS)
