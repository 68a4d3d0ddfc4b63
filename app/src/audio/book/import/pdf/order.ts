// The pieces of a PDF's page as they are read. Text that runs from right to left stands there as it is seen, from the left,
// and each letter as the sign that was printed.

import type { TextItem, TextMarkedContent } from 'pdfjs-dist/types/src/display/api.js'
import { runsFromRight } from '../../../../common/language/every-script.ts'

/** Signs that only look like a letter: Arabic ones as they stand in a word, and parts of Chinese ones. */
const PRINTED = /[\u2e80-\u2fd5\ufb1d-\ufdff\ufe80-\ufefc]/g
/** Those for which Unicode names no letter, each before its own. */
const LOOKALIKES = new Map(
  (
    '⺎兀⺐尢⺒巳⺓幺⺔彑⺕彐⺛旡⺟母⺠民⻁虎⻄西⻅见⻆角⻉贝⻋车⻑長⻓长⻔门⻘青⻙韦⻚页⻛风⻜飞⻝食⻢马⻣骨⻤鬼⻥鱼⻦鸟⻧卤⻨麦⻩黄' +
    '⻪黾⻫斉⻬齐⻭歯⻮齿⻯竜⻰龙⻱龜⻲亀⻳龟'
  )
    .match(/../gu)!
    .map(([sign, letter]) => [sign, letter]),
)
const asLetters = (text: string) => text.replace(PRINTED, sign => LOOKALIKES.get(sign) ?? sign.normalize('NFKC'))

const isFromRight = ({ dir }: TextItem) => dir === 'rtl'
const hasLetters = ({ str }: TextItem) => /\p{L}/u.test(str)
const hasWords = ({ str }: TextItem) => /[\p{L}\p{N}]/u.test(str)

const MIRRORED = '()[]{}<>«»‹›'
const mirrored = (sign: string) => MIRRORED[MIRRORED.indexOf(sign) ^ 1] ?? sign

/** A line's pieces from the right; numbers and words in Latin letters among them run to the right as ever. */
function fromRight(line: readonly TextItem[]) {
  // What takes no room goes with the letter it stands on, as the second of two that are printed as one sign.
  const rightOf = ({ transform, width, height }: TextItem) => transform[4] + Math.max(width, height / 10)
  const sorted = line.toSorted((one, other) => rightOf(other) - rightOf(one))
  // Some programs write no blanks between words in two scripts, and some two.
  const seen = sorted.flatMap((piece, n) => {
    const before = sorted[n - 1]
    if (!before?.str.trim()) return piece.str.trim() ? piece : []
    const isApart = before.width > 0 && before.transform[4] - rightOf(piece) > before.height / 8
    return isApart && piece.str.trim() ? [{ ...piece, str: ' ' }, piece] : piece
  })
  const read: TextItem[] = []
  for (let from = 0, to = 0; from < seen.length; from = to) {
    to = from + 1
    if (isFromRight(seen[from]) || !hasWords(seen[from])) {
      const signs = isFromRight(seen[from]) ? seen[from].str : Array.from(seen[from].str, mirrored).reverse().join('')
      read.push({ ...seen[from], str: signs })
      continue
    }
    // Between two such words blanks and marks are theirs; numbers stand each for itself.
    for (let next = to; next < seen.length && !isFromRight(seen[next]); next++)
      if (hasLetters(seen[next]) || (hasWords(seen[next]) && !seen.slice(to, next).some(({ str }) => /\s/.test(str))))
        to = next + 1
    read.push(...seen.slice(from, to).reverse())
  }
  return read
}

/** Some programs print words twice, a hair's breadth apart, to make them bold. */
function printedOnce(items: readonly TextItem[]) {
  const seen = new Map<string, TextItem[]>()
  return items.map(item => {
    const { str, transform, height } = item
    if (!str.trim()) return item
    const isOver = (other: TextItem) =>
      [4, 5].every(side => Math.abs(other.transform[side] - transform[side]) < height / 10)
    if (!seen.has(str)) seen.set(str, [])
    const same = seen.get(str)!
    if (same.some(isOver)) return { ...item, str: '' }
    same.push(item)
    return item
  })
}

/** Accents that older TeX prints as signs of their own, over the letter that comes next, each before the one it stands for. */
const ACCENTS = new Map(
  '`\u0300´\u0301ˆ\u0302˜\u0303¯\u0304˘\u0306˙\u0307¨\u0308˚\u030a˝\u030bˇ\u030c¸\u0327'
    .match(/../g)!
    .map(([sign, accent]) => [sign, accent]),
)

function withAccents(items: readonly TextItem[]) {
  const read = items.map(item => ({ ...item }))
  for (const [n, next] of read.slice(1).entries()) {
    const { str, transform, width, height, hasEOL } = read[n]
    const back = transform[4] + width - next.transform[4]
    if (hasEOL || back < height / 5 || back > height) continue
    const accent = ACCENTS.get(str.at(-1) ?? '')
    if (accent && /^\p{L}/u.test(next.str)) {
      read[n].str = str.slice(0, -1)
      next.str = next.str.replace(/^ı/, 'i').replace(/^./u, letter => (letter + accent).normalize('NFC'))
    } else if (/^¸/.test(next.str)) {
      // Below a capital it comes second: "Ça".
      read[n].str = `${str}\u0327`.normalize('NFC')
      next.str = next.str.replace(/^¸ ?/, '')
    }
  }
  return read
}

/** A page's pieces in the order in which they are read, and with the letters that were meant. */
export function asRead(items: readonly (TextItem | TextMarkedContent)[]): TextItem[] {
  const pieces = items.flatMap(item => ('str' in item ? { ...item, str: asLetters(item.str) } : []))
  const written = withAccents(printedOnce(pieces))
  if (!runsFromRight(written.map(({ str }) => str).join(''))) return written
  const read: TextItem[] = []
  let from = 0
  for (const [n, item] of written.entries()) {
    if (!item.hasEOL && n < written.length - 1) continue
    const line = written.slice(from, n + 1).filter(({ str }) => str)
    read.push(...fromRight(line).map(piece => ({ ...piece, hasEOL: false })), { ...item, str: '' })
    from = n + 1
  }
  return read
}
