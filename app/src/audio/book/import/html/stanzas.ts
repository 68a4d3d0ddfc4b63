// Many poets type a stanza as one paragraph, with its lines ended by hand.

import { areVerses } from '../../../../common/language/typed-lines.ts'
import { isSpeech } from '../../cleanup/play.ts'
import { BLANK } from '../marks.ts'

/** A heading, a scene break or an empty line, among paragraphs. */
export const MARK = new RegExp(`^(?:# |\\* \\* \\*$|${BLANK}$)`)

/** Of a poem's paragraphs, on average. */
const LEAST_LINES = 3 / 2
/** Of the lines in a book of poems; in prose nearly each ends a sentence. */
const MOST_ENDED = 3 / 4
/** Of a poem's paragraphs, that begin as a speech does: "SONG.", "MR. FLOOD". */
const MOST_SPEECHES = 1 / 3

/**
 * Where in a book of poems a stanza follows another, however their lines end. `begins` has the first line of each
 * paragraph and heading.
 */
export function stanzasAmong(found: readonly string[], begins: readonly number[]) {
  /** Under each heading, its paragraphs. */
  const texts: { at: number; lines: string[] }[][] = []
  begins.forEach((at, n) => {
    const lines = found.slice(at, begins[n + 1])
    if (lines[0].startsWith('# ')) texts.push([])
    else if (!MARK.test(lines[0])) texts.at(-1)?.push({ at, lines })
  })
  const linesOf = (text: (typeof texts)[number]) => text.flatMap(({ lines }) => lines)
  // What the people of a play say in verse are no stanzas.
  const isPoem = (text: (typeof texts)[number]) =>
    linesOf(text).length >= text.length * LEAST_LINES &&
    areVerses(linesOf(text), 1) &&
    text.filter(({ lines }) => isSpeech(lines.slice(0, 2))).length <= text.length * MOST_SPEECHES
  const poems = texts.filter(isPoem)
  const verses = linesOf(poems.flat())
  if (verses.length <= found.length / 2 || !areVerses(verses, MOST_ENDED)) return []
  return poems.flat().flatMap(({ at }) => (MARK.test(found[at - 1]) ? [] : at))
}
