// Words on a comic's page: broken into lines, and in balloons that hold all of them.

import { directionOf } from '../../../src/common/language/every-script.ts'
import { withHeldMarks } from '../../../src/common/language/set-apart.ts'

export type Box = readonly [x: number, y: number, width: number, height: number]

export const USUAL = 24
const SIZES = [USUAL, 22, 20, 18, 16, 14, 12, 10, 8]
/** Rather than smaller still, a long shout is broken. */
const BROKEN = 14
/** Of a balloon's lines, at the usual size. */
const WIDTHS = [170, 250, 380, 540]
const TAIL = 30

export const typeOf = (size: number) => `500 ${size}px Inter, sans-serif`

const GRAPHEMES = new Intl.Segmenter()
const graphemes = (text: string) => Array.from(GRAPHEMES.segment(text), ({ segment }) => segment)

/**
 * Japanese and Chinese break between any two letters, but no line begins with a small one or ends with an opening quote. None
 * ends at a no-break space.
 */
const PIECE =
  /\s*(?:[「『（《【“‘]*[\u3040-\u30ff\u4e00-\u9fff][ーぁぃぅぇぉっゃゅょァィゥェォッャュョ々、。，：；！？…」』）》】”’]*|(?:[^\s\u3040-\u30ff\u4e00-\u9fff「『（《【]|[\u00a0\u202f])+|[「『（《【]+)/gu

/** From Thai to Khmer words stand without blanks, and only a dictionary knows where one ends. */
const UNSPACED = /[\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]/
const WORDS = new Intl.Segmenter('th', { granularity: 'word' })

function wordsOf(piece: string) {
  if (!UNSPACED.test(piece)) return [piece]
  const words: string[] = []
  for (const { segment, isWordLike } of WORDS.segment(piece)) {
    if (isWordLike || !words.length) words.push(segment)
    else words[words.length - 1] += segment
  }
  return words
}

/** Lines as they were typed, broken where the width ends; a word that is longer is broken too. */
export function wrapped(pen: CanvasRenderingContext2D, text: string, width: number) {
  const isWide = (line: string) => pen.measureText(line).width > width
  const lines: string[] = []
  let isWordBroken = false
  for (const typed of withHeldMarks(text).split('\n')) {
    let line = ''
    for (const piece of (typed.match(PIECE) ?? []).flatMap(wordsOf)) {
      const isLong = isWide(piece.trim())
      isWordBroken ||= isLong
      for (const part of isLong ? graphemes(piece) : [piece]) {
        if (line && isWide(line + part)) {
          lines.push(line)
          line = ''
        }
        line = line ? line + part : part.trimStart()
      }
    }
    if (line) lines.push(line)
  }
  return { lines, isWordBroken }
}

export function write(
  pen: CanvasRenderingContext2D,
  lines: string[],
  x: number,
  y: number,
  colour: string,
  size = USUAL,
) {
  const direction = directionOf(lines.join(' '))
  Object.assign(pen, { font: typeOf(size), fillStyle: colour, textAlign: 'center', textBaseline: 'middle', direction })
  for (const [n, line] of lines.entries()) pen.fillText(line, x, y + (n - (lines.length - 1) / 2) * 1.25 * size)
}

const radii = (size: number, room: number, lines: number) =>
  [(room * 12) / 17, (24 + lines * 20) * (size / USUAL)] as const

/** The largest letters in which the panel has room for all of the words, in the narrowest balloon that holds them. */
function fitted(pen: CanvasRenderingContext2D, said: string, [, , width, height]: Box) {
  const [widest, tallest] = [width / 2 - 20, (height - 18 - TAIL) / 2]
  const rooms = WIDTHS.filter(room => radii(USUAL, room, 0)[0] <= widest)
  for (const size of SIZES)
    for (const room of rooms) {
      pen.font = typeOf(size)
      const { lines, isWordBroken } = wrapped(pen, said, room)
      const [wide, tall] = radii(size, room, lines.length)
      if (tall <= tallest && (!isWordBroken || size <= BROKEN)) return { size, lines, wide, tall }
    }
  // Nobody could read them smaller.
  const [size, room] = [SIZES.at(-1)!, rooms.at(-1)!]
  const { lines } = wrapped(pen, said, room)
  while (radii(size, room, lines.length)[1] > tallest) lines.splice(-2, 2, '…')
  const [wide, tall] = radii(size, room, lines.length)
  return { size, lines, wide, tall }
}

export function balloon(pen: CanvasRenderingContext2D, said: string, box: Box, isRight: boolean) {
  const [left, top, width] = box
  const { size, lines, wide, tall } = fitted(pen, said, box)
  const [x, y] = [isRight ? left + width - 20 - wide : left + 20 + wide, top + 18 + tall]
  pen.beginPath()
  pen.ellipse(x, y, wide, tall, 0, 1.7, 1.45)
  pen.lineTo(x + (isRight ? -26 : 26), y + tall + TAIL)
  pen.closePath()
  Object.assign(pen, { fillStyle: '#ffffff', lineWidth: 3 })
  pen.fill()
  pen.stroke()
  write(pen, lines, x, y, '#141413', size)
}
