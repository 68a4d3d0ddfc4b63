// New paragraphs, and the paragraph of the chapter that they follow.

import { fallsIntoEnglish } from '../../../book-rules/language.ts'
import { lev } from '../../../book-rules/lev.ts'
import { lengthOf, type Piece, paragraphsOf } from '../../../book-rules/text.ts'
import { withoutAsides } from '../asides.ts'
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

const folded = (text: string) => squash(text).toLowerCase()

/** The AI often begins by copying the paragraph, and now and then copies others. */
function withoutCopies(written: string[], paragraph: string, text: string) {
  const own = folded(paragraph)
  const ending = own.slice(-60)
  const lines = written.map(line => line.replace(/\s+/g, ' '))
  while (lines.length) {
    const first = folded(lines[0])
    const at = first.indexOf(ending)
    if (at < 0 && !own.includes(first.slice(0, 60))) break
    const rest = at < 0 ? '' : lines[0].slice(at + ending.length)
    if (rest.length > 40) {
      lines[0] = rest.trim()
      break
    }
    lines.shift()
  }
  const chapter = folded(text)
  return lines.filter(line => line.length < 40 || !chapter.includes(folded(line).slice(0, 60)))
}

/** A word with a capital that is one letter off a word of the book. */
function bendsName(paragraphs: string, vocabulary: Vocabulary) {
  const met = new Set<string>()
  for (const written of paragraphs.match(/\p{L}{4,}/gu) ?? []) {
    const word = written.toLowerCase()
    if (met.has(word) || vocabulary.has(word)) continue
    met.add(word)
    if (!/^\p{Lu}/u.test(written)) continue
    for (const known of vocabulary) {
      if (known[0] !== word[0] || known.length < 4 || known.startsWith(word) || word.startsWith(known)) continue
      if (lev(word, known, 1) === 1) return true
    }
  }
  return false
}

/** The line after the last new one. */
const END = /^[ \t*#([]*END[ \t*#)\].]*$/m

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
  const story = withoutAsides(lines, text)
  const paragraphs = withoutCopies(story, anchor.text, text).join('\n\n')
  if (!paragraphs || /^\p{Ll}/u.test(paragraphs)) return { failed: 'nothing new' }
  const words = lengthOf(paragraphs)
  if (words < 80 || words > 900) return { failed: 'too short or long' }
  if (bannedIn(paragraphs).length) return { failed: 'banned word' }
  if (/\.\.\.|\[|^#/m.test(paragraphs)) return { failed: 'markup or ellipsis' }
  if (fallsIntoEnglish(text, paragraphs)) return { failed: 'another language' }
  if (vocabulary && bendsName(paragraphs, vocabulary)) return { failed: 'name slip' }
  return { at: anchor.at, quote: anchor.text, fix: `${anchor.text}\n\n${paragraphs}`, words }
}
