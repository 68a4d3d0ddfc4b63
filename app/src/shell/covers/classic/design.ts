// Makes classic designs: each new one differs from the last and suits the genre, unless the author, the writer or the
// artwork say otherwise.

import { directionOf } from '../../../common/language/every-script.ts'
import { clamp } from '../../../common/values.ts'
import { spells } from '../cover-fonts.ts'
import { type Genre, genre } from '../genres.ts'
import type { Band } from '../title-art/index.ts'
import type { Choice } from './briefs.ts'
import { canItalic, font, isScript, weightFor } from './faces.ts'
import { SPACELESS } from './lines.ts'
import type { Analysis, Block, ClassicDesign, Colours, Cover } from './record.ts'
import { isFreeEffect, NO_UPPER, type Palette, palette, SCALE } from './tables.ts'
import { B, TEMPLATES, type Template, template } from './templates.ts'
import { fromNote, type Wishes } from './wishes.ts'

export interface DesignOptions {
  /** How many designs were made for this cover before. */
  turn?: number
  choice?: Choice | null
  analysis?: Analysis | null
  source?: string
  /** The author has changed the note since the last design. */
  fresh?: boolean
}

const BAND = { top: 0, middle: 1, bottom: 2 }
const at = <Item>(list: readonly Item[], n: number) => list[n % list.length]

/** Brings the template to the front whose title stands on clearly calmer artwork. */
function calmestFirst(templates: readonly Template[], { bands }: Analysis) {
  const busy = ({ titleAt }: Template) => bands[BAND[titleAt]]?.busy ?? 0.5
  const sorted = [...templates].sort((a, b) => busy(a) - busy(b))
  return busy(sorted[0]) <= busy(templates[0]) - 0.08 ? sorted : templates
}

interface Turn {
  n: number
  fresh: boolean
  choice: Choice
  wishes: Wishes
  analysis?: Analysis | null
}

function pickTemplate(own: Genre, { n, fresh, choice, wishes, analysis }: Turn): Template {
  const { position } = wishes
  const wished = template(wishes.template)
  const named = (fresh && wished) || template(choice.template)
  if (named && (!position || named.titleAt === position)) return named
  let list: readonly Template[] = own.templates.flatMap(id => template(id) ?? [])
  if (position) {
    const there = ({ titleAt }: Template) => titleAt === position
    list = list.some(there) ? list.filter(there) : TEMPLATES.filter(there)
  } else if (fresh && analysis) list = calmestFirst(list, analysis)
  if (wished && list.includes(wished)) list = [wished, ...list.filter(each => each !== wished)]
  return at(list, n)
}

function pickFaces({ pairs, templates }: Genre, { id }: Template, { n, fresh, choice, wishes }: Turn) {
  const ofKind = wishes.kind ? pairs.filter(([title]) => font(title)?.kind === wishes.kind) : []
  const pair = at(ofKind.length ? ofKind : pairs, n + Math.floor(n / Math.max(1, templates.length)))
  const script = pairs.map(([title]) => title).find(isScript) ?? 'Great Vibes'
  let title = (fresh && font(wishes.titleFont)?.family) || font(choice.titleFont)?.family || pair[0]
  if (wishes.template === 'script' && id !== 'script' && !isScript(title)) title = script
  const body = font(choice.bodyFont)
  return {
    title,
    body: body && body.kind !== 'script' ? body.family : pair[1],
    script: isScript(title) ? title : script,
  }
}

/** Pale, calm artwork under the title takes dark words, unless a palette was asked for. */
function pickPalette(own: Genre, { titleAt, id }: Template, { n, choice, wishes, analysis }: Turn): Palette {
  const asked = palette(wishes.palette) ?? palette(choice.palette)
  if (asked) return asked
  const usual = palette(at(own.palettes, n + Math.floor(n / own.pairs.length)))!
  const band = analysis?.bands[BAND[titleAt]]
  const pale = band && band.lum > 0.8 && band.busy < 0.2
  const hasMiddle = ['center', 'band', 'noir'].includes(id)
  return pale && !hasMiddle && !usual.ink ? palette('ink')! : usual
}

/** How strongly to shade artwork behind words, 0.1 to 0.82. `ink`: dark words, which need it lightened. */
export function scrimFor(band?: Band | null, ink = false) {
  if (!band) return 0.45
  const lum = ink ? 1 - band.lum : band.lum
  return clamp(0.14 + (lum - 0.22) * 0.95 + band.busy * 0.4, 0.1, 0.82)
}

const coloursOf = ({ text, accent, shade, ink = false }: Palette): Colours => ({ text, accent, shade, ink })

