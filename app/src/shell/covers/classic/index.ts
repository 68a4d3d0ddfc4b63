// The cover engine: how a cover is lettered, and the one drawing of the whole cover. Only `draw` and the setting of type
// touch a canvas, which the caller hands in, so the main process can load it too.

import { clamp } from '../../../common/values.ts'
import { COVER_SIZES as SIZES } from '../cover-sizes.ts'
import { GENRES, genre } from '../genres.ts'
import { analysePixels } from './analysis.ts'
import { artBrief, designBrief, readChoice } from './briefs.ts'
import { makeDesign, recolour, scrimFor } from './design.ts'
import { draw, ensureFonts } from './draw.ts'
import { canItalic, font, isScript, weightFor } from './faces.ts'
import { freeGroup, layout, shape } from './layout.ts'
import { stackLines } from './lines.ts'
import { setBlock, textOf } from './setting.ts'
import { EFFECTS, FILL_NAMES, FILLS, PALETTES, ROLES } from './tables.ts'
import { B, RULE, TEMPLATES, TITLE_AT } from './templates.ts'
import { unlettered } from './unlettered.ts'
import { fromNote } from './wishes.ts'

export type { Genre } from '../genres.ts'
export type { Choice } from './briefs.ts'
export type { DesignOptions } from './design.ts'
export type * from './record.ts'
export type { Effect, FillId, FrameKind, Palette, Role } from './tables.ts'
export type { Template } from './templates.ts'
export type { Wishes } from './wishes.ts'

export const QFCover = {
  SIZES,
  PALETTES,
  FILLS,
  FILL_NAMES,
  EFFECTS,
  GENRES,
  TEMPLATES,
  ROLES,
  TITLE_AT,
  genre,
  font,
  isScript,
  weightFor,
  canItalic,
  B,
  RULE,
  clamp,
  fromNote,
  makeDesign,
  recolour,
  scrimFor,
  analysePixels,
  textOf,
  setBlock,
  layout,
  shape,
  stackLines,
  freeGroup,
  draw,
  ensureFonts,
  designBrief,
  readChoice,
  artBrief,
  unlettered,
}

if (typeof window !== 'undefined') Object.assign(window, { QFCover })
