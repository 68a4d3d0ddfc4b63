// The title art of covers: lettering as data, composed for a cover and written as SVG. Plain computation that draws
// nothing and keeps nothing, so it runs in the page and anywhere else.

import { objectInAnswer } from '../../../common/json.ts'
import { clamp } from '../../../common/values.ts'
import { presetKnobs, readChange, readDesigns } from './answers.ts'
import { changeAsk, colourWord, describe, designAsk } from './ask.ts'
import { build } from './build.ts'
import { check } from './check.ts'
import { beforeNewWords, compose, spineComp } from './compose.ts'
import { keyOf, newDesign } from './design.ts'
import { fontsFor } from './faces.ts'
import { GENRE_NAMES, GENRE_STYLE } from './genre-styles.ts'
import { fillKnobs, looksFor } from './knobs.ts'
import { LOOK_IDS } from './look-table.ts'
import { LOOKS } from './looks/index.ts'
import { METAL_GLOW, METAL_NAMES, METALS } from './metals.ts'
import { notedPresets, notedZone } from './noted.ts'
import { contrast, hueOf, mix } from './numbers.ts'
import { applyOp, targets, withOps } from './ops.ts'
import { paletteOf } from './palette.ts'
import { boxOf, mapPath, ornamentPath, platePath } from './paths.ts'
import { needs, place } from './place.ts'
import { analyse, calmZone, metalFor, under } from './reading.ts'
import { rulesOf, underNewRules } from './rules.ts'
import { setPart } from './set-part.ts'
import { BADGES, ORNAMENTS, PLATES, REF, ROLES, WARP_NAMES, WARPS } from './tables.ts'
import { numberIn, textOf, titleLines } from './title-words.ts'
import { readWish, wishOps } from './wishes.ts'

export type { Built } from './build.ts'
export type * from './record.ts'

export const QFTitleArt = {
  METALS,
  METAL_NAMES,
  METAL_GLOW,
  WARPS,
  WARP_NAMES,
  PLATES,
  BADGES,
  ORNAMENTS,
  ROLES,
  REF,
  LOOK_IDS,
  LOOKS,
  GENRE_STYLE,
  GENRE_NAMES,
  looksFor,
  fontsFor,
  newDesign,
  keyOf,
  boxOf,
  clamp,
  mix,
  contrast,
  hueOf,
  analyse,
  under,
  calmZone,
  metalFor,
  titleLines,
  mapPath,
  platePath,
  ornamentPath,
  textOf,
  numberIn,
  paletteOf,
  fillKnobs,
  compose,
  beforeNewWords,
  rulesOf,
  underNewRules,
  spineComp,
  applyOp,
  setPart,
  targets,
  withOps,
  needs,
  place,
  build,
  check,
  designAsk,
  readDesigns,
  presetKnobs,
  notedPresets,
  notedZone,
  describe,
  changeAsk,
  readChange,
  wishOps,
  readWish,
  parseJson: objectInAnswer,
  colourWord,
}

if (typeof window !== 'undefined') Object.assign(window, { QFTitleArt })
