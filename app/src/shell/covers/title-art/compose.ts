// Sets a design out for one cover: fills its choices, has the look build the parts, drops those without words, and
// carries out every change.
//
// "Why is this line this big?" These steps change a part's size, in this order:
//  1. `looks/`: the look's own table, and `faces.ts` when its typeface lacks letters of the words;
//  2. `finish.ts`: short titles grow, fine print never falls below what can be read, long lines give up their spacing;
//  3. `carry.ts`: weight and colour of small words over a busy picture, never their size;
//  4. `ops.ts`, `set-part.ts`: what the person or the writer changed, oldest first;
//  5. `place.ts`: the line's width on the cover, the least height for a shop's search page, and lines of one size; what was
//     made bigger or smaller goes from the size that all these steps had given it;
//  6. `stacks.ts`: all of a stack smaller until it fits and stands clear; the author stays under the title;
//  7. `slope.ts`: the lines of a diagonal, until they keep clear of the edges;
//  8. `build.ts`: the whole lettering, scaled by hand, or by a wish as far as the cover has room.
// Numbers in `looks/` and in the tables are a style's own; those in steps 2, 3 and 6 were tuned by eye on sample covers
// (`npm run look:covers`).

import { isRecord } from '../../../common/values.ts'
import { languageOf, languageOfName } from '../little-words.ts'
import { narratorLine } from '../narrator.ts'
import { carry } from './changes/carry.ts'
import { applyOp, setLayer, setScrim } from './changes/ops.ts'
import { boundToWords, forTheseWords, partsAsFilled } from './changes/own-words.ts'
import { ZONE } from './defaults.ts'
import { seenColour } from './drawing/paint.ts'
import { paletteOf } from './drawing/palette.ts'
import { setWhole } from './faces.ts'
import { fillKnobs } from './knobs.ts'
import { finish } from './layout/finish.ts'
import { inSmallLetters, textOf } from './layout/title-words.ts'
import { LOOKS } from './looks/index.ts'
import { contrast, rgbOf } from './numbers.ts'
import type { Composition, Design, Edge, Format, Palette, Part, Reading, Style, Words } from './record.ts'
import { makePart, solid, st } from './style.ts'

/** In each of red, green and blue: nobody can tell colours apart that differ by less. */
const SAME = 24

/**
 * An edge whose colour nobody chose is light or dark, whichever stands out from the letters. So is one that was chosen in the
 * letters' own colour: they would be a blob. A metal plays in more than one.
 */
function withSeenEdges(style: Style, { light, dark }: Palette): Style {
  const letters = seenColour(style.fill)
  const isOfLetters = (color: string) =>
    style.fill.kind === 'solid' && rgbOf(color).every((part, n) => Math.abs(part - rgbOf(letters)[n]!) < SAME)
  const color = contrast(light, letters) > contrast(dark, letters) ? light : dark
  const isFree = (edge: Edge, n: number) =>
    edge.follows || (edge.chosen && n === style.strokes.length - 1 && isOfLetters(edge.color))
  return { ...style, strokes: style.strokes.map((edge, n) => (isFree(edge, n) ? { ...edge, color } : edge)) }
}

