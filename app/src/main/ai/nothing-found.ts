// Whether a writer that was asked for mistakes or facts, or NONE, says that there are none. A refusal is no all-clear.

import { countWords } from '../../common/language/every-script.ts'

/** Writers now and then answer in the book's language. */
const NO =
  "no|without|free of|(?:not|\\w+n[’']t|unable) .{0,50}?any|keine?[nr]?|ohne|aucune?|pas de?|sans|ning[uú]na?|sin|non|nessuna?|senza|nie|brak|bez|не\\p{L}*|без"
const THINGS =
  'mistake|fact|character|err(?:or|eur)|typo|slip|issue|problems|change|edit|correction|inconsist|discrepan|contrad|kontrad|fehler|widerspr|faute|incoh|b[łl][ęe]d|sprzeczn|помил|супереч'
const NOTHING_TO = 'nothing to|nichts zu|rien à|nada que|(?:nulla|niente) da|nic do|нема\\p{L}* чого'
const FINE =
  '(?:is|are|looks?|seems?|appears?|reads?)(?: (?!not)[\\w-]+){0,3}? (?:consistent|correct|error-free|fine|well)'

const ALL_CLEAR = new RegExp(
  [
    '^\\P{L}*none(?!\\p{L})',
    `(?<!\\p{L})(?:${NO})(?!\\p{L})[ ’']?(?:[\\p{L}’'-]+,? ){0,5}?(?:${THINGS})`,
    `(?<!\\p{L})(?:${NOTHING_TO} \\p{L}|(?:not|nothing) contradict|${FINE}(?!\\p{L}))`,
    '(?:誤り|間違い|修正|訂正|矛盾|問題)[^。\\n]{0,12}(?:ありません|ない|なし|見つかりません)',
  ].join('|'),
  'iu',
)

/** In characters. Longer ones are the passage itself, copied out, and any words may stand in it. */
const LONGEST = 300
/** Nobody refuses in two words, and "Geen fouten" has no more. */
const isShort = (answer: string) => /\p{L}/u.test(answer) && countWords(answer) <= 2

export const saysNothingFound = (answer: string) =>
  /\bNONE\b/.test(answer) || isShort(answer) || (answer.length < LONGEST && ALL_CLEAR.test(answer))
