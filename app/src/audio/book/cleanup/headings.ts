import { inCapitals } from '../../../common/language/every-script.ts'
import { isNamedPart } from '../../../common/language/heading-words.ts'
import { SCENE_RX } from './scenes.ts'

export const HEAD_WORDS = String.raw`(?:chapter|chap\.|book|part|volume|letter|act|canto)`
const ORDINALS = 'first|second|third|fourth|fifth|sixth|seventh|eighth|ninth|tenth|last'

/** A line that begins with a word set over chapters. */
export const PICTURE_HEADING =
  /^\s*(?:chapter|chap\.|book|part|volume|letter|prologue|epilogue|preface|introduction)\b/i

const HEADING_RX = new RegExp(
  [
    String.raw`${HEAD_WORDS}\s+(?:\d{1,4}|[ivxlcdm]{1,8}|[a-z]+(?:[- ][a-z]+)?)\b.{0,80}`,
    String.raw`(?:prologue|epilogue|preface|introduction|foreword|afterword|interlude|appendix)\b.{0,60}`,
    String.raw`(?:first|second|third|fourth|fifth|last)\s+act\b.{0,40}`,
    String.raw`[ivxlcdm]{1,8}\.?`,
    String.raw`\d{1,3}\.?`,
    String.raw`#{1,3}\s+.{1,80}`,
  ]
    .map(form => `^${form}$`)
    .join('|'),
  'is',
)
const HEAD_AND_WORDS = new RegExp(String.raw`^${HEAD_WORDS}\s+([a-z]+(?:[- ][a-z]+)?)`, 'i')
const NUMBERING_WORDS = new RegExp(`^(?:[ivxlcdm]+|the|${ORDINALS}|the (?:${ORDINALS}|end))$`, 'i')
export const NUMBER_WORDS = new RegExp(
  '^(?:(?:one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|thirteen|fourteen|fifteen|sixteen|seventeen|' +
    'eighteen|nineteen|twenty|thirty|forty|fifty)(?:[- ](?:one|two|three|four|five|six|seven|eight|nine))?|' +
    '(?:(?:twenty|thirty|forty|fifty)[- ])?(?:first|second|third|fourth|fifth|sixth|seventh|eighth|ninth)|' +
    '(?:ten|eleven|twelf|thirteen|fourteen|fifteen|sixteen|seventeen|eighteen|nineteen)th|(?:twen|thir|for|fif)tieth)$',
  'i',
)
const SMALL_WORD = /^(?:of|the|a|an|and|in|on|at|to|for|by|with|from|or|nor|but|is|as)$/i
const NUMBERED_TITLE = /^(?:[IVXLCDM]{1,8}|\d{1,3})\.\s+([^.!?;:,]{2,70})$/
const LABELS = /^(?:scene|chorus|refrain|verse|song|stanza)\.?$/i
/** An act's scenes are no chapters; in these languages their number stands first: 2. Szene, 3. jelenet. */
const SCENE = /^\d{1,3}\.\s+(?:szene|auftritt|bild|scen|toneel|scéna|výstup|jelenet|kohtaus|sahne)\.?$/iu
export const isScene = (line: string) => SCENE.test(line)

/** In other letters too: ४, 四。 */
const BARE_NUMERAL = /^(?:\p{Nd}{1,3}|[一二三四五六七八九十]{1,3})[.．、।]?$/u

/** The lines between which Project Gutenberg's licence leaves room for the book. */
export const LICENCE_START = /\*\*\*\s*START OF TH(?:E|IS) PROJECT GUTENBERG/i
export const LICENCE_END = /\*\*\*\s*END OF TH(?:E|IS) PROJECT GUTENBERG/i

/** As a title it would leave the text, where the licence is found by it. */
export const isLicenceLine = (line: string) => LICENCE_START.test(line) || LICENCE_END.test(line)

/** The white-space-separated pieces of a text. */
export const pieces = (text: string) => text.split(/\s+/).filter(Boolean)

export const noLowerCase = (text: string) => text === text.toUpperCase()

/** A text set like a title: capitals throughout, or a capital on every word but the small ones. */
export function titleLike(text: string) {
  const words = pieces(text).filter(word => /[a-z]/i.test(word))
  if (!words.length) return false
  return noLowerCase(text) || words.slice(1).every(word => SMALL_WORD.test(word) || /^[A-Z"'“‘(]/.test(word))
}

/** All in capitals, as a title may be. Beside letters that have no case, capitals are only a name's: GNOME 的设置. */
export const isShouted = (text: string) =>
  // Nearly every line has a small letter at its start, and is done with there.
  !/[a-z]/.test(text) && /\p{Lu}{3}/u.test(text) && inCapitals(text) && !/\p{Lo}/u.test(text)

/** A title in capitals. */
export const capsTitle = (line: string) =>
  /^\p{Lu}{4,20}\.$/u.test(line) ||
  (line.length >= 4 &&
    line.length <= 70 &&
    isShouted(line) &&
    !/[.!?,;:]$/.test(line) &&
    !/^["'“‘]/.test(line) &&
    pieces(line).length <= 10)

function numberedTitle(line: string) {
  const title = NUMBERED_TITLE.exec(line)?.[1]
  return (
    title !== undefined && /[a-z]{3}/i.test(title) && !/\p{Lo}/u.test(title) && titleLike(line.replace(/^\S+\s+/, ''))
  )
}

/** Worded or numbered the way headings are, whatever follows the number. */
export const hasHeadingForm = (line: string) => HEADING_RX.test(line) || isNamedPart(line)

/** Whether a line reads as a chapter heading. */
export function isHeading(text: string) {
  const line = text.trim()
  if (!line || line.length > 90 || LABELS.test(line) || isScene(line) || SCENE_RX.test(line) || isLicenceLine(line))
    return false
  if (/^isbn\b/i.test(line)) return false
  if (numberedTitle(line) || capsTitle(line) || isNamedPart(line)) return true
  if (line.length <= 9 && BARE_NUMERAL.test(line)) return true
  if (!HEADING_RX.test(line)) return false
  const words = HEAD_AND_WORDS.exec(line)?.[1]
  return words === undefined || NUMBERING_WORDS.test(words) || NUMBER_WORDS.test(words)
}
