import { head, trimmed, wordsFrom } from '../../book-rules/text.ts'
import { type Draft, isSceneBreak, STOP } from './draft.ts'

const firstWord = (sentence: string) => /^["“‘(]?([\p{L}\p{M}'’]+)/u.exec(sentence)?.[1]

/** The first eight words; none for speech, which may well begin alike. */
function openingWords(sentence: string): string[] {
  if (/^["“‘]/.test(sentence)) return []
  const words: string[] = []
  for (const [word] of sentence.matchAll(/[\p{L}\p{M}\p{Nd}'’]+/gu)) if (words.push(word.toLowerCase()) === 8) break
  return words
}

/** How many findings of each sort a chapter gets. */
const MOST_ALIKE = 4
const MOST_DRAFTS = 6

/** Three sentences in a row that begin alike, and neighbours that open on the same words. */
export function rhythm(draft: Draft) {
  draft.chapters.forEach(({ paragraphs }, chapter) => {
    let alike = 0
    let drafts = 0
    let before: string[] = []
    for (const paragraph of paragraphs) {
      if (!paragraph.text.trim()) continue
      if (isSceneBreak(paragraph.text)) {
        before = []
        continue
      }
      let last: string | undefined
      let inRow = 0
      for (const piece of paragraph.sentences) {
        const text = piece.text.trim()
        const at = paragraph.at + trimmed(piece).at
        const word = firstWord(text)
        inRow = word && word === last ? inRow + 1 : 1
        last = word
        if (word && inRow === 3 && alike < MOST_ALIKE && !/^["“]/.test(text)) {
          const why = `Three sentences in a row begin with “${word}”`
          const hint = `begin it another way than “${word}”`
          if (draft.onSentence('rhythm', chapter, at, why, { soft: true, hint })) alike++
        }
        const opening = openingWords(text)
        const differs = opening.findIndex((word, n) => word !== before[n])
        const same = opening.slice(0, Math.max(0, differs))
        if (
          draft.english &&
          drafts < MOST_DRAFTS &&
          same.length >= 4 &&
          same.filter(word => !STOP.has(word)).length >= 2
        ) {
          const start = text.split(/\s+/, same.length).join(' ')
          const why = `This sentence opens on the same words as the one before it (“${start}…”)`
          const hint = `say it once: join the two sentences, or begin this one another way than “${start}”`
          if (draft.onSentence('rhythm', chapter, at, why, { hint })) drafts++
        }
        before = opening
      }
    }
  })
}

/** Above these the rule scan tells of them. */
const VERY_LONG_SENTENCE = 70
const VERY_LONG_PARAGRAPH = 380

/** Sentences and paragraphs long enough to tire a reader. */
export function longLines(draft: Draft) {
  draft.chapters.forEach(({ paragraphs }, chapter) => {
    for (const { at, sentences } of paragraphs)
      for (const piece of sentences) {
        const words = wordsFrom(45, piece.text)
        if (words < 45 || words >= VERY_LONG_SENTENCE) continue
        const why = `A sentence of ${words} words, where most published fiction keeps to under 30`
        const hint = 'split it into two or three sentences; keep every detail and the order of events'
        draft.onSentence('longline', chapter, at + trimmed(piece).at + 1, why, { soft: true, hint })
      }
    for (const { at, text: paragraph } of paragraphs) {
      const words = wordsFrom(120, paragraph)
      if (words < 120 || words >= VERY_LONG_PARAGRAPH) continue
      const why = `A paragraph of ${words} words, where published fiction averages about 25: look for the place the focus shifts and start a new paragraph there`
      draft.add('longpara', chapter, at, head(paragraph, 160), why, { soft: true, ai: false })
    }
  })
}