/** Fits a template's block to its typeface, the palette and the wishes. */
function finish(
  block: Block,
  { colors, groups }: ClassicDesign,
  title: string,
  upper?: boolean,
  wanted?: Block['effect'],
) {
  if (block.role === 'rule') {
    block.color ||= colors.accent
    return
  }
  block.whole = true
  block.weight = weightFor(block.font, block.weight)
  block.italic &&= canItalic(block.font)
  block.color ||= colors.text
  if (block.role === 'title') {
    block.size = Math.round(block.size * (SCALE.get(block.font) ?? 1) * 1000) / 1000
    block.upper = upper ?? block.upper
    // Four signs are a title as four letters aren't: they take the room there is.
    if (SPACELESS.test(title) && title.length <= 8) block.grow = true
    // Gold would be lost on the pale artwork that dark words are for.
    if (colors.ink) block.fill = 'solid'
    const onPanel = block.group && groups[block.group]?.panel
    if (wanted && (block.effect !== 'none' || !onPanel)) block.effect = wanted
  }
  if (isScript(block.font) || NO_UPPER.has(block.font)) {
    block.upper = false
    block.tracking = Math.min(0.02, block.tracking)
  }
  if (colors.ink && block.effect === 'shadow') block.effect = 'soft'
}

function mirror(block: Block) {
  if (block.align === 'center') return
  block.align = block.align === 'left' ? 'right' : 'left'
  block.x = 1 - block.x
}

/** Who reads stands under the author, smaller; the words are there on the audiobook's cover only. */
function withNarrator(blocks: Block[]) {
  const at = blocks.findIndex(({ role }) => role === 'author')
  if (at < 0) return blocks
  const { grow, ...author } = blocks[at]
  const size = Math.max(0.03, 0.6 * author.size)
  const narrator = B('narrator', {
    ...author,
    ...{ id: B('narrator').id, role: 'narrator', size, gap: 0.018, y: author.y + 0.05 },
  })
  return [...blocks.slice(0, at + 1), narrator, ...blocks.slice(at + 1)]
}

export function makeDesign(cover: Cover, { turn = 0, choice, analysis, source, fresh }: DesignOptions = {}) {
  const own = genre(cover.genre)
  const n = Math.max(0, Math.trunc(turn) || 0)
  const wishes = fromNote(cover.textNote)
  const now: Turn = { n, fresh: n === 0 || Boolean(fresh), choice: choice ?? {}, wishes, analysis }
  const layout = pickTemplate(own, now)
  const faces = pickFaces(own, layout, now)
  const colours = pickPalette(own, layout, now)
  const {
    groups,
    blocks,
    frame = 'none',
    scrim,
  } = layout.make({ ...faces, accent: colours.accent, fill: colours.fill })

  const lines = withNarrator(blocks)
  const titleFont = blocks.find(block => block.role === 'title')?.font ?? ''
  // A title in other letters stands in a typeface of the computer's.
  const isShown = spells(titleFont, cover.title ?? '')
  const random = Math.random().toString(36).slice(2, 7).padEnd(5, '0')
  const design: ClassicDesign = {
    id: `d${Date.now().toString(36)}${random}`,
    template: layout.id,
    palette: colours.id,
    colors: coloursOf(colours),
    name: isShown ? `${layout.name} · ${titleFont}` : layout.name,
    source: source ?? 'preset',
    frame,
    frameColor: '',
    scrim: { top: 0, bottom: 0, all: 0, vignette: 0, ...scrim },
    groups,
    blocks: lines,
  }
  // A column at the left edge is one for those who begin to read there.
  if (directionOf(cover.title ?? '') === 'rtl') for (const block of lines) mirror(block)
  const wanted = isFreeEffect(now.choice.effect) ? now.choice.effect : wishes.effect
  for (const block of lines) finish(block, design, cover.title ?? '', wishes.upper, wanted)

  const shade = (place: 'top' | 'all' | 'bottom', band: number, share: number) => {
    design.scrim[place] = Math.max(design.scrim[place], share * scrimFor(analysis?.bands[band], colours.ink))
  }
  const used = new Set(lines.map(block => block.group))
  if (used.has('top')) shade('top', 0, 1)
  if (used.has('bottom')) shade('bottom', 2, 1)
  if (used.has('mid') && !groups.mid?.panel) shade('all', 1, 0.6)
  return design
}

/** The layouts whose title takes the palette's fill. */
const TAKES_FILL = ['poster', 'classic', 'low', 'framed', 'center', 'script']

/** Changes the design in place. Colours that the person gave single lines stay. */
export function recolour(design: ClassicDesign, id: string) {
  const next = palette(id)
  if (!next) return design
  const { text, accent } = design.colors
  for (const block of design.blocks) {
    if (block.color === accent) block.color = next.accent
    else if (!block.color || block.color === text) block.color = next.text
    if (block.role !== 'title') continue
    if (block.fill !== 'solid' && !next.fill) block.fill = 'solid'
    else if (block.fill === 'solid' && next.fill && TAKES_FILL.includes(design.template)) block.fill = next.fill
  }
  for (const { panel } of Object.values(design.groups)) if (panel?.edge === accent) panel.edge = next.accent
  design.palette = next.id
  design.colors = coloursOf(next)
  return design
}
