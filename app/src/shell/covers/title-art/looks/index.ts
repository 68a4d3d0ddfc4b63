/*
 * Joins the texts of the looks with their build functions into one table, keyed by look id.
 */
import { LOOK_IDS, LOOK_TEXTS, type LookId, type LookText } from '../look-table.ts'
import { arched } from './arched.ts'
import { block } from './block.ts'
import { brush } from './brush.ts'
import { chrome } from './chrome.ts'
import { classic } from './classic.ts'
import { clean } from './clean.ts'
import { emblem } from './emblem.ts'
import { forged } from './forged.ts'
import type { Build } from './frame.ts'
import { gothic } from './gothic.ts'
import { mixed } from './mixed.ts'
import { neon } from './neon.ts'
import { playful } from './playful.ts'
import { script } from './script.ts'
import { slant } from './slant.ts'

/**
 * The Record type makes the compiler demand a builder for every LookId, so a new id fails to
 * compile until it is added here.
 */
const BUILD: Record<LookId, Build> = {
  forged,
  chrome,
  block,
  emblem,
  brush,
  script,
  mixed,
  clean,
  arched,
  gothic,
  slant,
  neon,
  classic,
  playful,
}

/**
 * Object.fromEntries() forgets which keys it was given, hence the cast. It holds only as long as
 * LOOK_IDS lists every LookId.
 */
export const LOOKS = Object.fromEntries(LOOK_IDS.map(id => [id, { ...LOOK_TEXTS[id], build: BUILD[id] }])) as Record<
  LookId,
  LookText & { build: Build }
>
