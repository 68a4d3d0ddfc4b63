import { type Piece, trimmed } from '../../book-rules/text.ts'
import { type Draft, isSceneBreak } from './draft.ts'
import { standsAlone, wholeSentences } from './sentences.ts'

/** A line or sentence by its words alone. */
const key = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{Nd}]/gu, ' ')
    .replace(/ +/g, ' ')
    .trim()

const wordsOf = (lineKey: string) => (lineKey ? lineKey.split(' ').length : 0)

function offerCut(draft: Draft, chapter: number, piece: Piece, why: string, cut = true) {
  const { at, text } = trimmed(piece)
  draft.keepOff(chapter, at, at + text.length)
  draft.add('repeat', chapter, at, text, why, { ...(cut && { cut }), ai: false })
}

/** A word masked with asterisks, as "d**n", "B***" and "17**" are: they are meant to print. */
const MASKED = /(?<![\p{L}\p{Nd}*])(?:\p{L}+(?:\*+\p{L}+)+|(?:\p{L}|\d+)\*{2,})(?![\p{L}*])/gu
/** Bold, with both its ends: the book's files set it so. */
const STRONG = /(?<!\*)(\*{2,3})(?=[^\s*])[^*]{1,600}(?<=\S)\1(?!\*)/g

/** Where the first asterisk stands that belongs to no pair of emphasis marks; -1 when all do. */
function strayAsterisk(paragraph: string): number {
  if (!paragraph.includes('*')) return -1
  const meant = (words: string) => words.replaceAll('*', 'x')
  const text = paragraph.replace(STRONG, meant).replace(MASKED, meant)
  const pair = text.search(/(?<=\p{L})\*\*(?!\*)|(?<!\*)\*\*(?=\p{L})/u)
  if (pair >= 0) return pair
  const places = Array.from(text.matchAll(/\*/g), ({ index }) => index)
  if (places.length % 2 === 0) return -1
  let open = -1
  for (const at of places) {
    if (open < 0 && /[^\s*]/.test(text[at + 1] ?? ' ')) open = at
    else if (open >= 0 && /\S/.test(text[at - 1] ?? ' ')) open = -1
    else return at
  }
  return open
}

const LONGEST_MARKUP = 600

function offerMarkup(draft: Draft, chapter: number, { at, text }: Piece) {
  const stray = strayAsterisk(text)
  if (stray < 0) return
  const sentence = draft.chapters[chapter].sentenceAt(at + stray)
  const from = sentence.at - at
  const piece = trimmed({ at: from, text: text.slice(from, Math.max(sentence.end - at, stray + 1)) })
  const quote = piece.text
  if (!quote || quote.length > LONGEST_MARKUP) return
  // One that touches no word may be a sign: "3 * 4", "a star (*)", "Lady M*".
  const isSign = /(?:[\s("“‘]| \p{Lu})\*[\s)"”’]$/u.test(text.slice(Math.max(0, stray - 2), stray + 2))
  const fix = isSign ? '' : quote.slice(0, stray - piece.at) + quote.slice(stray - piece.at + 1)
  const place = at + text.indexOf(quote)
  draft.keepOff(chapter, place, place + quote.length)
  draft.add('markup', chapter, place, quote, 'A stray * that would print as it is', { fix, ai: false })
}

/** Its sentence runs on into the next line, where a refrain is no slip. */
const isVerse = (line: string) => /[,;]$/.test(line)

/** Stray emphasis marks, and lines that say again the end of the line before. */
export function markupAndEchoedLines(draft: Draft) {
  draft.chapters.forEach(({ paragraphs }, chapter) => {
    let before = ''
    let keyBefore = ''
    for (const paragraph of paragraphs) {
      const line = paragraph.text.trim()
      if (!line) continue
      if (isSceneBreak(line)) {
        before = keyBefore = ''
        continue
      }
      offerMarkup(draft, chapter, paragraph)
      const lineKey = key(line)
      // A reply may take up the last words of the speech before it.
      const isReply = /["”]$|\p{P}['’]$/u.test(before) && line !== before
      if (!isReply && keyBefore && wordsOf(lineKey) >= 3 && ` ${keyBefore}`.endsWith(` ${lineKey}`))
        offerCut(draft, chapter, paragraph, 'This line says again the end of the line before it', !isVerse(before))
      before = line
      keyBefore = lineKey
    }
  })
}

/** Words from which a sentence counts, and from which it is cut alone. */
const COUNTS = 8
const CUT_ALONE = 12

/** Nothing but one speech. People say a thing twice: the wolf does at every door. */
const isSpoken = (paragraph: string) => /^(?:["“][^"“”]*["”]|‘[^‘]*’)$/.test(paragraph.trim())

/** Paragraphs and sentences that a chapter says twice. */
export function saidTwice(draft: Draft) {
  draft.chapters.forEach(({ paragraphs }, chapter) => {
    const said = new Set<string>()
    for (const paragraph of paragraphs) {
      const every = wholeSentences(paragraph.text)
        .map(piece => ({ piece, key: key(piece.text) }))
        .map(sentence => ({ ...sentence, words: wordsOf(sentence.key) }))
      const sentences = every.filter(({ words }) => words >= COUNTS)
      const again = sentences.filter(sentence => said.has(sentence.key))
      const old = again.reduce((sum, { words }) => sum + words, 0)
      if (again.length && old * 5 >= wordsOf(key(paragraph.text)) * 4) {
        const all = again.length === sentences.length
        const what = all ? 'This paragraph is' : `${again.length} of its ${sentences.length} sentences are`
        // Words that stand only here would be lost with it.
        const known = every.reduce((sum, { key, words }) => sum + (said.has(key) ? words : 0), 0)
        const cut = known >= wordsOf(key(paragraph.text)) && !isSpoken(paragraph.text)
        offerCut(draft, chapter, paragraph, `${what} already in the chapter, word for word`, cut)
        continue
      }
      for (const { piece, words } of again)
        if (words >= CUT_ALONE)
          offerCut(
            draft,
            chapter,
            { at: paragraph.at + piece.at, text: piece.text },
            'This sentence is already in the chapter, word for word',
            standsAlone(paragraph.text, piece),
          )
      for (const sentence of every) said.add(sentence.key)
    }
  })
}
