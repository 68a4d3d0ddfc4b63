// Which language a manuscript is written in. What is said of its numbers, how its lines are broken and what the stores are
// told go by it.

/** The commonest little words. Languages that no voice is offered for are here so that they are not taken for a neighbour. */
const LITTLE = {
  en: 'the and of to with that was had his her for you is are this a in it he she not on as at but',
  de: 'der die und das nicht ist ich sie ein eine mit war den zu auf es sich dem er von wie aber im hatte',
  fr: 'de la le et les des en un du une que est pour qui dans il elle ne pas sur au se ce je vous à était',
  es: 'de la que el en y los se del las un por con no una su para es al lo como pero había',
  it: 'di che e la il un a per in una non è si con da lo le del della dei gli era ma aveva',
  pt: 'de que e o a do da em um para não uma os no se na por mais as com ele ela ao mas era',
  nl: 'de het een en van ik is dat niet te zijn met hij op voor was maar ze in had aan',
  af: 'die en van het in is nie dit was sy hy ek te om wat met vir aan op hulle dat',
  sv: 'och att det som en på är av för med till den har inte jag om han hon var i hade ett',
  pl: 'i w nie się z na to że do jest o jak ale po był była a co',
  tr: 've bir bu da de için ile ne çok gibi o ama değil daha vardı',
  id: 'yang dan di itu dengan untuk tidak ini dari dalam akan pada saya dia ke ada',
  da: 'og at det som en på er af for med til den har ikke jeg om han hun var i havde et',
  no: 'og at det som en på er av for med til den har ikke jeg om han hun var i hadde et',
  cs: 'a v se na je že to s z do by ale jako jsem si byl i o',
  sk: 'a v sa na je že to s z do by ale ako som si bol i o',
  ro: 'și de în a la cu pe nu un este că o să se din mai era',
  ca: 'de la i que el a en les els un una per amb no es del al va',
  hu: 'a az és hogy nem egy is volt de ez meg csak',
  fi: 'ja on ei se että hän oli mutta niin kun hänen',
  et: 'ja on ei et see oli ta ka kui ma mis oma siis nii ning',
  hr: 'i u je se na da su za nije od s a što ali kao bio',
  vi: 'và của là một không có được cho người những trong đã',
}

/** What alone tells these two apart. */
const DANISH = ['af', 'sig', 'efter', 'havde']
const NORWEGIAN = ['av', 'seg', 'etter', 'hadde']

const SPEAKS_FOR = new Map<string, string[]>()
for (const [language, words] of Object.entries(LITTLE))
  for (const word of words.split(' ')) SPEAKS_FOR.set(word, [...(SPEAKS_FOR.get(word) ?? []), language])

/** Scripts that tell the language by themselves, some only by letters that a neighbour lacks. */
const SCRIPTS: readonly (readonly [script: RegExp, language: string, has?: RegExp, lacks?: RegExp])[] = [
  [/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/gu, 'ja', /\p{Script=Hiragana}/u],
  [/\p{Script=Han}/gu, 'zh', undefined, /\p{Script=Hiragana}/u],
  [/\p{Script=Hangul}/gu, 'ko'],
  [/\p{Script=Cyrillic}/gu, 'ru', /[ыэ]/u, /[іїєґўүөқғәӣӯћђљњџј]/u],
  [/\p{Script=Cyrillic}/gu, 'uk', /[іїє]/u, /[ыэў]/u],
  [/\p{Script=Devanagari}/gu, 'hi', /(?<!\p{L})है/u],
  [/\p{Script=Arabic}/gu, 'ar', /ة/u, /[پچژگکیٹڈڑںے]/u],
  [/\p{Script=Arabic}/gu, 'fa', /(?<!\p{L})(?:که|است)(?!\p{L})/u, /[ٹڈڑںےۆێەڕڵټډړڼښځېۇڀٿڄڪ]/u],
  [/\p{Script=Arabic}/gu, 'ur', /(?<!\p{L})ہے(?!\p{L})/u],
  // Yiddish is written so too.
  [/\p{Script=Hebrew}/gu, 'he', undefined, /(?<!\p{L})איז(?!\p{L})/u],
  [/\p{Script=Greek}/gu, 'el'],
]

/** A few pages tell it. */
const READ = 8000
const LEAST_LETTERS = 100
const MOST_OF = 0.8
const LEAST_WORDS = 60
/** Japanese has far more, while a Chinese story may quote さようなら. */
const LEAST_HIRAGANA = 0.05
/** In running text they are a third of all words. */
const SHARE = 0.2
const LEAD = 1.25
/** These say with endings what others have such words for. */
const SPARING = ['fi', 'tr']
const SPARING_SHARE = 0.1

