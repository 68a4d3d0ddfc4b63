import { chapterName, grouped } from '../../book-rules/text.ts'
import { storyPages } from '../story-pages.ts'
import type { Draft } from './draft.ts'

/** A book short of its goal, and chapters longer than asked or far shorter than the rest. */
export function lengths(draft: Draft) {
  const { chapters, words: total, options } = draft
  const { goal = 0, chapterWords: wish = 0 } = options
  if (total * 100 < goal * 97) {
    const short = goal - total
    const why = `The book has ${grouped(total)} words, ${grouped(short)} short of its goal of ${grouped(goal)}. Expanding the shortest chapters closes the gap.`
    draft.add('length', -1, -1, '', why, { soft: true, ai: false, short })
  }
  chapters.forEach((chapter, index) => {
    const { words } = chapter
    if (!wish || words <= 1.6 * wish || words - wish < 150) return
    const why = `${grouped(words)} words, where the brief asks for about ${grouped(wish)} a chapter`
    draft.add('toolong', index, -1, chapterName(chapter, index), why, { soft: true, ai: false })
  })
  // A dedication is short, and no page about the author wants more story.
  const isStory = storyPages(chapters)
  const story = chapters.flatMap((chapter, index) => (isStory[index] ? [{ ...chapter, index }] : []))
  const middle = story.map(({ words }) => words).sort((a, b) => a - b)[story.length >> 1] ?? 0
  for (const { index, words } of story) {
    if (!words || words * 10 >= middle * 7 || (wish && words >= wish)) continue
    const why = `Much shorter than the others: ${grouped(words)} words, where most have about ${grouped(middle)}`
    draft.add('length', index, -1, chapterName(chapters[index], index), why, { soft: true, ai: false, expand: true })
  }
}
