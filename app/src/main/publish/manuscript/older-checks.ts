// Checks that older copies of the suite kept have no samples of their chapters' wording.

import type { CheckedChapter } from './check-file.ts'

/** Fewer words may well give no sample. */
const ENOUGH_WORDS = 100
/** Since then italics and notes come along from Word files and e-books. */
const MOST_APART = 5

export const lacksSample = ({ sig, words }: Pick<CheckedChapter, 'sig' | 'words'>) =>
  !sig.length && words >= ENOUGH_WORDS

/** A chapter whose text is not there any more takes the sample of the one that has its length, and its title if several do. */
export function withSamples(old: readonly CheckedChapter[], now: readonly CheckedChapter[]) {
  if (!old.some(lacksSample)) return [...old]
  const [was, is] = [old, now].map(chapters => new Set(chapters.map(({ hash }) => hash)))
  const changed = now.filter(({ hash }) => !was.has(hash))
  return old.map(chapter => {
    if (!lacksSample(chapter) || is.has(chapter.hash)) return chapter
    const alike = changed.filter(({ words }) => Math.abs(words - chapter.words) <= MOST_APART)
    const same = alike.length === 1 ? alike[0] : alike.find(({ title }) => title === chapter.title)
    return same ? { ...chapter, sig: same.sig } : chapter
  })
}
