import { countWords, inCapitals } from '../../../common/language/every-script.ts'
import { isSpeech } from '../../book-rules/speech.ts'
import { type Piece, trimmed, wordKey } from '../../book-rules/text.ts'
import { type Draft, isSceneBreak, type Paragraph } from './draft.ts'
import { repeatedPassages } from './passages.ts'
import { standsAlone } from './stands-alone.ts'

const keys = new WeakMap<Paragraph, string>()

/** Two rules read each paragraph. */
function keyOf(paragraph: Paragraph) {
  const known = keys.get(paragraph) ?? wordKey(paragraph.text)
  keys.set(paragraph, known)
  return known
}

const wordsOf = (lineKey: string) => (lineKey ? countWords(lineKey) : 0)

function offerCut(draft: Draft, chapter: number, piece: Piece, why: string, cut = true) {
  const { at, text } = trimmed(piece)
  draft.keepOff(chapter, at, at + text.length)
  draft.add('repeat', chapter, at, text, why, { ...(cut && { cut }), ai: false })
}

/** Masked words, as "d**n", "B***", "17**" and "Mme de ***" are: they are meant to print. */
const MASKED = /(?<![\p{L}\p{Nd}*])(?:\p{L}+(?:\*+\p{L}+)+|(?:\p{L}|\d+)\*{2,})(?![\p{L}*])|\*{3,}/gu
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
  // Behind a word, or before the first one, it may be the sign of a note; one that touches no word may mean itself.
  const isLeft = text[stray + 1] === '*' || /[^\p{L}\p{Nd}]\*\p{L}/u.test(text.slice(Math.max(0, stray - 1), stray + 2))
  const fix = isLeft ? quote.slice(0, stray - piece.at) + quote.slice(stray - piece.at + 1) : ''
  const place = at + text.indexOf(quote)
  draft.keepOff(chapter, place, place + quote.length)
  draft.add('markup', chapter, place, quote, 'A stray * that would print as it is', { fix, ai: false })
}

/** Words from which nobody says a line twice for its sound, as in a refrain or in "He was not coming. He was not coming." */
const NO_REFRAIN = 10
/** A sentence of its own takes up the line before on purpose: "She knew that he was gone. / He was gone." */
const TAKES_UP = /^["“‘]?(?:I|you|s?he|it|we|they|this|that|there|no ?(?:one|body|thing)|and|but)\b/i

/** Whether the line may go that says again the end of the one before, which runs on into it in verse. */
function isStutter(line: string, before: string, words: number) {
  if (/[,;]$/.test(before) || inCapitals(line) || !before.toLowerCase().endsWith(line.toLowerCase())) return false
  return words >= NO_REFRAIN || (line !== before && !TAKES_UP.test(line))
}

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
      const lineKey = keyOf(paragraph)
      // A reply may take up the last words of what was said before it: "— C’est fini ?", "— C’est fini."
      const isReply = line !== before && (isSpeech(line) || /["”」』]$|\p{P}['’]$/u.test(before))
      if (!isReply && keyBefore && wordsOf(lineKey) >= 3 && ` ${keyBefore}`.endsWith(` ${lineKey}`))
        offerCut(
          draft,
          chapter,
          paragraph,
          'This line says again the end of the line before it',
          isStutter(line, before, wordsOf(lineKey)),
        )
      before = line
      keyBefore = lineKey
    }
  })
}

/** Words from which a sentence counts, and from which it is told of alone. */
const COUNTS = 8
const TOLD_ALONE = 12
/** Words from which what stands twice in a chapter, but not in a row, was surely pasted: no refrain or telegram is as long. */
const PASTED = 30
/** The same of several paragraphs: folk tales have the same talk at every door. */
const PASTED_SCENE = 50

