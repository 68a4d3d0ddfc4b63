import { countWords } from '../../../common/every-script.ts'

/** No English page does without them: they are a quarter of its words, and one in twenty at most of any other language's. */
const LITTLE_WORDS =
  /(?<![\p{L}\p{M}])(?:the|and|of|to|with|that|was|had|his|her|for|you|is|are|this)(?![\p{L}\p{M}])/giu
const SHARE = 0.12
const LEAST_WORDS = 20
/** A few pages tell it. */
const READ = 40_000

/** Whether a text is surely English; false for a few words. */
export function readsEnglish(text: string) {
  const sample = text.slice(0, READ)
  const words = countWords(sample)
  return words >= LEAST_WORDS && (sample.match(LITTLE_WORDS)?.length ?? 0) >= words * SHARE
}