/** Without a reading, the one that the design was made with is used: so it looks the same wherever it is drawn. */
export function compose(
  design: Design,
  words: Words,
  reading: Reading | null | undefined,
  format: string,
): Composition {
  const fmt: Format = format === 'square' ? 'square' : 'book'
  const an = reading ?? design.an ?? null
  const knobs = fillKnobs(words, an, design.knobs)
  const pal = paletteOf(an, knobs)
  const lang = languageOf(words)
  const built = LOOKS[knobs.look].build({ doc: words, fmt, k: knobs, an, pal, lang })
  const textIn = (part: Part) => textOf(words, part)
  for (const part of built.items) {
    part.lang = part.role === 'author' ? languageOfName(words.author, lang) : lang
    if (part.role === 'narrator') part.text = narratorLine(words)
  }
  // The other words change theirs without a word: nobody chose a typeface for each of them.
  const replaced = setWhole(built.items, knobs.look, textIn).filter(({ role }) => role === 'title')
  const comp: Composition = {
    fmt,
    groups: built.groups,
    items: finish(
      built.items.filter(part => part.role === 'ornament' || part.role === 'number' || textOf(words, part)),
      words,
      fmt,
    ).map(part => carry(part, an, pal, knobs.zone)),
    scrim: { top: 0, bottom: 0, all: 0, vignette: 0, ...built.scrim },
    layer: { scale: 1, dx: 0, dy: 0 },
    look: knobs.look,
    knobs,
    pal,
    replaced,
  }
  // The audiobook's cover shows small in the apps: a tagline only when a change shows it again.
  if (fmt === 'square') for (const part of comp.items) if (part.role === 'tagline') part.hidden = true
  const filled = partsAsFilled(comp.items)
  for (const op of design.ops ?? []) applyOp(comp, isRecord(op) ? forTheseWords(op, filled, words.title) : op, fmt)
  replaced.push(...setWhole(comp.items, knobs.look, textIn).filter(({ role }) => role !== 'extra'))
  for (const part of comp.items) part.style = withSeenEdges(part.style, pal)
  // Words may have been moved to an end of the cover where the look has none.
  for (const { group } of comp.items) if (group) comp.groups[group] ??= { ...ZONE[group] }
  const layer = design.layer?.[fmt]
  if (isRecord(layer)) setLayer(comp.layer, layer)
  if (design.scrimAuto === false && isRecord(design.scrim)) setScrim(comp.scrim, design.scrim)
  return comp
}

/** The design with its changes tied to the words that the cover has now, which are about to change. */
export const beforeNewWords = (design: Design, words: Words) =>
  boundToWords(design, words.title, () => compose({ ...design, ops: [] }, words, null, 'book'))

const spineStyle = (style: Style, changes: Partial<Style>): Style => ({ ...style, extrude: null, ...changes })

/** Lettering for a printed book's spine in the cover's own style, along a strip that the wrap turns upright. */
export function spineComp(design: Design, words: Words, reading?: Reading | null): Composition {
  const front = compose(design, words, reading, 'book')
  const { titleFont, authorFont } = front.knobs
  const width = (part: Part) => part.fitW || part.size
  const lines = front.items.filter(part => part.role === 'title' && !part.hidden)
  const title = lines.length
    ? lines.reduce((widest, part) => (width(part) > width(widest) ? part : widest))
    : makePart('', 'title', { font: titleFont, weight: 700 })
  const author =
    front.items.find(part => part.role === 'author') ?? makePart('', 'author', { font: authorFont, weight: 600 })
  const style = st(title.style)
  const { light, dark } = front.pal
  // Ink that was chosen for a plate gets lost without one.
  const offPlate = author.plate ? { fill: solid(light), strokes: [{ color: dark, w: 0.05 }] } : {}
  const { font, weight, italic, upper, tracking, lang } = title
  const whole = { t: String(words.title || 'Untitled'), small: false }
  const [{ t: text } = whole] = front.look === 'script' ? inSmallLetters([whole], languageOf(words)) : [whole]
  return {
    ...front,
    groups: {},
    items: [
      makePart(
        'spine-title',
        'title',
        {
          text,
          ...{ font, weight, italic, upper, lang },
          tracking: Math.min(0.12, tracking),
          ...{ size: 0.08, maxW: 0.66, x: 0.05, y: 0.5, align: 'left', free: true, spine: true },
        },
        spineStyle(style, {
          texture: Math.min(0.2, style.texture),
          glow: style.glow && { ...style.glow, amt: style.glow.amt / 2 },
          strokes: withSeenEdges({ ...style, strokes: style.strokes.slice(0, 1) }, front.pal).strokes,
        }),
      ),
      makePart(
        'spine-author',
        'author',
        {
          ...{
            font: author.font,
            weight: author.weight,
            italic: author.italic,
            upper: author.upper,
            lang: author.lang,
          },
          tracking: Math.min(0.2, author.tracking),
          ...{ size: 0.06, maxW: 0.2, x: 0.95, y: 0.5, align: 'right', free: true, spine: true, big: true },
        },
        spineStyle(st(author.style), { texture: 0, ...offPlate }),
      ),
    ],
    scrim: {},
    layer: { scale: 1, dx: 0, dy: 0 },
  }
}
