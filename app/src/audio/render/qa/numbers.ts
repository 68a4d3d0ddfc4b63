const UNITS =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'
const TENS = 'twenty thirty forty fifty sixty seventy eighty ninety'
const ORDINALS =
  'first second third fourth fifth sixth seventh eighth ninth tenth eleventh twelfth thirteenth fourteenth fifteenth sixteenth seventeenth eighteenth nineteenth twentieth'
const ORDINAL_TENS = 'thirtieth fortieth fiftieth sixtieth seventieth eightieth ninetieth'

const counted = (words: string, value: (n: number) => number) =>
  words.split(' ').map((word, n): [string, number] => [word, value(n)])

const VALUES = new Map([...counted(UNITS, n => n), ...counted(TENS, n => 20 + 10 * n)])
const SCALES = new Map([
  ['hundred', 100],
  ['thousand', 1_000],
  ['million', 1_000_000],
  ['billion', 1_000_000_000],
])
/** Each as the plain number word or the digits that stand for it. */
const ORDINAL = new Map<string, string>([
  ...[...counted(ORDINALS, n => n + 1), ...counted(ORDINAL_TENS, n => 30 + 10 * n)].map(
    ([word, value]): [string, string] => [word, String(value)],
  ),
  ['hundredth', 'hundred'],
  ['thousandth', 'thousand'],
])

const DIGITS = /^(\d+)(?:st|nd|rd|th)?$/
const isCounting = (word: string | undefined) => word !== undefined && (VALUES.has(word) || SCALES.has(word))

/** Words of the longest number. A listen-back that gets stuck gives hundreds in a row, and every beginning is tried. */
const LONGEST = 40

/** The tokens from `at` on that may be one number. */
function runAt(tokens: readonly string[], at: number) {
  const run: string[] = []
  for (let n = at; n < tokens.length && run.length < LONGEST; n++) {
    const token = tokens[n]
    const next = tokens[n + 1] ?? ''
    if (isCounting(token)) run.push(token)
    else if (ORDINAL.has(token)) return [...run, token]
    else if (!run.length && DIGITS.test(token)) return [token]
    else if (!run.length && token === 'a' && SCALES.has(next)) run.push(token)
    else if (run.length && token === 'and' && (isCounting(next) || ORDINAL.has(next))) run.push(token)
    else break
  }
  return run
}

const wordValue = (word: string) => VALUES.get(word) ?? (/^\d+$/.test(word) ? Number(word) : null)

/** Two hundred and six, four thousand five hundred. */
function cardinal(words: readonly string[]) {
  let total = 0
  let group: number | null = null
  let afterValue = false
  for (const word of words) {
    if (word === 'and' || word === 'a') continue
    const scale = SCALES.get(word)
    if (scale) {
      if (scale === 100) group = (group ?? 1) * scale
      else {
        total += (group ?? 1) * scale
        group = null
      }
      afterValue = false
      continue
    }
    const value = wordValue(word)
    if (value === null) return null
    const held: number = group ?? 0
    // Only "sixty four" joins two values: "fifteen sixty" is a year.
    if (afterValue && !(value < 10 && held % 10 === 0 && held % 100 >= 20)) return null
    group = held + value
    afterValue = true
  }
  return total + (group ?? 0)
}

/** A run's value, read as a number or as a year said in pairs; null when it is neither. */
function readRun(run: readonly string[]): number | null {
  const words = run.map((word, n) => (n === run.length - 1 ? (ORDINAL.get(word) ?? word) : word))
  const value = cardinal(words)
  if (value !== null) return value
  const first = wordValue(words[0])
  if (first === null || first < 10 || first > 99 || words.length < 2) return null
  const rest = readRun(words.slice(1))
  return rest !== null && rest < 100 ? first * 100 + rest : null
}

/** Puts every number, however written, as its value in digits; an ordinal keeps only its value. */
export function readNumbers(tokens: readonly string[]) {
  const out: string[] = []
  for (let at = 0; at < tokens.length; ) {
    const run = runAt(tokens, at)
    const digits = run.length === 1 ? DIGITS.exec(run[0]) : null
    let used = 1
    let said = digits?.[1] ?? tokens[at]
    for (let length = digits ? 0 : run.length; length > 0; length--) {
      const value = run[length - 1] === 'and' ? null : readRun(run.slice(0, length))
      if (value === null) continue
      said = String(value)
      used = length
      break
    }
    out.push(said)
    at += used
  }
  return out
}
