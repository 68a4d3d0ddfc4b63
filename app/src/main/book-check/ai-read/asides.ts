// What the AI says about its task is no text of the book. It says it in any words and in any language, so it is known by
// its form and its place alone. Every answer that may become text comes through here first.

import { sharedAfter } from '../../../common/records/shared-words.ts'
import { mayBeEnglish } from '../../book-rules/language.ts'
import lists from '../../book-rules/lists.json' with { type: 'json' }
import { sentencesIn } from '../../book-rules/sentences.ts'
import { isSpeech } from '../../book-rules/speech.ts'
import { lengthOf } from '../../book-rules/text.ts'

// Around new paragraphs

/** In words; where all paragraphs are short, half of the longest. */
const LONGEST = 25

/** A label in capitals, and a line that leads to more or broke off: with either at its end no text reads whole. */
const NO_END = /^\p{Lu}{3,} ?[:：]|[\p{Ll},;:：]$/u
/** Tom shook his head. “No.” */
const ENDS_AS_SPEECH = /[.!?…。！？][”"»“」』]$/

/**
 * The new lines without what the AI says before and after them. A short last line of the story goes with it: the text reads
 * whole without one.
 */
export function withoutAsides(lines: readonly string[], chapter: string) {
  // "- I kept the tense" is a list, unless people speak so in this book.
  const isListed = (line: string) => /^- /.test(line) && !/^\s*- /m.test(chapter)
  const isSaid = (line: string) => (isSpeech(line) && !isListed(line)) || ENDS_AS_SPEECH.test(line)
  const longest = Math.min(LONGEST, Math.max(...lines.map(lengthOf)) / 2)
  const isStory = (line: string) => isSaid(line) || lengthOf(line) > longest
  const from = lines.findIndex(isStory)
  return lines.slice(Math.max(0, from), lines.findLastIndex(line => isStory(line) && !NO_END.test(line)) + 1)
}

// In place of a sentence

const LITTLE = new Set(lists.stop)
/** With their marks, or Hindi would fall apart. */
const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{M}]{1,200}/gu) ?? []

const LETTERS = /[\p{sc=Han}\p{sc=Katakana}\p{sc=Hiragana}]/u
const HANGUL = /\p{sc=Hangul}/u

/** How each word begins; where no spaces part the words, each letter. */
const rootsOf = (words: readonly string[]) =>
  words.flatMap(word => (LETTERS.test(word) ? [...word] : word.slice(0, HANGUL.test(word) ? 2 : 4)))

const says = (word: string) => LETTERS.test(word) || HANGUL.test(word) || (word.length > 2 && !LITTLE.has(word))

/** Of the words that say something: Japanese has its little ones in letters of their own. */
const tellingRoots = (text: string) => new Set(rootsOf(wordsOf(text.replace(/\p{sc=Hiragana}+/gu, ' ')).filter(says)))

/** Whether it says what the sentence says that it stands for: a third of it in all, and some of it in each sentence. */
export function saysTheSame(sentence: string, written: string) {
  const ours = tellingRoots(sentence)
  const kept = (text: string) => [...tellingRoots(text)].filter(root => ours.has(root)).length
  const isOf = ({ text }: { text: string }) => kept(text) > 0 || !tellingRoots(text).size
  return kept(written) * 3 >= ours.size && sentencesIn(written).every(isOf)
}

/** Whether it is the sentence itself with a change in it, and not how to change it: more than half of both stands in both. */
export function corrects(sentence: string, written: string) {
  const [ours, theirs] = [sentence, written].map(text => rootsOf(wordsOf(text)))
  return sharedAfter(ours, theirs)(0, 0) * 2 > Math.max(ours.length, theirs.length)
}

/** The answer without "Rewritten:" or "Here is the sentence:" before it, in whatever language. */
export function withoutLabel(sentence: string, written: string) {
  const [label = ''] = /^[^:：.!?]{1,60}[:：]\s*/.exec(written) ?? []
  const isOurs = /[:：]/.test(sentence) || [...tellingRoots(label)].some(root => tellingRoots(sentence).has(root))
  return isOurs ? written : written.slice(label.length)
}

// In place of a title

const FULL_STOP = /[.。।۔][^\p{L}\p{N}]*$/u
const smallWords = (title: string): string[] => title.match(/(?<=\s)\p{Ll}{4,}/gu) ?? []

/**
 * "Keep the original title" has small words where an English title has capitals, unless the old one is set so too. Other
 * languages set every title so: its words are then the chapter's.
 */
export function isSentence(answered: string, old: string, text: string) {
  if (FULL_STOP.test(answered)) return true
  const small = smallWords(answered)
  if (mayBeEnglish([{ title: '', text }])) return small.length > 0 && !smallWords(old).length
  return !small.every(word => text.includes(word))
}
