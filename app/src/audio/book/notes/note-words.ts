import { wholeWords } from '../speech/whole-words.ts'

/** A text as it is compared: lower case, plain apostrophes, single spaces. */
export const flat = (text: string) => text.toLowerCase().replaceAll('’', "'").replace(/\s+/g, ' ').trim()

/** The words of a text; a hyphen parts them, an accent doesn't. */
export const wordCount = (text: string) =>
  text
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .match(/[\p{L}\p{N}'’]+/gu)?.length ?? 0

export const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim()

/** What a note on a recording complains about. */
export const RE = {
  fast: /\b(?:too fast|too quick|rushed|rushing|hurried|slow down|slow it down|slower down|slower it down|slower|speed through|speeding through|garbled because)\b/i,
  slow: /\b(?:too slow|dragged|dragging|drags|speed up|speed it up|faster|sluggish)\b/i,
  pauseMore:
    /\b(?:no pause|(?:pause|gap|break) (?:is |was )?too short|longer (?:pause|gap|break)|needs? (?:a |more )?(?:pause|gap|breath)|ran (?:it |them )?together|runs? into|no breath)\b/i,
  pauseBefore: /\b(?:before|start(?:s|ed)? too soon|came in too (?:soon|early))\b/i,
  said: /\b(?:mispronounc\w*|pronounc\w* (?:it |that )?(?:wrong|wrongly|incorrectly|badly)|(?:said|says|reads?|sounded) (?:it |that |the \S+ |this word )?(?:wrong|wrongly|incorrectly|badly|weird)|wrong pronunciation)\b/i,
  /** A word, or a name, which then is no speaker's. */
  wordWrong: /pronounc|\b(?:said|says|gets?|got) (?!(?:it|this|that)\b)\S+ (?:wrong|wrongly|incorrectly|badly)\b/i,
  /** Whatever follows may be a respelling, or only how somebody should speak: see `respellingIn`. */
  shouldSound:
    /(?<lead>should (?:be|sound) (?:said |read |pronounced )?(?:(?:like|as)\b)?|(?:said|say it|(?<=^|[^\p{L}\s]\s|please\s|and\s)say ["“][^"“”]{1,40}["”](?= (?:like|as) ["“])|pronounced|read it) (?:like|as)\b|sounds? like\b)\s*(?<mark>:?\s*["'“‘]?)\s*(?<said>(?:[^"”’'.,;!?]|(?<=\p{L})['’](?=\p{L})){1,60})/iu,
  glitch:
    /\b(?:(?:skipp|dropp|repeat|stutter|mumbl|slurr|garbl|glitch|nois|robot|wobbl|squeak|breath|sigh|laugh|whisper|shout|yell|scream)\w*|missed|missing|misses|extra|added|static|weird|strange|odd|pitch|accent|text-to-speech|clipped|left out|high[- ]pitched|different voice|someone else|another voice|cuts? off|trail\w* off)\b/i,
  wrongVoice:
    /\b(?:wrong (?:voice|person|character|speaker)|(?:should be|it['’]?s|that['’]?s|is) (?:said|spoken|read) by|said by the wrong|not (?:the )?narrator|should be the narrator|narrator should)\b/i,
  mood: /\b(?:(?:angr|sad|happ|excit|emotion|whisper|shout|yell|sarcas|ironic)\w*|flat|monotone|bored|dull|scared|afraid|nervous|tender|soft|softer|softly|louder|quieter|question)\b/i,
}

/** Each mark is closed by its own kind; an apostrophe between letters is none. */
const QUOTED =
  /["“](?<double>[^"“”]{1,40})["”]|(?<![\p{L}\p{N}])['‘](?<single>(?:[^'‘’"“”]|(?<=\p{L})['’](?=\p{L})){1,40})['’](?!\p{L})/gu
const NO_NAMES = new Set(
  'The That This It He She They Should Said Sound Sounds Like Read Not And But Too Was Is'.split(' '),
)

/** Whether a text holds a word or a phrase whole. */
export const hasWord = (text: string, word: string, caseSensitive = false) =>
  wholeWords([word], caseSensitive ? 'u' : 'iu').test(text)

/** What stands in quote marks in a note. */
export const quotedWords = (note: string) =>
  Array.from(note.matchAll(QUOTED), ({ groups }) => groups?.double ?? groups?.single ?? '')

/** The capitalised words of a note that stand in the sentences too. */
export function capitalisedWords(note: string, texts: readonly string[]) {
  const all = texts.join(' ')
  const names = note.match(/(?<![\p{L}\p{N}_])\p{Lu}[\p{L}\p{M}'’-]{2,}/gu) ?? []
  return names.map(name => name.replace(/['’]s$/, '')).filter(name => !NO_NAMES.has(name) && hasWord(all, name, true))
}

/** A word's letters without their accents. */
export const plainLetters = (text: string) =>
  text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^\p{L}]/gu, '')

export const speakerName = (key: string, cast: readonly { key: string; name: string }[]) =>
  key === 'narrator' ? 'the narrator' : (cast.find(member => member.key === key)?.name ?? key)

export const sayLike = (written: string, spoken: string) => `Say “${written}” like “${spoken}” everywhere in the book`

export const round = (value: number, digits: number) => Number(value.toFixed(digits))
