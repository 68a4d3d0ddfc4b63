// A few of a book's own sentences, to hear it before it is recorded.

import type { Chapter } from '../../book/project/records.ts'
import { splitSentences, words } from '../../book/speech/segment.ts'
import type { Book } from '../projects/book.ts'
import { SOLO_PASSAGE } from './defaults.ts'

export const FRONT_MATTER =
  /^\s*(?:contents|table of contents|preface|foreword|introduction|acknowledg|dedication|copyright|epigraph|title page)/i

/** The first chapter of which `take` makes something; the story's own before the front matter. */
function firstOf<Passage>(book: Book, take: (chapter: Chapter) => Passage | null) {
  const { chapters } = book.data
  const isStory = ({ title }: { title: string }) => !FRONT_MATTER.test(title)
  for (const { id } of [...chapters.filter(isStory), ...chapters.filter(entry => !isStory(entry))]) {
    const passage = take(book.chapter(id))
    if (passage) return passage
  }
  return null
}

const proseOf = ({ paragraphs }: Chapter) => paragraphs.filter(paragraph => /\p{L}{3}/u.test(paragraph))

export interface PreviewPassage {
  title: string
  /** The sentences of each paragraph. */
  paras: string[][]
  /** The paragraph that is heard as if it opened a new scene. */
  scene: number
}

function previewIn(chapter: Chapter): PreviewPassage | null {
  const paras: string[][] = []
  for (const paragraph of proseOf(chapter)) {
    if (paras.length >= 3 || words(paras.flat().join(' ')) >= 60) break
    const sentences = splitSentences(paragraph)
      .map(sentence => sentence.trim())
      .filter(sentence => /\p{L}{2}/u.test(sentence) && words(sentence) <= 40)
    if (sentences.length) paras.push(sentences.slice(0, paras.length === 1 ? 1 : 2))
  }
  return paras.length >= 2 ? { title: chapter.title, paras, scene: 2 } : null
}

export const previewPassage = (book: Book): PreviewPassage =>
  firstOf(book, previewIn) ?? { title: 'Chapter One', paras: [splitSentences(SOLO_PASSAGE)], scene: 2 }

/** A text of at most 600 characters that ends with a sentence, or else with a whole word. */
export function cutShort(text: string) {
  if (text.length <= 600) return text
  const cut = text.slice(0, 600)
  const end = [...cut.matchAll(/(?:[.?!]|\.”) /g)].at(-1)
  if (end && end.index > 200) return cut.slice(0, end.index + end[0].length).trimEnd()
  return `${cut.replace(/\s\S*$/, '')}…`
}

function openingOf(chapter: Chapter) {
  let text = ''
  for (const paragraph of proseOf(chapter)) {
    if (text.length >= 300) break
    text += (text && '\n\n') + paragraph
  }
  return text.length >= 80 ? cutShort(text) : null
}

export const auditionPassage = (book: Book) => firstOf(book, openingOf) ?? SOLO_PASSAGE
