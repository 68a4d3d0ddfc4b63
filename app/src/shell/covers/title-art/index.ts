// The title art of covers: lettering as data, composed for a cover and written as SVG. Plain computation that draws
// nothing and keeps nothing, so it runs in the page and anywhere else.

import { objectInAnswer } from '../../../common/files/json.ts'
import { clamp } from '../../../common/values.ts'
import { GENRES } from '../genres.ts'
import { presetKnobs, readChange, readDesigns } from './changes/answers.ts'
import { changeAsk, colourWord, describe, designAsk } from './changes/ask.ts'
import { notedPresets, notedZone } from './changes/noted.ts'
import { applyOp, targets, withOps } from './changes/ops.ts'
import { isOutdone, undragged, whyUnchanged } from './changes/outcome.ts'
import { setPart } from './changes/set-part.ts'
import { readWish, wishOps } from './changes/wishes.ts'
import { check, LOST_IN_DARK, overEdge } from './check.ts'
import { beforeNewWords, compose, spineComp } from './compose.ts'
import { keyOf, newDesign } from './design.ts'
import { build } from './drawing/build.ts'
import { METAL_GLOW, METAL_NAMES, METALS } from './drawing/metals.ts'
import { paletteOf } from './drawing/palette.ts'
import { boxOf, mapPath, ornamentPath, platePath } from './drawing/paths.ts'
import { fontsFor } from './faces.ts'
import { fillKnobs, looksFor } from './knobs.ts'
import { needs, place } from './layout/place.ts'
import { numberIn, textOf, titleLines } from './layout/title-words.ts'
import { LOOK_IDS } from './look-table.ts'
import { LOOKS } from './looks/index.ts'
import { contrast, hueOf, mix } from './numbers.ts'
import { analyse, calmZone, metalFor, under } from './reading.ts'
import { BADGES, ORNAMENTS, PLATES, REF, ROLES, WARP_NAMES, WARPS } from './tables.ts'

export type { Built } from './drawing/build.ts'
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
  GENRE_STYLE: Object.fromEntries(GENRES.map(genre => [genre.id, genre])),
  GENRE_NAMES: Object.fromEntries(GENRES.map(({ id, name }) => [id, name])),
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
  spineComp,
  applyOp,
  setPart,
  targets,
  withOps,
  needs,
  place,
  build,
  check,
  LOST_IN_DARK,
  overEdge,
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
  isOutdone,
  undragged,
  whyUnchanged,
  parseJson: objectInAnswer,
  colourWord,
}

if (typeof window !== 'undefined') Object.assign(window, { QFTitleArt })
