import type { ShapeRequest } from '../../../main/covers/glyphs.ts'
import { isLook, LOOK_TEXTS } from './look-table.ts'
import type { Design, Knobs } from './record.ts'

const random = () => Math.random().toString(36).slice(2, 6).padEnd(4, '0')

export const newDesign = (knobs: Knobs, { source = 'look' }: { source?: string } = {}): Design => ({
  v: 2,
  kind: 'art',
  id: `d${Date.now().toString(36)}${random()}`,
  knobs: { ...knobs },
  ops: [],
  layer: {},
  name: isLook(knobs.look) ? LOOK_TEXTS[knobs.look].name : '',
  why: knobs.why || '',
  source,
})

/** One key for each line that has to be shaped; its size is not part of it. */
export const keyOf = ({ family, weight, italic, tracking, text }: Omit<ShapeRequest, 'size'>) =>
  [family, weight, italic ? 1 : 0, tracking || 0, text].join('|')
