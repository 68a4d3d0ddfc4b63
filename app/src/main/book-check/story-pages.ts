import { isMatter, OF_AUTHOR } from '../../common/language/matter.ts'
import { clamp } from '../../common/values.ts'
import { numberOfTitle } from '../book-rules/chapter-label.ts'

const GREATER = new Set(['part', 'book', 'volume'])
/** A part's own page has a line or two. */
const LEAST_PART = 50
/** Words of a few lines: the fewer of them, the shorter the chapters are. */
const FEW = { least: 100, most: 300 }

/** Half of the book is in chapters at least so long. However many pages of thanks there are, they don't change that. */
function usualLength(lengths: readonly number[], all: number) {
  let half = all / 2
  return lengths.toSorted((a, b) => b - a).find(words => (half -= words) <= 0) ?? 0
}

/**
 * Which of a book's pages tell its story, by their places. No list holds the names of all others, so a page with a name and
 * no number is none either when it has a few lines where the chapters have pages: "For My Mother", "Impressum". Thanks and
 * the like may be longer, but stand near the book's ends.
 */
export function storyPages(chapters: readonly { title: string; words: number }[]) {
  const lengths = chapters.map(({ words }) => words)
  const all = lengths.reduce((sum, words) => sum + words, 0)
  const usual = usualLength(lengths, all)
  const least = Math.min(FEW.least, usual / 3)
  let before = 0
  return chapters.map(({ title, words }) => {
    const isNearEnd = Math.min(before, all - before) < all / 10
    before += words
    if (isMatter(title)) return false
    if (!title.trim() || !words) return true
    const counts = numberOfTitle(title)?.counts
    if (counts === undefined) return words >= (isNearEnd ? clamp(usual / 8, least, FEW.most) : least)
    return !GREATER.has(counts) || words >= LEAST_PART
  })
}

/** What opens, parts or ends a story, in the languages that books are written in. */
const TELLS =
  /^\s*(?:(?:\p{L}+ )?\p{Nd}{1,3}\s*[.:–—-]\s*)?(?:pr[oóò]l[oóò]o?g|[eé]p[ií]l[oóò]o?g|prelude|interlude|intermission|intermezzo|zwischenspiel|coda(?!\p{L})|пролог|эпилог|епілог|πρ[οό]λογ|επ[ιί]λογ|פרולוג|אפילוג|序[章幕]|終[章幕]|终章|尾[声聲]|楔子|引子|幕間|プロローグ|エピローグ|프롤로그|에필로그|서장|종장)/iu

/**
 * The pages that may get new paragraphs: an event may well belong into the prologue, however short that is meant to be. A
 * "Prólogo del autor" is a foreword.
 */
export function growingPages(chapters: readonly { title: string; words: number }[]) {
  const isStory = storyPages(chapters)
  return chapters.map(({ title }, at) => isStory[at] || (TELLS.test(title) && !OF_AUTHOR.test(title.toLowerCase())))
}