/** Nothing but one speech, a letter in italics or a telegram: they may be meant twice, as the wolf says it at every door. */
const isQuoted = (paragraph: string) =>
  /^(?:["“][^"“”]*["”]|‘[^‘]*’|„[^„“”]*[“”]|«[^«»]*»|»[^«»]*«|「[^「」]*」|『[^『』]*』|(\*{1,3}|_)[^*_]*\1)$/.test(
    paragraph.trim(),
  ) || inCapitals(paragraph)

interface Said {
  piece: Piece
  key: string
  words: number
}

/** A sentence typed twice in a row. */
function offerDoubles(draft: Draft, chapter: number, paragraph: Piece, every: readonly Said[]) {
  const doubles = every.filter(({ key, words }, n) => words >= COUNTS && key === every[n - 1]?.key)
  for (const { piece } of doubles) {
    const place = { at: paragraph.at + piece.at, text: piece.text }
    offerCut(draft, chapter, place, 'This sentence is typed twice', standsAlone(paragraph.text, piece))
  }
  return doubles
}

/**
 * The paragraphs that stand in a chapter before, with what may be done about them: a pasted scene goes whole or not at
 * all, or its shorter lines would be left behind.
 */
function repeatedIn(paragraphs: readonly Paragraph[], keys: readonly string[], words: readonly number[]) {
  const mayGo = new Map<Paragraph, boolean>()
  for (const { from, to, first, copies, isRevised } of repeatedPassages(keys, at => words[at] >= COUNTS)) {
    const isInRow = from - first === to - from
    const isMeant = isRevised || (copies > 2 && !isInRow)
    // Before a scene, its break is the one that parts it from what comes now.
    let start = from
    while (!keys[start]) start++
    const scene = paragraphs.slice(start, to)
    if (scene.length === 1) {
      if (isMeant) mayGo.set(scene[0], false)
      continue
    }
    const length = words.slice(start, to).reduce((sum, n) => sum + n, 0)
    const told = scene.filter(({ text }) => !isQuoted(text))
    // Verse and the head of a letter end on a comma, or on nothing.
    const ended = scene.filter(({ text, finished }) => finished.length > 0 || isSceneBreak(text))
    const isPasted =
      length >= (isInRow ? PASTED : PASTED_SCENE) && told.length > 0 && ended.length * 5 >= scene.length * 4
    for (const paragraph of scene) mayGo.set(paragraph, isPasted && !isMeant)
  }
  return mayGo
}

/** Paragraphs and sentences that a chapter says twice. */
export function saidTwice(draft: Draft) {
  draft.chapters.forEach(({ paragraphs }, chapter) => {
    const said = new Set<string>()
    let before = ''
    const solid = paragraphs.filter(({ text }) => text.trim())
    const keys = solid.map(keyOf)
    const lengths = keys.map(wordsOf)
    const repeated = repeatedIn(solid, keys, lengths)
    for (const [n, paragraph] of solid.entries()) {
      const mayGo = repeated.get(paragraph)
      if (mayGo) {
        offerCut(draft, chapter, paragraph, 'This paragraph is already in the chapter, word for word')
        continue
      }
      const every = paragraph.finished
        .map(piece => ({ piece, key: wordKey(piece.text) }))
        .map(sentence => ({ ...sentence, words: wordsOf(sentence.key) }))
      const sentences = every.filter(({ words }) => words >= COUNTS)
      const again = sentences.filter(sentence => said.has(sentence.key))
      const old = again.reduce((sum, { words }) => sum + words, 0)
      const lineKey = keys[n]
      const inRow = lineKey === before
      before = lineKey
      if (again.length && old * 5 >= lengths[n] * 4) {
        const all = again.length === sentences.length
        const what = all ? 'This paragraph is' : `${again.length} of its ${sentences.length} sentences are`
        // Words that stand only here would be lost with it.
        const known = every.reduce((sum, { key, words }) => sum + (said.has(key) ? words : 0), 0)
        const isPasted = inRow
          ? known >= NO_REFRAIN && !inCapitals(paragraph.text)
          : known >= PASTED && !isQuoted(paragraph.text)
        const cut = known >= lengths[n] && isPasted && mayGo !== false
        offerCut(draft, chapter, paragraph, `${what} already in the chapter, word for word`, cut)
        continue
      }
      const doubles = offerDoubles(draft, chapter, paragraph, every)
      for (const { piece, words } of again)
        if (words >= TOLD_ALONE && !doubles.some(double => double.piece === piece))
          offerCut(
            draft,
            chapter,
            { at: paragraph.at + piece.at, text: piece.text },
            'This sentence is already in the chapter, word for word',
            words >= PASTED && standsAlone(paragraph.text, piece),
          )
      for (const sentence of every) said.add(sentence.key)
    }
  })
}
