// Whether a writer that was asked for mistakes or facts, or NONE, says that there are none. A refusal is no all-clear.

import { countWords } from '../../common/language/every-script.ts'

/** Writers now and then answer in the book's language. */
const NO = [
  "no|without|free (?:of|from)|(?:not|\\w+n[’']t|unable) .{0,50}?any|keine?[nr]?|ohne|geen|ing(?:a|en|et)|inte|ikke|ei",
  'aucune?|pas de?|sans|ning[uú]na?|sin|non|nessuna?|senza|nenhuma?|não|sem|nu (?:există|am|conține)',
  'nie|brak|bez|žádn\\p{L}*|nejsou|není|neobsahuje|не\\p{L}*|без|нет|nincs\\p{L}*|δεν|tidak|لا|אין',
].join('|')
/** "No puedo corregir los errores" is a refusal. */
const CAN = 'pued|pos[st]|mog|мо[жг]'
const THINGS = [
  'mistake|fact|character|info|err(?:or|eur|o)|typo|slip|issue|problems|change|edit|correction|inconsist|discrepan',
  'contra[dz]|kontrad|\\p{L}*fehler|widerspr|unstimm|korrektur|fakt|angabe|fout|tegenstr|fel(?!\\p{L})|fe[ij]l|mots[äi]g',
  'modsig|virhe|ristirii|faute|incoh|fait|dato|greșel|b[łl][ęe]d|sprzeczn|chyb|rozpor|помил|супереч|ошиб|противореч',
  'hib[aá]|ellentm|λάθ|αντ[ιί]φ|kesalahan|أخطاء|تناقض|שגיא|סתיר',
].join('|')
const NOTHING_TO = 'nothing to|nichts zu|rien à|nada que|(?:nulla|niente) da|nic do|нема\\p{L}* чого'
const FINE = [
  '(?:is|are|looks?|seems?|appears?|reads?)(?: (?!not)[\\w-]+){0,3}? (?:consistent|correct|error-free|fine|well)',
  'looks good|is clean|(?:ist|est|es|è|jest) (?:fehlerfrei|korrekt|corr?ect[eo]?|corretto|poprawny)',
].join('|')

const ALL_CLEAR = new RegExp(
  [
    '(?:^|: ?)\\P{L}*none(?!\\p{L})',
    `(?<!\\p{L})(?:${NO})(?!\\p{L}| (?:${CAN}))[ ’']?(?:[\\p{L}’'-]+,? ){0,5}?(?:${THINGS})`,
    `(?<!\\p{L})(?:${NOTHING_TO} \\p{L}|(?:not|\\w+n[’']t|nothing)(?: that)? contradict|(?:${FINE})(?!\\p{L}|,? (?:but|except)))`,
    '(?:誤り|誤字|間違い|修正|訂正|矛盾|問題)[^。\\n]{0,12}(?:ありません|ない|なし|見つかりません)',
    '(?:没有|沒有|未|[无無](?!法))[^。\\n]{0,8}(?:错误|錯誤|矛盾)',
    '(?:помилок|суперечностей|ошибок|противоречий|hata|çelişki|오류|모순|गलती)[^.।\\n]{0,9} (?:не|yok|bulunma|없|नहीं)',
  ].join('|'),
  'iu',
)

/** In characters. A longer answer may be the passage itself, copied out: only how it opens counts. */
const LONGEST = 300
const opening = (answer: string) => /^[^.!?。\n]*/.exec(answer)![0]
/** Nobody refuses in two words, and "Geen fouten" has no more. */
const isShort = (answer: string) => /\p{L}/u.test(answer) && countWords(answer) <= 2

export const saysNothingFound = (answer: string) =>
  /\bNONE\b/.test(answer) || isShort(answer) || ALL_CLEAR.test(answer.length < LONGEST ? answer : opening(answer))
