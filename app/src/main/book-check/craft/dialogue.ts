import { gather } from '../../book-rules/gather.ts'
import { type Draft, hitsIn, pastAllowance } from './draft.ts'
import lists from './lists.json' with { type: 'json' }

const ACTION = new Map(lists.action.map(([verb, plain]) => [verb, plain]))
const FANCY = new Set(lists.fancy)
const SMALL = new Set(['he', 'she', 'they', 'we', 'you'])
const CAPITAL = new Set(['He', 'She', 'They', 'We', 'You'])

const NAME = "[A-Z][\\p{Ll}’'-]+"
const SPEAKER = `${[...SMALL, ...CAPITAL, 'I'].join('|')}|${NAME}(?: ${NAME})?`
const VERB = [...lists.speech, ...ACTION.keys()].join('|')

// The speech begins its line or follows the end of a sentence. The tag stands on the speech's own line: what opens the
// next paragraph is no tag.
const LINE = new RegExp(
  `(["“])(?<=(?:(?<![^\\n])|[.!?…—]["”’)]*\\s+)["“])([^"“”\\n]{1,600})(["”])([^\\S\\n]+)(${SPEAKER})([^\\S\\n]+)(${VERB})\\b`,
  'gu',
)

interface Tagged {
  speech: string
  speaker: string
  verb: string
}

const capital = (word: string) => word[0].toUpperCase() + word.slice(1)
const small = (word: string) => word[0].toLowerCase() + word.slice(1)

/** The speech and its speaker as they should be written, and why; nothing when they are right. */
function mended({ speech, speaker, verb }: Tagged): { speech: string; speaker: string; why: string } | undefined {
  const plain = ACTION.get(verb)
  const cut = speech.slice(0, -1)
  if (plain) {
    const upper = SMALL.has(speaker) ? capital(speaker) : speaker
    if (speech.endsWith(',')) {
      const why = `No one can ${plain} words: the speech ends with a full stop and “${upper} ${verb}” becomes its own sentence`
      return { speech: `${cut}.`, speaker: upper, why }
    }
    if (/[?!]$/.test(speech) && upper !== speaker)
      return { speech, speaker: upper, why: `“${upper} ${verb}” is its own sentence, so it takes a capital` }
    return
  }
  if (SMALL.has(speaker) && /(?<!\.)\.$/.test(speech)) {
    const why = `Speech followed by “${speaker} ${verb}” ends with a comma, not a full stop`
    return { speech: `${cut},`, speaker, why }
  }
  if (!CAPITAL.has(speaker) && /[\p{L}\p{M}\p{Nd}]$/u.test(speech)) {
    const why = `A comma belongs before the closing quotation mark when “${speaker} ${verb}” follows`
    return { speech: `${speech},`, speaker, why }
  }
  if (CAPITAL.has(speaker) && /[,?!]$/.test(speech)) {
    const why = `The speech tag belongs to the sentence, so “${speaker}” takes a small letter`
    return { speech, speaker: small(speaker), why }
  }
  return undefined
}

/** Whether the words after the verb, to the end of their line, may make the line right as it stands. */
function mayBeMeant({ speech, speaker, verb }: Tagged, rest: string) {
  // “If you must know,” he shrugged, “it was the gardener.”
  if (ACTION.has(verb)) return speech.endsWith(',') && /^[^.!?]*[,—]\s*["“]/.test(rest)
  // “Never!” She snapped the fan shut.
  if (CAPITAL.has(speaker)) return !speech.endsWith(',') && !/^(?: \p{Ll}+ly)?(?:[.,;:—]|\s*$)/u.test(rest)
  // “Home” he called it.
  return verb === 'called' && /^ (?:it|him|her|them|me|us|you)\b/.test(rest)
}

interface Use {
  chapter: number
  at: number
}

/** Puts the punctuation of speech right and gives the uses of every speech tag kept rare. */
function speechLines(draft: Draft) {
  const tags = new Map<string, Use[]>()
  draft.chapters.forEach(({ text, sentenceAt }, chapter) => {
    for (const {
      0: quote,
      1: open,
      2: speech,
      3: close,
      4: gap,
      5: speaker,
      6: space,
      7: verb,
      index: at,
    } of text.matchAll(LINE)) {
      if (FANCY.has(verb) && !CAPITAL.has(speaker)) gather(tags, verb, { chapter, at })
      const right = mended({ speech, speaker, verb })
      if (!right) continue
      const fix = open + right.speech + close + gap + right.speaker + space + verb
      const [rest] = text.slice(at + quote.length, at + quote.length + 200).split('\n')
      if (mayBeMeant({ speech, speaker, verb }, rest))
        draft.add('dialogue', chapter, at, quote, right.why, { ai: false, soft: true })
      else if (draft.take(chapter, sentenceAt(at).at))
        draft.add('dialogue', chapter, at, quote, right.why, { fix, ai: false })
      else draft.onSentence('dialogue', chapter, at, right.why, { hint: `punctuate the speech as: ${fix}` })
    }
  })
  return tags
}

const ADVERB = /\b(?:said|asked|replied|answered)\s+(?!(?:only|early|likely|really|nearly|family)\b)([a-z]*ly)\b/g

/** Punctuation around dialogue, and speech tags and their adverbs used too often. */
export function dialogue(draft: Draft) {
  const factor = Math.max(1, draft.words / 10_000)
  const keepWords = 'keep the spoken words exactly as they are'
  for (const [verb, uses] of speechLines(draft)) {
    const allowance = Math.max(3, Math.round(2 * factor))
    const why = `“${verb}” is a speech tag ${uses.length} times in the book; about ${allowance} read naturally`
    const hint = `use “said” (or “asked”), or let an action show how it is said, instead of “${verb}”; ${keepWords}`
    for (const { chapter, at } of pastAllowance(uses, allowance, Math.round))
      draft.onSentence('tag', chapter, at, why, { soft: true, hint })
  }
  const adverbs = new Map<string, Use[]>()
  for (const { chapter, at, words } of hitsIn(draft, ADVERB)) gather(adverbs, words.split(/\s+/)[1], { chapter, at })
  for (const [adverb, uses] of adverbs) {
    const allowance = Math.max(2, Math.round(factor))
    const why = `“said ${adverb}” and the like ${uses.length} times in the book; about ${allowance} read naturally`
    const hint = `drop “${adverb}”: let the words, or a small action, show how it is said; ${keepWords}`
    for (const { chapter, at } of pastAllowance(uses, allowance, Math.round))
      draft.onSentence('tag', chapter, at, why, { soft: true, hint })
  }
}
