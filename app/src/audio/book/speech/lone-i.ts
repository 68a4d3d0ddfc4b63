// Whether a lone I after a word that may be numbered is the speaker: Elizabeth I was crowned, but tell Anne I called.

const anyOf = (words: string) => `(?:${words.replaceAll(' ', '|')})`

/** After these the I is the speaker, whatever stands before the name: It was Richard I trusted. */
const OWN_VERB = new RegExp(
  String.raw`^\s+${anyOf(
    'am think thought know knew love loved guess mean meant said say want wanted need needed hope hoped remember ' +
      'remembered saw see feel felt trust trusted have had could would should will can did do never always just ' +
      'really told met liked like hate hated miss missed kissed married',
  )}(?:n['’]t)?\b`,
)
/** No clause goes on with these, so the I before them is a number: he saw Elizabeth I in London. */
const NO_VERB = anyOf(
  'of in on at to for from by with as and or but nor that who whom which when while after before during about into ' +
    'is has the a an his her its their himself herself finale curtain opening ending',
)
const CLAUSE = new RegExp(String.raw`^\s+(?!${NO_VERB}\b)[a-z]`)

const TOLD = anyOf(
  'tell tells telling told ask asks asking asked see sees seeing saw seen meet meeting met show showing showed shown ' +
    'promise promising promised assure assuring assured warn warning warned remind reminding reminded inform informed ' +
    'convince convinced persuade persuaded hear heard find found left call called texted',
)
const SAID_TO = String.raw`${anyOf('say says said swear swore explain explained admit admitted confess confessed wrote')}\s+to`
/** The name is whom somebody tells, asks or sees; the rest of it may stand between: told poor Aunt Mary. */
const OBJECT = new RegExp(
  String.raw`\b(?:${TOLD}|${SAID_TO})\s+(?:${anyOf('poor dear old young little')}\s+){0,2}$`,
  'i',
)
/** The name is whom a preposition or a verb is about: with Henry I was safe, when I married Elizabeth I was young. */
const ABOUT = new RegExp(
  String.raw`(?:^|[\s“"‘'(—–-])${anyOf(
    'with without like unlike next\\sto for because\\sof beside besides behind near about against despite except after before ' +
      'marry marries married love loved lost left knew helped joined trusted thanked visited missed kissed watched followed believed',
  )}\s+(?:${anyOf('poor dear old young little')}\s+){0,2}$`,
  'i',
)
/** What is told of rulers: after Elizabeth I died. */
const REIGNS =
  /^\s+(?:(?:had|was|is|has been|had been)\s+)?(?:died?|dies|dead|ruled?|rules|reigned|became|ascended|succeeded|abdicated|crowned|born|buried|executed|deposed|beheaded|murdered|assassinated|took the throne|came to (?:power|the throne))\b/
const REST_OF_NAME = /(?<=[a-z]\s+)(?:(?:(?:Mrs?|Ms|Dr|St)\.|\p{Lu}\p{Ll}+)\s+){1,2}$/u
/** A part that is counted takes no article: Part I, but the Part I liked. */
const ARTICLE = new RegExp(
  String.raw`\b${anyOf('the this a an any every each')}\s+(?:${anyOf('first last next only same best very one whole')}\s+)?$`,
  'i',
)
const SHORTENED_VERB = /^['’](?:m|d|ll|ve)\b/

/** The few words on either side of a match. */
function around(text: string, at: number, match: string) {
  const end = at + match.length
  return { before: text.slice(Math.max(0, at - 60), at), after: text.slice(end, end + 30) }
}

/** `match` is a ruler's name and the I, found at `at`. */
export function isPronounAfterName(text: string, at: number, match: string) {
  const { before, after } = around(text, at, match)
  if (OWN_VERB.test(after)) return true
  if (!CLAUSE.test(after)) return false
  const isObject = (text: string) => OBJECT.test(text) || (ABOUT.test(text) && !REIGNS.test(after))
  return isObject(before) || isObject(before.replace(REST_OF_NAME, ''))
}

/** `match` is a word such as Part or Book and the I, found at `at`. */
export function isPronounAfterPart(text: string, at: number, match: string) {
  const { before, after } = around(text, at, match)
  return SHORTENED_VERB.test(after) || (ARTICLE.test(before) && CLAUSE.test(after))
}
