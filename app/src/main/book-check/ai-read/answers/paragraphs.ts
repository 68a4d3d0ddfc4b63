// New paragraphs, and the paragraph of the chapter that they follow.

import { languageRead } from '../../../../common/language/book-language.ts'
import { endsSentence } from '../../../../common/language/every-script.ts'
import { mayBeEnglish } from '../../../book-rules/language.ts'
import { lev } from '../../../book-rules/lev.ts'
import { isSpeech } from '../../../book-rules/speech.ts'
import { lengthOf, type Piece, paragraphsOf } from '../../../book-rules/text.ts'
import { bannedIn, bare, plainAnswer, squash, type Vocabulary } from '../compare-words.ts'

export interface Growth {
  at: number
  /** The paragraph that they follow. */
  quote: string
  /** That paragraph, a blank line and the new ones. */
  fix: string
  words: number
}

/** The paragraph that the AFTER line is from, or why there is none. */
function anchorOf(after: string, text: string): Piece | string {
  const wanted = bare(after)
  if (wanted.length < 10 || !wanted.includes(' ')) return 'anchor too short'
  const paragraphs = paragraphsOf(text).map(piece => ({ piece, words: bare(piece.text) }))
  const holding = paragraphs.filter(({ words }) => words.includes(wanted))
  if (holding.length) return holding.length === 1 ? holding[0].piece : 'anchor found more than once'

  const telling = [...new Set(wanted.split(' '))].filter(word => word.length > 2)
  if (telling.length < 5) return 'anchor not found'
  const [best, next] = paragraphs
    .map(({ piece, words }) => {
      const held = new Set(words.split(' '))
      return { piece, hits: telling.filter(word => held.has(word)).length }
    })
    .sort((a, b) => b.hits - a.hits)
  const clear = best.hits * 4 >= telling.length * 3 && (best.hits - (next?.hits ?? 0)) * 5 >= telling.length
  return clear ? best.piece : 'anchor not found'
}

/** In words; where all paragraphs are short, half of the longest. */
const LONGEST = 25

