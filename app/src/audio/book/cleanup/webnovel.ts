import { LOOK_ALIKES, SITES } from './copy-sites.ts'
import { FURNITURE, INLINE_NOTE, NOTES, SITE_WORDS } from './note-patterns.ts'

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

export const skeleton = (text: string) => skeletonWords(text).join('')

/** Whether a text names a site that hosts or copies web novels, however the name is disguised. */
export const namesSite = (text: string) => skeletonWords(text).some(word => SITE_NAME.test(word))

const matchesAny = (patterns: readonly RegExp[], text: string) => patterns.some(pattern => pattern.test(text))
const sendsToSite = (text: string) => SITE_WORDS.test(text.normalize('NFKC')) && namesSite(text)
const isFurniture = (text: string) => matchesAny(FURNITURE, text)
const isNoteSentence = (text: string) =>
  text.length <= LONGEST_SENTENCE && (matchesAny(NOTES, text) || sendsToSite(text))

/** Whether a line or paragraph is wholly a note of a web-novel site, a translator or an editor. */
export function isNote(paragraph: string) {
  const text = paragraph.trim()
  if (!text) return false
  if (isFurniture(text)) return true
  if (text.length > LONGEST_NOTE) return false
  return matchesAny(NOTES, text) || (text.length <= LONGEST_SENTENCE && sendsToSite(text))
}

const sentencesOf = (text: string) => text.split(/(?<=[.!?…]["”’']?)\s+(?=\S)/)
const wordCount = (text: string) => text.match(/[\p{L}\p{N}]+/gu)?.length ?? 0

/** Takes the notes of web-novel sites out of a chapter; `samples` are the first five. */
export function stripWebNovel(text: string) {
  const notes: string[] = []
  const kept: string[] = []
  for (const written of text.split('\n')) {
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

    const rest = line.trim()
    const sentences = isFurniture(rest) ? [] : sentencesOf(rest)
    const story = sentences.length > 1 ? sentences.filter(sentence => !isNoteSentence(sentence)) : sentences
    if (story.length === sentences.length) {
      if (isNote(rest)) notes.push(rest)
      else kept.push(line)
    } else if (wordCount(story.join(' ')) < LEAST_STORY) notes.push(rest)
    else {
      notes.push(...sentences.filter(sentence => !story.includes(sentence)))
      kept.push(story.join(' '))
    }
  }
  const samples = notes.slice(0, 5).map(note => note.replace(/\s+/g, ' ').trim().slice(0, 90))
  return { text: kept.join('\n'), removed: notes.length, samples }
}
