// Breaks words into lines. `measure` answers a text's width in the type that it will be set in.

type Measure = (text: string) => number

interface Piece {
  text: string
  /** What joins it to the piece before it on the same line. */
  joint: '' | ' '
}

/** Right after a hyphen or dash with two letters on either side: "Ashford-Vane", never "X-ray". */
const DASH = /(?<=[^\s-]{2}[-\u2010\u2013\u2014])(?=[^\s-]{2})/u

/** Scripts that put no spaces between words. */
export const SPACELESS =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u

const words = new Intl.Segmenter(undefined, { granularity: 'word' })

/** Japanese endings and particles, which belong to the word before them. */
const ENDING = /^\p{Script=Hiragana}{1,3}$/u
const STEM = /[\p{Script=Han}\p{Script=Katakana}]/u

/** An opening bracket stays with what follows it, any other mark with what stands before. */
function spacelessWords(text: string, whole: boolean) {
  const parts: string[] = []
  let opening = ''
  for (const { segment, isWordLike } of words.segment(text)) {
    if (/^[\p{Ps}\p{Pi}]/u.test(segment)) opening += segment
    else if (whole && !opening && ENDING.test(segment) && STEM.test(parts.at(-1) ?? ''))
      parts[parts.length - 1] += segment
    else if (isWordLike || opening || !parts.length) {
      parts.push(opening + segment)
      opening = ''
    } else parts[parts.length - 1] += segment
  }
  return opening ? [...parts, opening] : parts
}

const piecesOf = (paragraph: string, whole: boolean) =>
  paragraph
    .split(' ')
    .filter(Boolean)
    .flatMap(word =>
      (SPACELESS.test(word) ? spacelessWords(word, whole) : word.split(DASH)).map(
        (text, i): Piece => ({ text, joint: i ? '' : ' ' }),
      ),
    )

function greedyLines(paragraphs: Piece[][], width: number, measure: Measure) {
  const lines: string[] = []
  for (const paragraph of paragraphs) {
    let line = ''
    for (const { text, joint } of paragraph) {
      const longer = line && line + joint + text
      if (longer && measure(longer) <= width) line = longer
      else {
        if (line) lines.push(line)
        line = text
      }
    }
    if (line) lines.push(line)
  }
  return lines
}

/**
 * As few lines as the width allows, evened out. Lines that the person broke stay as they are. `whole` keeps Japanese words
 * and their endings together.
 */
export function balancedLines(text: string, width: number, measure: Measure, whole = false) {
  const paragraphs = text.split('\n').map(paragraph => piecesOf(paragraph, whole))
  let best = greedyLines(paragraphs, width, measure)
  if (best.length < 2 || paragraphs.length > 1) return best
  const most = best.length
  let [narrow, wide] = [0.4 * width, width]
  for (let round = 0; round < 9; round++) {
    const middle = (narrow + wide) / 2
    const lines = greedyLines(paragraphs, middle, measure)
    if (lines.length <= most && lines.every(line => measure(line) <= width)) {
      best = lines
      wide = middle
    } else narrow = middle
  }
  return best
}

const SMALL = new Set(['a', 'an', 'the', 'of', 'in', 'on', 'at', 'to', 'and', 'or', 'for', 'by', '&'])
const isSmall = (word: string) => SMALL.has(word.toLowerCase())

/** The lines of a stacked title: a word each, little words with the next one, the shortest neighbours joined. */
export function stackLines(text: string, most = 4) {
  if (text.includes('\n')) return text.split('\n').filter(Boolean)
  const lines: string[] = []
  let open = false
  for (const word of text.split(' ').filter(Boolean)) {
    if (open) lines[lines.length - 1] += ` ${word}`
    else lines.push(word)
    open = isSmall(word)
  }
  while (lines.length > Math.max(1, most)) {
    const lengths = lines.slice(1).map((line, i) => lines[i].length + line.length)
    const at = lengths.indexOf(Math.min(...lengths))
    lines.splice(at, 2, `${lines[at]} ${lines[at + 1]}`)
  }
  return lines
}
