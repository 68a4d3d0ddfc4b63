import type { AnyDesign } from '../../../covers/classic/index.ts'

/** As many as a cover's file holds. */
const MOST_KEPT = 16

type Kept = Pick<AnyDesign, 'id' | 'source'>

/** The kept letterings with new ones at their end. The oldest make room, those with work by hand last. */
export function roomFor<Design extends Kept>(made: readonly Design[], kept: readonly Design[]) {
  const tooMany = Math.max(0, kept.length + made.length - MOST_KEPT)
  const isByHand = ({ source }: Design) => source === 'edited'
  const oldestFirst = [...kept.filter(design => !isByHand(design)), ...kept.filter(isByHand)]
  const leaving = new Set(oldestFirst.slice(0, tooMany))
  return [...kept.filter(design => !leaving.has(design)), ...made]
}