/** A label in capitals, and a line that leads to more or broke off: with either at its end no text reads whole. */
const NO_END = /^\p{Lu}{3,} ?[:：]|[\p{Ll},;:：]$/u
/** Tom shook his head. “No.” */
const ENDS_AS_SPEECH = /[.!?…。！？][”"»“」』]$/

/** Quotation marks around the whole answer, as around a file. */
const FENCE = /^["'`“”]{2,}$/
/** A letter or a number alone. */
const ALONE = /^[^\p{L}\p{N}]*(?:\p{L}|\p{N}+)[^\p{L}\p{N}]*$/u
const endOf = (line: string) => /[^\p{L}\p{N}]?$/u.exec(line)?.[0]

/**
 * The new lines without what the AI says before and after them. A short last line of the story goes with it: the text reads
 * whole without one.
 */
function withoutAsides(lines: readonly string[], chapter: string) {
  // "- I kept the tense" is a list, unless people speak so in this book.
  const isListed = (line: string) => /^- /.test(line) && !/^\s*- /m.test(chapter)
  const isSaid = (line: string) => (isSpeech(line) && !isListed(line)) || ENDS_AS_SPEECH.test(line)
  const longest = Math.min(LONGEST, Math.max(...lines.map(lengthOf)) / 2)
  const isStory = (line: string) => !FENCE.test(line) && (isSaid(line) || lengthOf(line) > longest)
  const from = Math.max(0, lines.findIndex(isStory))
  const isSetOff = (line: string) =>
    /[\p{L}\p{N}]/u.test(line) && !line.endsWith(',') && !endsSentence(line) && !isStory(line)
  // A diary's days, the speakers of a play, verse.
  const own = chapter.split('\n').filter(isSetOff).map(endOf)
  const isOwn = (line: string) => own.indexOf(endOf(line)) < own.lastIndexOf(endOf(line))
  // "Option 1:" and "Option 2:", or "A)" and "B)", tell the scene twice: labels are set alike.
  const isLabel = (line: string) =>
    FENCE.test(line) ||
    (!isStory(line) && (ALONE.test(line) || /[:：\p{N}]$/u.test(line) || (isSetOff(line) && !isOwn(line))))
  const labels = lines.slice(0, from).filter(isLabel).map(endOf)
  const again = lines.findIndex((line, at) => at > from && isLabel(line) && labels.includes(endOf(line)))
  const once = again < 0 ? lines : lines.slice(0, again)
  return once.slice(from, once.findLastIndex(line => isStory(line) && !NO_END.test(line)) + 1)
}

const folded = (text: string) => squash(text).toLowerCase()

/** The AI often begins by copying the paragraph, and now and then copies others. */
function withoutCopies([first = '', ...others]: string[], paragraph: string, text: string) {
  const [own, chapter] = [paragraph, text].map(folded)
  const ending = own.slice(-60)
  const at = folded(first).indexOf(ending)
  const opening =
    at < 0
      ? first
      : first
          .replace(/\s+/g, ' ')
          .slice(at + ending.length)
          .trim()
  const isNew = (line: string) => line.length < 40 || !chapter.includes(folded(line).slice(0, 60))
  return [opening, ...others].filter((line, n) => isNew(line) && (n > 0 || !own.includes(folded(line))))
}

/** A word with a capital that is one letter off a name of the book; its last may be another case's. */
function bendsName(paragraphs: string, vocabulary: Vocabulary) {
  const written = new Set(paragraphs.match(/(?<!\p{L})\p{Lu}\p{L}{3,}/gu))
  const fresh = [...written].filter(word => !vocabulary.has(word.toLowerCase()))
  const isSlip = (word: string, name: string) =>
    name[0] === word[0] && name.at(-1) === word.at(-1) && lev(word, name, 1) === 1
  return fresh.some(word => [...vocabulary].some(name => isSlip(word, name)))
}

/** The line after the last new one, or new ones for another place. */
const END = /^[ \t*#([]*END[ \t*#)\].]*$|(?<=\S)\s*\n[ \t#]*AFTER *:/m

/** Behind a label: Option 1: She took the lamp. B) She left it. */
const LABELLED = /(?<=^(?:[^.!?:]{1,40}(?:\p{N}| (?!I)\p{Lu}) ?:|\(?(?:\p{L}|\p{N}+)\)))(?: |$)/u

/** The labels of versions on lines of their own, but no list within the story is torn apart. */
function withLabelsApart(lines: string[]) {
  const first = lines.find(line => LABELLED.test(line) || lengthOf(line) > LONGEST) ?? ''
  return LABELLED.test(first) ? lines.flatMap(line => line.split(LABELLED)) : lines
}

/** The new paragraphs in their place, or in a few words for the log why they can't be used. */
export function readGrow(answer: string, text: string, vocabulary?: Vocabulary): Growth | { failed: string } {
  const said = plainAnswer(answer)
  const after = /AFTER *:\s*(.*)/i.exec(said)?.[1]
  const written = (/^[ \t#]*NEW *:([\s\S]*)/im.exec(said) ?? /NEW *:([\s\S]*)/.exec(said))?.[1]
  if (after === undefined || written === undefined) return { failed: 'no AFTER/NEW' }
  const anchor = anchorOf(after, text)
  if (typeof anchor === 'string') return { failed: anchor }

  const lines = written
    .split(END)[0]
    .split('\n')
    .map(line => line.trim())
    .filter(line => line && !/^(?:AFTER|NEW) *:/i.test(line))
  const story = withoutAsides(withLabelsApart(lines), text)
  const paragraphs = withoutCopies(story, anchor.text, text).join('\n\n')
  if (!paragraphs || /^\p{Ll}/u.test(paragraphs)) return { failed: 'nothing new' }
  const words = lengthOf(paragraphs)
  if (words < 80 || words > 900) return { failed: 'too short or long' }
  if (bannedIn(paragraphs).length) return { failed: 'banned word' }
  if (/\.\.\.|\[|^#/m.test(paragraphs)) return { failed: 'markup or ellipsis' }
  const [own, now] = [text, paragraphs].map(languageRead)
  // Small writers fall into English, even where nobody could say what else the chapter is written in.
  if (now && (own ? own !== now : now === 'en' && !mayBeEnglish([{ title: '', text }])))
    return { failed: 'another language' }
  if (vocabulary && bendsName(paragraphs, vocabulary)) return { failed: 'name slip' }
  return { at: anchor.at, quote: anchor.text, fix: `${anchor.text}\n\n${paragraphs}`, words }
}
