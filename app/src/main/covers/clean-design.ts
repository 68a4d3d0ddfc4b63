// A lettering design as it may be stored: classic blocks of text, or vector lettering.

import { isRecord, listOf, recordOf } from '../../common/values.ts'
import type { AnyDesign, Block, ClassicDesign, Group, Panel } from '../../shell/covers/classic/record.ts'
import type { Design, Message, Reading } from '../../shell/covers/title-art/record.ts'
import { colour, matching, number, oneOf, plain, randomTail, share, text } from './value-rules.ts'

type Stored = Record<string, unknown>

const ROLES = ['title', 'subtitle', 'author', 'tagline', 'series', 'narrator', 'extra', 'rule'] as const
const GROUPS = ['top', 'mid', 'bottom'] as const
const EFFECTS = ['shadow', 'soft', 'glow', 'outline', 'pop', 'band'] as const
const SHADES = ['top', 'bottom', 'all', 'vignette'] as const
const LONGEST_DESIGN = 600_000

const idOf = ({ id }: Stored) => text(id, 40) || `d${Date.now().toString(36)}`

export function cleanBlock(value: unknown): Block | null {
  const block = recordOf(value)
  const role = oneOf(block.role, ROLES, null)
  if (!role) return null
  return {
    id: text(block.id, 40) || `${role}-${randomTail(6)}`,
    role,
    group: oneOf(block.group, GROUPS, ''),
    gap: number(block.gap, 0, 0.5, 0),
    font: matching(block.font, /^[A-Za-z0-9 ]{1,40}$/, 'Montserrat'),
    weight: number(block.weight, 100, 900, 400),
    italic: !!block.italic,
    size: number(block.size, 0.001, 0.6, 0.05),
    tracking: number(block.tracking, -0.1, 1, 0),
    leading: number(block.leading, 0.6, 2.5, 1.1),
    upper: !!block.upper,
    color: colour(block.color),
    align: oneOf(block.align, ['left', 'right'], 'center'),
    x: number(block.x, -0.2, 1.2, 0.5),
    y: number(block.y, -0.2, 1.2, 0.5),
    w: number(block.w, 0.05, 1, 0.84),
    effect: oneOf(block.effect, EFFECTS, 'none'),
    fill: text(block.fill, 20) || 'solid',
    rotate: number(block.rotate, -45, 45, 0),
    maxLines: number(block.maxLines, 1, 8, 4),
    hidden: !!block.hidden,
    ...(!!block.whole && { whole: true }),
    ...(!!block.grow && { grow: true }),
    ...(!!block.justify && { justify: true }),
    ...(!!block.maxSize && { maxSize: number(block.maxSize, 0.02, 0.6, 0.3) }),
    ...(!!block.ornament && { ornament: text(block.ornament, 20) }),
    ...(role === 'extra' && { text: text(block.text, 300) }),
  }
}

function cleanPanel(panel: Stored): Panel {
  const [edge, color] = [colour(panel.edge), colour(panel.color)]
  return {
    pad: number(panel.pad, 0, 0.2, 0.04),
    alpha: share(panel.alpha, 0.82),
    bleed: !!panel.bleed,
    round: number(panel.round, 0, 0.2, 0),
    fit: !!panel.fit,
    ...(edge && { edge }),
    ...(color && { color }),
  }
}

const cleanGroup = ({ y, anchor, panel }: Stored): Group => ({
  y: share(y, 0.5),
  anchor: oneOf(anchor, ['middle', 'bottom'], 'top'),
  ...(isRecord(panel) && { panel: cleanPanel(panel) }),
})

function cleanClassic(design: Stored): ClassicDesign | null {
  if (!Array.isArray(design.blocks)) return null
  const [colors, scrim, groups] = [design.colors, design.scrim, design.groups].map(recordOf)
  return {
    id: idOf(design),
    template: text(design.template, 30),
    palette: text(design.palette, 30),
    name: text(design.name, 80),
    source: text(design.source, 12) || 'preset',
    colors: {
      text: colour(colors.text, '#ffffff'),
      accent: colour(colors.accent, '#e6c27a'),
      shade: colour(colors.shade, '#000000'),
      ink: !!colors.ink,
    },
    scrim: {
      top: share(scrim.top),
      bottom: share(scrim.bottom),
      all: share(scrim.all),
      vignette: share(scrim.vignette),
    },
    frame: oneOf(design.frame, ['line', 'double', 'corners'], 'none'),
    frameColor: colour(design.frameColor),
    groups: Object.fromEntries(
      GROUPS.filter(name => groups[name]).map(name => [name, cleanGroup(recordOf(groups[name]))]),
    ),
    blocks: design.blocks.slice(0, 24).flatMap(block => cleanBlock(block) ?? []),
  }
}

const cleanChat = (chat: unknown[]): Message[] =>
  chat
    .slice(-30)
    .map(recordOf)
    .map(message => ({ who: message.who === 'me' ? 'me' : 'ai', text: text(message.text, 800) }))
    .filter(message => message.text)

/** By its build; the lettering checks the values that it takes from it. */
function isReading(value: unknown): value is Reading {
  const { cells, bands, colours, focus } = recordOf(value)
  const isFilled = (list: unknown) => Array.isArray(list) && list.every(isRecord)
  const hasColours = Array.isArray(colours) && colours.every(each => colour(each))
  return isFilled(cells) && isFilled(bands) && listOf(bands).length === 3 && hasColours && isRecord(focus)
}

export function cleanArtDesign(design: Stored): Design | null {
  if (JSON.stringify(design).length > LONGEST_DESIGN) return null
  const scrim = recordOf(design.scrim)
  const an = plain(design.an)
  return {
    v: 2,
    kind: 'art',
    id: idOf(design),
    name: text(design.name, 80),
    why: text(design.why, 300),
    source: text(design.source, 12) || 'look',
    knobs: recordOf(plain(design.knobs)),
    ops: listOf(design.ops)
      .slice(-300)
      .map(op => plain(op))
      .filter(isRecord),
    layer: recordOf(plain(design.layer)),
    scrim: Object.fromEntries(SHADES.filter(key => scrim[key] !== undefined).map(key => [key, share(scrim[key])])),
    ...(isReading(an) && { an }),
    ...(design.scrimAuto === false && { scrimAuto: false }),
    ...(Array.isArray(design.chat) && { chat: cleanChat(design.chat) }),
  }
}

/** Null for what is no design. */
export function cleanDesign(value: unknown): AnyDesign | null {
  const design = recordOf(value)
  return design.kind === 'art' ? cleanArtDesign(design) : cleanClassic(design)
}