export const wordsOf = (text: string) =>
  text
    .normalize('NFC')
    .toLowerCase()
    .match(/[\p{L}\p{M}]+/gu) ?? []

/** The code of a text's language, such as "de", where it is sure; else ''. */
export function languageRead(text: string) {
  let sample = text.slice(0, READ)
  const letters = sample.match(/\p{L}/gu)?.length ?? 0
  if (letters < LEAST_LETTERS) return ''
  const hiragana = /\p{Script=Hiragana}/gu
  if ((sample.match(hiragana)?.length ?? 0) < letters * LEAST_HIRAGANA) sample = sample.replace(hiragana, '')
  for (const [script, language, has, lacks] of SCRIPTS)
    if ((sample.match(script)?.length ?? 0) > letters * MOST_OF && has?.test(sample) !== false && !lacks?.test(sample))
      return language

  const votes = new Map<string, number>()
  const words = wordsOf(sample)
  if (words.length < LEAST_WORDS) return ''
  for (const word of words)
    for (const language of SPEAKS_FOR.get(word) ?? []) votes.set(language, (votes.get(language) ?? 0) + 1)
  const [danish, norwegian] = [DANISH, NORWEGIAN].map(own => words.filter(word => own.includes(word)).length)
  if (danish !== norwegian) votes.delete(danish > norwegian ? 'no' : 'da')
  const [[language, most] = ['', 0], [, next] = ['', 0]] = [...votes].sort((a, b) => b[1] - a[1])
  const share = SPARING.includes(language) ? SPARING_SHARE : SHARE
  if (most < words.length * share || most < next * LEAD) return ''
  return language
}

const SENTENCE = 8
/** Different little words, and how many times as many as of the other language: a book's title may be quoted. */
const KINDS = { least: 3, lead: 3 }

/** Whether a paragraph is surely in the first of two languages. It never is in one that is known by its letters. */
export function isRatherIn(text: string, language: string, other: string) {
  const words = wordsOf(text)
  const letters = SCRIPTS.find(([, code]) => code === other)?.[0]
  const ours = words.filter(word => SPEAKS_FOR.get(word)?.includes(language))
  const theirs = words.filter(word => (letters ? word.match(letters) : SPEAKS_FOR.get(word)?.includes(other)))
  const kinds = new Set(ours).size
  const isEnough = words.length >= SENTENCE && kinds >= KINDS.least && ours.length >= words.length * SHARE
  return isEnough && kinds >= KINDS.lead * new Set(theirs).size
}

const PLACES = 5

/** Some chapters from all through a book. */
export function placesThrough<Chapter>(chapters: readonly Chapter[], most = PLACES) {
  const step = Math.max(1, (chapters.length - 1) / (most - 1))
  return Array.from({ length: Math.min(most, chapters.length) }, (_, n) => chapters[Math.round(n * step)])
}

/** Of a place that is too short to tell it, with the chapters after it. */
const ENOUGH = 4000

/** With no more chapters than it takes: the next may be in another language. */
function toldFrom(chapters: readonly string[], first: number) {
  let text = ''
  let told = ''
  for (let at = first; !told && at < chapters.length && text.length < ENOUGH; at++) {
    text += `${chapters[at].slice(0, READ)}\n`
    told = languageRead(text)
  }
  return told
}

/**
 * Of a whole book: what most places tell, as one of them may be a letter or a poem in another language. '' where it isn't
 * sure: between English and another it stays so. Where no place is long enough to tell it, they
 * tell it together.
 */
export function bookLanguage(chapters: readonly string[]) {
  const told = placesThrough([...chapters.keys()], 2 * PLACES)
    .map(first => toldFrom(chapters, first))
    .filter(Boolean)
  if (!told.length) return languageRead(placesThrough(chapters).join('\n'))
  const timesOf = (language: string) => told.filter(other => other === language).length
  const most = Math.max(...told.map(timesOf))
  const leading = [...new Set(told)].filter(language => timesOf(language) === most)
  return leading.length > 1 && leading.includes('en') ? '' : leading[0]
}

const TRADITIONAL = /[這個們來說時會沒過還對開關國學長門問見東車馬]/gu
const SIMPLIFIED = /[这个们来说时会没过还对开关国学长门问见东车马]/gu

/** As a tag for a book's files: Chinese as it is written in Taiwan and Hong Kong has letters of its own. */
export function bookTag(chapters: readonly string[]) {
  const language = bookLanguage(chapters)
  if (language !== 'zh') return language
  const sample = placesThrough(chapters)
    .map(text => text.slice(0, READ))
    .join('')
  const count = (letters: RegExp) => sample.match(letters)?.length ?? 0
  return count(TRADITIONAL) > count(SIMPLIFIED) ? 'zh-Hant' : language
}
