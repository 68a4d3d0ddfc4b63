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

/** A page's pieces in the order in which they are read, and with the letters that were meant. */
export function asRead(items: readonly (TextItem | TextMarkedContent)[]): TextItem[] {
  const written = items.flatMap(item => ('str' in item ? { ...item, str: asLetters(item.str) } : []))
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
