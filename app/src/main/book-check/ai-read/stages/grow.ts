// New paragraphs for chapters far shorter than the rest, and for a book that is short of its goal.

import { idOf } from '../../../book-rules/ids.ts'
import { growWhy, wordsOfBook } from '../../findings.ts'
import { growingPages } from '../../story-pages.ts'
import { growTries } from '../questions.ts'
import { placeIn, type Read, type ReadChapter, unchanged } from '../read.ts'
import { firstUsable, offerParagraphs, storyBefore, triesOn } from './new-paragraphs.ts'

const MOST_CHAPTERS = 40
/** What one answer adds, as a rule. */
const WORDS_EACH = 420

function planOf(read: Read) {
  const check = read.check()
  const offered = check.findings.filter(({ id, kind }) => kind === 'grow' && (check.decided[id] ?? 'yes') === 'yes')
  const promised = offered.reduce((sum, { words = 0 }) => sum + words, 0)
  const needed = Math.max(0, check.goal - wordsOfBook(check) - promised)
  const grown = new Set(offered.map(({ chapter }) => chapter))
  const short = new Set(check.findings.filter(one => one.kind === 'length' && one.expand).map(({ chapter }) => chapter))
  const isShort = (chapter: ReadChapter) => short.has(placeIn(check, chapter))
  const mayGrow = growingPages(read.chapters)
  const plan = unchanged(read)
    .filter(
      chapter =>
        chapter.words &&
        mayGrow[chapter.place] &&
        !grown.has(placeIn(check, chapter)) &&
        (needed > 0 || isShort(chapter)),
    )
    .map(chapter => ({ chapter, isShort: isShort(chapter) }))
    .sort((a, b) => Number(b.isShort) - Number(a.isShort) || a.chapter.words - b.chapter.words)
    .slice(0, MOST_CHAPTERS)
  return { plan, needed, total: Math.min(plan.length, Math.max(short.size, Math.ceil(needed / WORDS_EACH))) }
}

export async function growStage(read: Read) {
  const { plan, needed, total } = planOf(read)
  let left = needed
  read.begin('grow', total)
  for (const [done, { chapter, isShort }] of plan.entries()) {
    if (left <= 0 && !isShort) return
    read.progress(done, chapter.place)
    const grown = await firstUsable(
      read,
      chapter,
      triesOn(read, chapter, part => growTries(storyBefore(read, chapter), part)),
      reason => `New paragraphs for chapter ${chapter.place + 1} not used (${reason})`,
    )
    if (!grown) continue
    const id = idOf('grow', chapter.hash, grown.at)
    await offerParagraphs(read, chapter, grown, { id, kind: 'grow', group: 'Length', why: growWhy(grown.words) })
    left -= grown.words
  }
}
