import { availableParallelism } from 'node:os'
import { thread } from '../../common/thread.ts'
import { clamp } from '../../common/values.ts'
import type { Jobs } from './studio.worker.ts'

const LANES = clamp(availableParallelism() - 1, 1, 6)
/** Less text than this is not worth a thread of its own. */
const CHARACTERS_A_LANE = 200_000

/** The work on a whole book. Its threads rest for a while: in Prepare one tick follows another. */
export const apart = thread<Jobs>('audio/studio/studio.worker.ts', { lanes: LANES, restMs: 120_000 })

/** Cleans chapters for listening, a long book on several cores. Null rules are all of them. */
export async function cleanChapters(
  chapters: readonly { title: string; text: string }[],
  rules: string[] | null,
  hasPages = true,
) {
  const all = chapters.reduce((sum, { text }) => sum + text.length, 0)
  const most = Math.max(CHARACTERS_A_LANE, all / LANES)
  const shares: { title: string; text: string }[][] = []
  let filled = most
  for (const { title, text } of chapters) {
    if (filled >= most) {
      shares.push([])
      filled = 0
    }
    shares[shares.length - 1].push({ title, text })
    filled += text.length
  }
  const cleaned = shares.map(share => apart.run('clean', { chapters: share, rules, hasPages }))
  return (await Promise.all(cleaned)).flat()
}
