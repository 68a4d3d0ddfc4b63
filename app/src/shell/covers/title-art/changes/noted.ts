// What the person asked of new lettering, carried out by rule when no writer does it.

import { fromNote } from '../../classic/wishes.ts'
import { fontsThatSpell } from '../faces.ts'
import { isLook, type LookId } from '../look-table.ts'
import { calmZone } from '../reading.ts'
import type { Knobs, Op, Reading, Words } from '../record.ts'
import { isZone } from '../tables.ts'
import { presetKnobs } from './answers.ts'
import { readWish } from './wishes.ts'

/** The look that comes nearest to a classic layout, or to a kind of typeface. */
const LOOK_OF: Readonly<Record<string, LookId>> = {
  script: 'script',
  impact: 'block',
  minimal: 'clean',
  band: 'emblem',
  framed: 'classic',
  stack: 'mixed',
  playful: 'playful',
  horizon: 'chrome',
  rail: 'clean',
  classic: 'classic',
  center: 'classic',
  serif: 'classic',
}

const NOTHING_YET = { layer: { scale: 1, dx: 0, dy: 0 } }
const OF_OTHERS = /\b(?:author\w*|\w*name|subtitle|tagline|series|narrator)\b/i

const asksNothing = (piece: string) => OF_OTHERS.test(piece) || !Object.keys(fromNote(piece)).length

function readNote(note: unknown) {
  const text = String(note ?? '')
  const { ops, missed } = readWish(text, NOTHING_YET, word => !asksNothing(word))
  // "Small" may ask for a quiet cover; a small name is something else.
  const ofTitle = text.split(/[,;.\n]/).filter(piece => !OF_OTHERS.test(piece))
  const { kind = '', template = kind, position, titleFont: font, upper } = fromNote(ofTitle.join(', '))
  const knobs = Object.assign({}, ...ops.map(op => op.knobs))
  const set = { ...(font && { font }), ...(upper !== undefined && { upper }) }
  const changes: Op[] = ops.filter(op => !op.knobs)
  return {
    look: isLook(knobs.look) ? knobs.look : LOOK_OF[template],
    zone: isZone(knobs.zone) ? knobs.zone : position,
    ops: Object.keys(set).length ? [{ to: 'title', set }, ...changes] : changes,
    missed: missed.filter(asksNothing),
  }
}

/** Where the person wants the title, whatever the artwork. */
export const notedZone = (note: unknown) => readNote(note).zone

/**
 * The genre's next looks as `words.textNote` wants them, the changes that it asks for on each, and the pieces of it that
 * say something else. A look that was asked for comes first; the others stand beside it for comparison.
 */
export function notedPresets(words: Words, an: Reading | null | undefined, count: number, turn = 0) {
  const { look, zone, ops, missed } = readNote(words.textNote)
  const presets: Knobs[] = presetKnobs(words, an, count, turn).filter(knobs => knobs.look !== look)
  if (look) {
    const { title } = fontsThatSpell(words, look)
    presets.unshift({ look, zone: calmZone(an), titleFont: title[turn % title.length] })
  }
  return { presets: presets.map(knobs => ({ ...knobs, ...(zone && { zone }) })), ops, missed }
}
