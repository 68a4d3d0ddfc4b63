import { countWords } from '../../../common/every-script.ts'

/** No English page does without them: they are a quarter of its words, and one in twenty at most of any other language's. */
const LITTLE_WORDS =
  /(?<![\p{L}\p{M}])(?:the|and|of|to|with|that|was|had|his|her|for|you|is|are|this)(?![\p{L}\p{M}])/giu
const SHARE = 0.12
/** What even a paragraph has that is mostly names. */
const LEAST_SHARE = 0.08
const LEAST_WORDS = 20
/** More paragraphs in another language than this, and the book is in two. */
const FOREIGN = 0.1
/** A few pages tell it. */
const READ = 40_000

const shareIn = (text: string, words: number) => (text.match(LITTLE_WORDS)?.length ?? 0) / words

/** Whether a text is surely English; false for a few words, and for one in two languages. */
export function readsEnglish(text: string) {
  const sample = text.slice(0, READ)
  const words = countWords(sample)
  if (words < LEAST_WORDS || shareIn(sample, words) < SHARE) return false
  const shares = sample.split('\n').flatMap(paragraph => {
    const words = countWords(paragraph)
    return words < LEAST_WORDS ? [] : shareIn(paragraph, words)
  })
  return shares.filter(share => share < LEAST_SHARE).length <= shares.length * FOREIGN
}
