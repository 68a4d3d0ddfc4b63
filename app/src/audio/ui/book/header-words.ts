// The sentences of a book's header.

import { plural } from '../../../common/text.ts'
import type { Settled, Stats } from '../../studio/types.ts'
import type { Book } from '../frame/page-state.ts'
import { dotted, fmtDur, percent } from '../kit/format.ts'
import { recordedOf } from './standing.ts'

/** "1 sentence is", "3 sentences are". */
export const countIs = (count: number, one: string) => `${plural(count, one)} ${count === 1 ? 'is' : 'are'}`

export const bookFacts = ({ data, chapters, stats }: Book) =>
  dotted(
    data.author || 'No author',
    plural(chapters.length, 'chapter'),
    stats.seconds > 0 && `${fmtDur(stats.seconds)} recorded`,
    `${percent(recordedOf(stats), stats.lines)}% done`,
  )

export const listenedWords = ({ listened, seconds }: Stats) =>
  ` · ${Math.min(100, percent(listened, Math.max(1, seconds)))}% listened through`

export const redoneWords = (lines: number) =>
  lines > 0
    ? `${countIs(lines, 'sentence')} being recorded again. The listen-back checks each new take.`
    : 'Nothing flagged to record again.'

export function settledWords({ looked, cleared, left, failed }: Omit<Settled, 'ai'>) {
  if (!looked && left === 1)
    return failed > 0
      ? 'The AI couldn’t read it this time. It is left for you to hear; try again later.'
      : 'Nothing here for the AI: the 1 left is one you marked, or a real misread to hear.'
  if (!looked)
    return failed > 0
      ? `The AI couldn’t read them this time. All ${left} are left for you to hear; try again later.`
      : `Nothing here for the AI: the ${left} left are ones you marked, or real misreads to hear.`
  if (!cleared && left === 1) return 'The AI thinks it needs hearing: open Studio at that sentence.'
  if (!cleared) return `The AI thinks all ${left} need hearing: open Studio at the first one.`
  const accepted =
    cleared === 1
      ? '1 sentence was only the listen-back mishearing and is accepted. '
      : `${cleared} sentences were only the listen-back mishearing and are accepted. `
  return accepted + (left ? `${left} left for you to hear.` : 'Nothing left to hear.')
}
