import { endsSentence } from '../../../common/language/every-script.ts'
import { gather } from '../../book-rules/gather.ts'
import type { Sentence } from '../../book-rules/sentences.ts'
import { stretches } from '../../book-rules/stretches.ts'
import { type Chapter, type Draft, pastAllowance } from './draft.ts'

/** A semicolon with the space that French sets before it, what stands before the next letter, and that letter. */
const SEMICOLON = /([ \u00a0\u202f]?);([ \t]+["“‘(]?)(\p{L})/gu

function isList({ text }: Sentence) {
  const parts = text.split(';')
  return parts.length > 2 && parts.every(part => part.includes(','))
}

const JOINER = '(?:(?:and|but|so|yet|then|still|now|instead|rather|besides|however),? )?'
const PRONOUN = "(?:I|s?he|we|they|(?:it|you|there)(?=['’]| (?!and |or |too\\b)))\\b(?!,)"
const FINITE = "(?:(?:was|were|is|are|ha[ds]|have|did|does|[cw]ould|should|must|might)(?:n['’]t)?|will|can)\\b"
const SUBJECT = String.raw`(?:the|an?|his|her|its|their|my|y?our|this|these|those|no|nobody|nothing|every\w*|\p{Lu}[\p{L}.]*)`
const NO_CLAUSE_OF_ITS_OWN = '(?!(?:who|which|that|where|when|s?he|I|we|they|you) )'

/** How a clause begins that can be a sentence: a subject, and its verb close behind. */
const CLAUSE = new RegExp(
  `^${JOINER}(?:${PRONOUN}|${SUBJECT} (?:${NO_CLAUSE_OF_ITS_OWN}[\\p{L}'’-]+ ){0,3}${FINITE})`,
  'u',
)
const LEANS_ON_MORE = /^(?:when(?:ever)?|while|if|because|although|though|since|as|after|before|whether|that)\b[^,]*$/i

/** Full stops would leave whole sentences, and no "A peppermint.", "at 5 a.m.." or half an aside between dashes. */
function joinsSentences({ text }: Sentence) {
  if (/[.!?…]["”’)]*\s?;|:.*;|\([^)]*;|[—–][^—–]*;[^—–]*[—–]/.test(text)) return false
  const [first, ...others] = text.split(';').map(part => part.replace(/["“”]|^\s*[‘(]/g, '').trim())
  return !LEANS_ON_MORE.test(first) && others.every(part => CLAUSE.test(part))
}

/** A longer one is not split unread. */
const LONGEST_SPLIT = 2000

/** A line that runs on and is longer is a paragraph cut in the middle. */
const LONGEST_VERSE = 90

interface Hit {
  at: number
  sentence: Sentence
}

/** Where a line of verse runs on into the next, a full stop would break more than a sentence. */
function versesOf({ paragraphs }: Chapter) {
  const verses = stretches()
  const lines = paragraphs.filter(({ text }) => text.trim())
  const runsOn = lines.map(({ text }) => text.length <= LONGEST_VERSE && !endsSentence(text))
  for (const [n, { at, text }] of lines.entries()) {
    const isVerse = (runsOn[n] && n + 1 < lines.length) || (runsOn[n - 1] && text.length <= LONGEST_VERSE)
    if (isVerse) verses.add(at, at + text.length)
  }
  return verses
}

function hitsOf(chapter: Chapter): Hit[] {
  const { text, sentenceAt } = chapter
  const hits: Hit[] = []
  const verses = text.includes(';') ? versesOf(chapter) : stretches()
  let sentence: Sentence | undefined
  let list = false
  for (const { 1: space, index } of text.matchAll(SEMICOLON)) {
    const at = index + space.length
    if (verses.meets(at, at + 1)) continue
    if (!sentence || at >= sentence.end) {
      sentence = sentenceAt(at)
      list = isList(sentence)
    }
    if (!list) hits.push({ at, sentence })
  }
  return hits
}

/** The sentence with a full stop for each of these semicolons, which stand at places of the chapter. */
const split = (sentence: Sentence, places: Set<number>) =>
  sentence.text.replace(SEMICOLON, (whole, space: string, gap: string, letter: string, at: number) =>
    places.has(sentence.at + at + space.length) ? `.${gap}${letter.toUpperCase()}` : whole,
  )

/** So many in 1,000 words, through a whole book, are its author's way to write: Trollope has 5, and Brontë 25. */
const OWN_WAY = 4
const WHOLE_BOOK = 20_000

/** Semicolons past what published fiction uses. Where they are the author's way, each chapter is told of once. */
export function semicolons(draft: Draft) {
  const everyHit = draft.chapters.map(hitsOf)
  const isOwnWay = draft.words >= WHOLE_BOOK && everyHit.flat().length * 1000 > OWN_WAY * draft.words
  for (const [chapter, hits] of everyHit.entries()) {
    const allowed = Math.max(1, Math.floor(draft.chapters[chapter].words / 1000))
    const bySentence = new Map<Sentence, number[]>()
    for (const { at, sentence } of pastAllowance(hits, allowed, Math.round)) gather(bySentence, sentence, at)
    const why = `Semicolons: ${hits.length} in this chapter, where published fiction uses about one in every 1,000 words or fewer`
    for (const [sentence, places] of bySentence) {
      const splits = !isOwnWay && sentence.text.length <= LONGEST_SPLIT && joinsSentences(sentence)
      const fix = splits ? split(sentence, new Set(places)) : ''
      if (draft.take(chapter, sentence.at))
        draft.add('semicolon', chapter, sentence.at, sentence.text, why, { fix, ai: false, soft: true })
      else if (splits)
        draft.onSentence('semicolon', chapter, sentence.at, why, { hint: 'split the sentence where the semicolon is' })
      if (isOwnWay) break
    }
  }
}
