const SHORT_FORMS = 'tis|twas|twere|em|cause|til|round|bout|im|ere|ave|n'
const INSIDE_WORD = /(?<=[\p{L}\p{N}])'(?=\p{L})/gu
const LEFT_OFF = new RegExp(`(?<![\\p{L}\\p{N}])'(?=(?:[0-9]{2}s?|${SHORT_FORMS})(?![\\p{L}\\p{N}]))`, 'giu')
const OPENS_AFTER = /[\s([{\u2014\u2013\-“‘"']/
const isEmphasis = (char: string) => char === '*' || char === '_'

function opens(text: string, at: number) {
  let before = at - 1
  let after = at + 1
  while (isEmphasis(text.charAt(before))) before--
  while (isEmphasis(text.charAt(after))) after++
  if (after >= text.length || /\s/.test(text.charAt(after))) return false
  return before < 0 || OPENS_AFTER.test(text.charAt(before))
}

/** Straight quotation marks and apostrophes made curly, one character for one: positions stay what they were. */
export function curl(text?: string | null) {
  if (!text) return ''
  if (!/["']/.test(text)) return text
  return text
    .replace(INSIDE_WORD, '’')
    .replace(LEFT_OFF, '’')
    .replace(/"/g, (_, at: number, whole: string) => (opens(whole, at) ? '“' : '”'))
    .replace(/'/g, (_, at: number, whole: string) => (opens(whole, at) ? '‘' : '’'))
}
