import { countWords, endsSentence } from '../../../common/language/every-script.ts'
import { LOOK_ALIKES, SITES } from './copy-sites.ts'
import {
  APPEALS,
  CLAIMS,
  FURNITURE,
  INLINE_NOTE,
  LABELS,
  LEAD_IN,
  NOTES,
  OF_THIS_TEXT,
  SENTENCE,
  SITE_WORDS,
  TO_READER,
} from './note-patterns.ts'

/** A longer paragraph is story with a note inside. */
const LONGEST_NOTE = 320
const LONGEST_SENTENCE = 240
/** With fewer words left over, what stands round a note is part of it. */
const LEAST_STORY = 5

const PLAIN = new Map(Object.entries(LOOK_ALIKES).flatMap(([plain, signs]) => [...signs].map(sign => [sign, plain])))
const DOMAIN_TAIL = '(?:com|net|org|co|io|me|dotcom|dotnet|dotorg|scom)?'
const SITE_NAME = new RegExp(`^(?:${SITES.join('|')})${DOMAIN_TAIL}$`)
const LETTERS_APART = /(?<!\w)[a-z](?:[ \t]+[a-z](?!\w)){3,}/g

/** A text's words with the disguises of copying sites undone: letters apart, marks inside, borrowed letters. */
const skeletonWords = (text: string) =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[^a-z\s]/g, sign => PLAIN.get(sign) ?? sign)
    .replace(LETTERS_APART, letters => letters.replace(/[ \t]+/g, ''))
    .replace(/[^a-z\s]+/g, '')
    .split(/\s+/)
    .filter(Boolean)

/** Whether a text names a site that hosts or copies web novels, however the name is disguised. */
export const namesSite = (text: string) => skeletonWords(text).some(word => SITE_NAME.test(word))

const matchesAny = (patterns: readonly RegExp[], text: string) => patterns.some(pattern => pattern.test(text))
const sendsToSite = (text: string) => SITE_WORDS.test(text.normalize('NFKC')) && namesSite(text)
const isFurniture = (text: string) => matchesAny(FURNITURE, text)
const isLabel = (text: string) => matchesAny(LABELS, text) && !SENTENCE.test(text)
const isPlainNote = (text: string) =>
  matchesAny(NOTES, text) || isLabel(text) || (text.length <= LONGEST_SENTENCE && sendsToSite(text))

/** In quotation marks, or a whole paragraph behind a dash. */
const SPEECH =
  /^[—–].*|“[^”]*”?|"[^"]*"?|«[^»]*»?|「[^」]*」?|(?<![^\s(—–])(?:‘(?:[^’]|’(?=\p{L}))*’?|'(?:[^']|'(?=\p{L}))*'?)/gu

interface Sentence {
  text: string
  /** The same with what the story's people say blanked out: they may speak of any book, and ask for anything. */
  told: string
}

function sentencesOf(paragraph: string): Sentence[] {
  const told = paragraph.replace(SPEECH, speech => '"'.repeat(speech.length))
  let at = 0
  return paragraph.split(/(?<=[.!?…]["”’']?)\s+(?=\S)/).map(text => {
    const from = paragraph.indexOf(text, at)
    at = from + text.length
    return { text, told: told.slice(from, at) }
  })
}

/** `like` a note is a sentence in a note's words that speaks neither of this text, nor of a site, nor to the reader. */
function kindOf({ text, told }: Sentence): 'note' | 'like' | 'story' {
  if (text.length > LONGEST_SENTENCE) return 'story'
  if (isPlainNote(text)) return 'note'
  const appeals = APPEALS.flatMap(pattern => pattern.exec(told)?.index ?? [])
  if (!appeals.length && !matchesAny(CLAIMS, told)) return 'story'
  const asksReader = appeals.some(at => LEAD_IN.test(told.slice(0, at)) || TO_READER.test(told))
  return asksReader || OF_THIS_TEXT.test(told) || namesSite(told) ? 'note' : 'like'
}

/** A paragraph's sentences that are notes, and its others. Beside a note, a short one's likes are more of the same. */
function sorted(paragraph: string) {
  const sentences = sentencesOf(paragraph)
  const kinds = sentences.map(kindOf)
  const likesGo = kinds.includes('note') && paragraph.length <= LONGEST_NOTE
  const goes = (n: number) => kinds[n] === 'note' || (likesGo && kinds[n] === 'like')
  const texts = sentences.map(({ text }) => text)
  return { notes: texts.filter((_, n) => goes(n)), story: texts.filter((_, n) => !goes(n)) }
}

const isWholeNote = (text: string) => isFurniture(text) || (text.length <= LONGEST_NOTE && isPlainNote(text))

/** Whether a line or paragraph is wholly a note of a web-novel site, a translator or an editor. */
export function isNote(paragraph: string) {
  const text = paragraph.trim()
  return text !== '' && (isWholeNote(text) || (text.length <= LONGEST_NOTE && sorted(text).notes.length > 0))
}

/** A line broken at the edge of a page, whose sentence goes on in the next. */
const runsOn = (line: string, next: string) =>
  next !== '' && line.length >= 35 && /^\s*\p{Ll}/u.test(next) && !endsSentence(line)

/** The lines, those of one sentence together: half of one may read like a site's furniture. */
function sentencesOnLines(text: string) {
  const found: string[] = []
  let before = ''
  for (const line of text.split('\n')) {
    if (before && runsOn(before.trimEnd(), line)) found[found.length - 1] += `\n${line}`
    else found.push(line)
    before = line
  }
  return found
}

/** With marks inside, such as apostrophes, a word counts as more: so little is left of a story but seldom. */
const sizeOf = (story: string) => Math.max(countWords(story), story.match(/[\p{L}\p{N}]+/gu)?.length ?? 0)

/** Takes the notes of web-novel sites out of a chapter; `samples` are the first five. */
export function stripWebNovel(text: string) {
  const notes: string[] = []
  const kept: string[] = []
  for (const written of sentencesOnLines(text)) {
    if (!written.trim()) {
      kept.push(written)
      continue
    }
    let line = ''
    let at = 0
    for (const note of written.matchAll(INLINE_NOTE)) {
      notes.push(note[0])
      line += written.slice(at, note.index).trimEnd()
      at = note.index + note[0].length
    }
    line += written.slice(at)

    const rest = line.trim().replaceAll('\n', ' ')
    const { notes: found, story } = sorted(rest)
    if (!found.length || isFurniture(rest)) {
      if (isWholeNote(rest)) notes.push(rest)
      else kept.push(line)
    } else if (sizeOf(story.join(' ')) < LEAST_STORY) notes.push(rest)
    else {
      for (const note of found) notes.push(note)
      kept.push(story.join(' '))
    }
  }
  const samples = notes.slice(0, 5).map(note => note.replace(/\s+/g, ' ').trim().slice(0, 90))
  return { text: kept.join('\n'), removed: notes.length, samples }
}
