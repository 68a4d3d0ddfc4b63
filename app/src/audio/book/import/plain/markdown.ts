import { countWords } from '../../../../common/language/every-script.ts'
import { numberedNotes, raised, withNotes } from '../marks.ts'
import { notKeptInMarkdown } from '../not-kept.ts'
import type { ImportOptions } from '../result.ts'
import { decodeEntities, partsFromMarked } from '../textform.ts'
import { realAuthor, realTitle } from './names.ts'
import { asUnmarked, asWritten, fold, ITEM_SIGN } from './text.ts'

/** "%% Ask Anna. %%", which programs for notes don't show. Without a word behind it the sign is an ornament, or a curse. */
const NOTE_TO_SELF = /(?<![%`]|\d ?)%%(?= ?[#[(“"*]*[\p{L}\p{N}])[^%\n]+%%(?!%)/gu

/** An HTML comment that never ends is text. */
function withoutComments(text: string) {
  let out = ''
  let from = 0
  for (let at = text.indexOf('<!--'); at >= 0; at = text.indexOf('<!--', from)) {
    const end = text.indexOf('-->', at + 4)
    if (end < 0) break
    out += text.slice(from, at)
    from = end + 3
  }
  return (out + text.slice(from)).replace(NOTE_TO_SELF, '')
}

const FRONT_MATTER = /^\ufeff?---[ \t]*\n([\s\S]{0,4000}?)\n(?:---|\.\.\.)[ \t]*(?:\n|$)/
const NOT_TITLED = /^[-*+>#]\s/
const MOST_BEFORE_CHAPTERS = 40

/** A field of the settings block at the top: its value, or the first of its list. */
function setting(block: string, key: string) {
  const value = new RegExp(String.raw`^${key}[^\S\n]*:([^\n]*)`, 'im').exec(block)?.[1].trim() ?? ''
  const list = /^\[\s*["']?([^,"'\]]*)/.exec(value)
  return list ? list[1] : value.replace(/^(["'])(.*)\1$/, '$2')
}

/** Headings of levels 1 to 3 in one form, underlined ones included, and rules as scene breaks. */
function plainHeadings(text: string) {
  const lines: string[] = []
  for (const line of text.split('\n')) {
    const above = lines.at(-1) ?? ''
    const level = /^=+[ \t]*$/.test(line) ? '# ' : /^-{2,}[ \t]*$/.test(line) ? '## ' : ''
    if (level && above.trim() && above.length <= 80 && !NOT_TITLED.test(above)) lines[lines.length - 1] = level + above
    else lines.push(line)
  }
  return lines
    .map(line => {
      const [, marks, words] = /^(#{1,6})[ \t]+(.*)$/.exec(line) ?? []
      if (marks) {
        const heading = words
          .replace(/\{#[^{}\s]*\}\s*$/, '')
          .trimEnd()
          .replace(/(?:(?<!#)[ \t]|^)#+$/, '')
          .trimEnd()
        return marks.length > 3 ? heading : `${marks} ${heading}`
      }
      return /^[ \t]*([-*_])(?:[ \t]*\1){2,}[ \t]*$/.test(line) ? '* * *' : line
    })
    .join('\n')
}

/** The book's name and by-line above its chapters, taken off the text; what else stands there stays. */
function bookName(text: string) {
  const none = { text, title: '', author: '' }
  const tops = [...text.matchAll(/^# (.*)$/gm)]
  const chapters = [...text.matchAll(/^## /gm)]
  const [top] = tops
  if (tops.length !== 1 || chapters.length < 2 || text.slice(0, top.index).trim()) return none
  const start = chapters[0].index
  if (start < top.index) return none
  const title = fold(top[1].replace(/[*_#]/g, ''))
  const between = text.slice(top.index + top[0].length, start)
  if (countWords(between) > MOST_BEFORE_CHAPTERS) return none
  const plainLine = (line: string) => (line.startsWith('>') ? '' : line.replace(/[*_]/g, '').trim())
  const lines = between.split('\n')
  const plain = lines.map(plainLine).filter(Boolean)
  const line = plain.find(words => /^by\s/i.test(words)) ?? plain.at(-1) ?? ''
  const name = line.replace(/^by\s+/i, '')
  const isName = countWords(name) <= 6 && !/[.!?:]$/.test(name) && (name !== line || /^\p{Lu}/u.test(name))
  const rest = isName ? lines.filter(words => plainLine(words) !== line) : lines
  return { text: `${rest.join('\n').trim()}\n\n${text.slice(start)}`, title, author: isName ? name : '' }
}

/** "- Нет, - сказал он." */
const TOLD = /[,.?!…][ \t]+[-–—][ \t]*\p{Ll}/u
/** "- ¿Vienes?" is said where it stands apart, and else may be on a list of questions. */
const ASKED = /[?!…]/
/** Of what is said behind a dash so much reads so, and hardly a line of lists. */
const LEAST_SAID = 1 / 5

function isTold(text: string) {
  const items = text.split(/\n[ \t]*\n/).flatMap(block => {
    const found = block.match(/^[ \t]*-[ \t]+\S.*/gm) ?? []
    return found.map(item => TOLD.test(item) || (found.length === 1 && ASKED.test(item)))
  })
  return items.filter(Boolean).length > items.length * LEAST_SAID
}

/** Stands before each note, behind the text. */
const NOTE_SIGN = '\ufdd7'
/** What a note says goes on in lines that are set in, and where its line was broken within a sentence. */
const NOTE = String.raw`^\[\^([\w-]+)\]:[^\S\n]*(\S.*(?:(?:(?<![.!?…”"’)*_])\n(?!\[\^|#)|\n[ \t]+)\S.*)*)`
const CODE = '^```[^]*?^```|`[^`\\s]+`'
const NOTE_OR_MARK = new RegExp(`${CODE}|${NOTE}|\\[\\^([\\w-]+)\\]`, 'gm')
/** A heading such as "Footnotes", or a line, that stands over nothing but notes goes with them. */
const OVER_NOTES = new RegExp(
  `^(?:(?:#|\\*\\*).{0,20}(?:not[aei]|anmerk|przyp|прим|注).{0,20}|(?:[-*_] ?){3,})\\n\\s*${NOTE_SIGN}[${NOTE_SIGN}\\s]*(?=#|(?![^]))`,
  'gim',
)

/** The text with its notes' numbers raised where they belong, and the notes. One that nothing refers to stays in it. */
function notesApart(text: string) {
  const written = [...text.matchAll(NOTE_OR_MARK)].filter(([, id]) => id)
  // Each chapter may count its own from 1.
  const noteOf = (id: string, at: number) => {
    const named = written.filter(note => note[1] === id)
    return named.find(({ index }) => index > at) ?? named.at(-1)
  }
  const notes = new Set<(typeof written)[number]>()
  for (const { 3: id, index } of text.matchAll(NOTE_OR_MARK)) {
    const note = id && noteOf(id, index)
    if (note) notes.add(note)
  }
  const numbered = [...notes]
  const story = text.replace(NOTE_OR_MARK, (found, _id, _words, id: string | undefined, at: number) => {
    if (id === undefined) return numbered.some(({ index }) => index === at) ? NOTE_SIGN : found
    const number = numbered.indexOf(noteOf(id, at)!) + 1
    // In a chapter's name it would stand in the list of contents too.
    const isNamed = /(?:^|\n)#[^\n]*$/.test(text.slice(Math.max(0, at - 200), at))
    return number && !isNamed ? raised(String(number)) : found
  })
  return { story: story.replace(OVER_NOTES, '').replaceAll(NOTE_SIGN, ''), notes: numbered.map(([, , words]) => words) }
}

/** The chapters of a Markdown file, with the title and the author it names. */
export function readMarkdown(source: string, options: ImportOptions) {
  let text = withoutComments(source.replace(/\r\n?/g, '\n'))
  let title = ''
  let author = ''
  const [block = '', settings] = FRONT_MATTER.exec(text) ?? []
  if (settings !== undefined && /^[\w-]+\s*:/m.test(settings)) {
    title = realTitle(setting(settings, 'title'))
    author = realAuthor(setting(settings, 'author'))
    text = text.slice(block.length)
  }
  const apart = options.marks ? notesApart(text) : { story: text, notes: [] }
  const named = bookName(plainHeadings([apart.story, ...apart.notes].join(`\n\n${NOTE_SIGN}`)))
  const dash = isTold(text) ? `${ITEM_SIGN}- ` : ''
  const marked = named.text
    .replace(/^#{1,3}[ \t]+/gm, '\n# ')
    // Under the heads of a table.
    .replace(/^(?=.*--)(?=.*\|)(?<=\|.*\n)[|: \t-]+$\n?/gm, '')
    .replace(/!\[[^[\]\n]*\](?:\((?:[^()\n]|\([^()\n]*\))*\)|\[[^[\]\n]*\])/g, '')
    // Where the pictures themselves stand, a letter for each six bits.
    .replace(/^\[[^[\]\n]+\]:[ \t]*<?data:.*/gm, '')
    .replace(/\[([^[\]\n]*)\]\((?:[^()\n]|\([^()\n]*\))*\)/g, '$1')
    // The marks of notes. Read aloud, what the notes say stays where it is written.
    .replace(/\[\^[\w-]+\](?::[^\S\n]*)?/g, '')
    .replace(/^(?:>[^\S\n]?)+/gm, '')
    .replace(/^[ \t]*(?![-*+ \t]+$)([-*+])[ \t]+(?=\S)/gm, (_, sign) => `\n${sign === '-' ? dash : ''}`)
    .replace(/^(?=[ \t]*\d{1,3}[.)][ \t]+\S)/gm, '\n')
    .replace(/`{1,3}/g, '')
    .replace(/^\\(#.*)/gm, (_, line: string) => asUnmarked(line))
    .replace(/\\([\\`*_{}[\]()#+\-.!>~|])/g, '$1')
  const [story, ...notes] = decodeEntities(marked).split(NOTE_SIGN)
  const told = notes.map(note => asWritten(note.trim().replace(/\s*\n\s*/g, ' ')))
  return {
    parts: withNotes(partsFromMarked(story, options), numberedNotes(told)),
    title: named.title || title,
    author: named.author || author,
    notKept: notKeptInMarkdown(text),
  }
}
