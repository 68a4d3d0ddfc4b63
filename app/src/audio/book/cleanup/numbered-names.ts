import { countWords, endsSentence } from '../../../common/language/every-script.ts'
import { fromRoman } from '../speech/normalize.ts'

const NUMBERED =
  /^(?:(\p{Nd}{1,3})|([IVXLC]{1,7})|([一二三四五六七八九十]{1,3}))(?:\s?[.):–—-]\s+|[、．　]\s*)(?=.*\p{L}).{1,70}$/u
const LEAST_NAMES = 3
/** So many words between two names are a chapter; between two points of a list there are next to none. */
const LEAST_CHAPTER = 60

/** The last four bits of a digit's code are its value in Latin, Arabic, Persian and Japanese writing. */
const figureOf = (digits: string) => Array.from(digits, digit => digit.charCodeAt(0) & 15).reduce((a, b) => a * 10 + b)

/** 三, 十二, 二十 */
function hanFigure(numeral: string) {
  const [tens, ones] = numeral.includes('十') ? numeral.split('十') : ['', numeral]
  const value = (sign: string) => '一二三四五六七八九'.indexOf(sign) + 1
  return (numeral.includes('十') ? 10 * (tens ? value(tens) : 1) : 0) + (ones ? value(ones) : 0)
}

/** The number of a line that may name a chapter. */
function numberOf(line: string) {
  const [, digits, roman, han] = (line.length <= 80 && NUMBERED.exec(line)) || []
  if (/[,;:，；：、]$/.test(line) || (endsSentence(line) && !line.endsWith('?'))) return 0
  return digits ? figureOf(digits) : roman ? fromRoman(roman) : han ? hanFigure(han) : 0
}

/**
 * The lines that name chapters as "3. Ein Brief von zu Hause" and "三、渡し場" do, where a title has no capitals to be
 * known by: each stands alone, and they count on from 1 with a chapter's text between them.
 */
export function numberedNames(lines: readonly string[]) {
  let found: number[] = []
  let words = LEAST_CHAPTER
  lines.forEach((line, n) => {
    if (!line) return
    const number = lines[n - 1] || lines[n + 1] ? 0 : numberOf(line)
    // The first may have stood in a contents page.
    if (number === 1 && found.length < 2) found = []
    if (number && number === found.length + 1 && (number === 1 || words >= LEAST_CHAPTER)) {
      found.push(n)
      words = 0
    } else if (words < LEAST_CHAPTER) words += countWords(line)
  })
  return new Set(found.length >= LEAST_NAMES ? found : [])
}
