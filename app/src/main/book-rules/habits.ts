import type { ChapterText } from '../../common/records/finding.ts'
import { mayBeEnglish } from './language.ts'

/** What a book does on purpose because its language does, where English would call it a slip. */
export interface Habits {
  /** Only then do the rules about English words hold. */
  english: boolean
  /** French sets a space before ; : ! and ? */
  spacedMarks: boolean
  /** Swedish and Finnish open and close speech with the same ” */
  sameMark: boolean
  /** „So" is typed where a keyboard has no “ */
  straightEnd: boolean
}

/** Fewer than this could be slips. */
const MANY = 20

export function habitsOf(chapters: readonly ChapterText[]): Habits {
  const count = (pattern: RegExp) => chapters.reduce((sum, { text }) => sum + (text.match(pattern)?.length ?? 0), 0)
  const spaced = count(/(?<=[\p{L}\p{Nd}])[ \u00a0\u202f][;:!?](?!\S)/gu)
  const joined = count(/(?<=[\p{L}\p{Nd}])[;:!?](?!\S)/gu)
  const english = mayBeEnglish(chapters)
  return {
    english,
    // A French tale for children is short, and has few of them.
    spacedMarks: english ? spaced >= MANY && spaced > 3 * joined : spaced >= MANY || spaced > joined,
    sameMark: count(/(?<![^\s(—–-])”(?=[\p{L}\p{N}])/gu) > count(/[“„]/g),
    straightEnd: count(/„[^“”„"\n]*"/g) > count(/„[^“”„"\n]*[“”]/g),
  }
}
