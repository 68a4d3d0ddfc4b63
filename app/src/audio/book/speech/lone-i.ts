// Whether a lone I after a word that may be numbered is the speaker: Elizabeth I was crowned, but tell Anne I called.

const anyOf = (words: string) => `(?:${words.replaceAll(' ', '|')})`

/** After these the I is the speaker, whatever stands before the name: It was Richard I trusted. */
const OWN_VERB = new RegExp(
  String.raw`^\s+${anyOf(
    'am think thought know knew love loved guess mean meant said say want wanted need needed hope hoped remember ' +
      'remembered saw see feel felt trust trusted have had could would should will can did do never always just ' +
      'really told met liked like hate hated miss missed kissed married beg wish promise swear wo',
  )}(?:n['’]t)?\b`,
)
/** No clause goes on with these, so the I before them is a number: he saw Elizabeth I in London. */
const NO_VERB = anyOf(
  'of in on at to for from by with as and or but nor that who whom which when while after before during about into ' +
    'is has the a an his her its their himself herself finale curtain opening ending',
)
const CLAUSE = new RegExp(String.raw`^\s+(?!${NO_VERB}\b)[a-z]`)

/** What only rulers do: after Elizabeth I died. */
const REIGNS =
  /^\s+(?:died|dies|ruled|rules|reigned|reigns|abdicated|ascended|(?:was|is) (?:crowned|deposed|beheaded|executed|succeeded)|came to (?:power|the throne)|took the throne)\b/
/** What a clause begins with before its subject. “After Mary I was alone” is left out: it may be the speaker's. */
const BEFORE_SUBJECT = anyOf(
  'when whenever while because although though whether if once where why how that then so thus later earlier ago ' +
    'year years month months week weeks day time century spring summer autumn winter january february march april ' +
    'may june july august september october november december',
)
/** Here a name can only be the subject: when Charles I fled; in 1603 James I became king. */
const SUBJECT_PLACE = new RegExp(
  String.raw`(?:^|[.!?…:;,]["”’)]*\s+|[—–]\s*|\d\s+|\b${BEFORE_SUBJECT}\s+)["“‘(]*$`,
  'i',
)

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

/** What somebody is told begins after their name: I told Queen Anne I was sorry. */
const TOLD = /\b(?:tell|told|assured?|promised?|warn(?:ed)?)\s+$/i

/**
 * `match` is a ruler's name and the I, found at `at`. Within a clause it stays as written, to Charles I owed it, unless the
 * name has its title: the court of Queen Elizabeth I was full of spies. No lord is numbered so.
 */
export function isPronounAfterName(text: string, at: number, match: string) {
  const { before, after } = around(text, at, match)
  if (OWN_VERB.test(after)) return true
  const isTitled = match.split(/\s+/).length > 2 && !match.startsWith('Lord')
  const isNumber = isTitled ? !TOLD.test(before) : SUBJECT_PLACE.test(before) || REIGNS.test(after)
  return CLAUSE.test(after) && !isNumber
}

/** `match` is a word such as Part or Book and the I, found at `at`. */
export function isPronounAfterPart(text: string, at: number, match: string) {
  const { before, after } = around(text, at, match)
  return SHORTENED_VERB.test(after) || (ARTICLE.test(before) && CLAUSE.test(after))
}
