// What the stages that add to a chapter share.

import { paragraphAhead } from '../../moved-findings.ts'
import type { BookFinding } from '../../types.ts'
import { type Growth, readGrow } from '../answers/paragraphs.ts'
import { askedInParts } from '../in-parts.ts'
import type { Question } from '../questions.ts'
import type { Read, ReadChapter } from '../read.ts'
import { before } from '../story-so-far.ts'

export const storyBefore = (read: Read, { place }: ReadChapter) =>
  before({ chapters: read.chapters, notes: read.check().notes }, place, 0.6 * read.budget).story

/** Each try is shown as much of the chapter as the AI can read at once: of a long one, the next part. */
export function triesOn(read: Read, chapter: ReadChapter, triesOf: (chapter: ReadChapter) => Question[]) {
  const byPart = askedInParts(read.tokens, chapter.text, text => triesOf({ ...chapter, text }))
  return byPart[0].map((_, n) => byPart[n % byPart.length][n])
}

/** The first of the tries whose paragraphs can be used. `unused` words the log's line for each that can't. */
export async function firstUsable(
  read: Read,
  chapter: ReadChapter,
  tries: Question[],
  unused: (reason: string) => string,
) {
  for (const question of tries) {
    const answer = await read.ask(question)
    if (answer === undefined) break
    const grown = readGrow(answer, chapter.text, read.vocabulary)
    if (!('failed' in grown)) return grown
    read.desk.log('info', unused(grown.failed))
  }
  return undefined
}

export function offerParagraphs(
  read: Read,
  chapter: ReadChapter,
  grown: Growth,
  names: Pick<BookFinding, 'id' | 'kind' | 'group' | 'why' | 'beat'>,
) {
  const ctx = paragraphAhead(grown.quote)
  return read.keep(chapter, (check, place) => {
    // New paragraphs in a place where the last ones were turned down are a new offer.
    check.findings = check.findings.filter(({ id }) => id !== names.id)
    delete check.decided[names.id]
    check.findings.push({ ...names, ...grown, by: 'ai', chapter: place, hash: chapter.hash, ctx })
  })
}
