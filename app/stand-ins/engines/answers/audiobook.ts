// The audiobook studio's questions: the cast, voices, words, notes and translation.

import { LANGUAGES } from '../../../src/audio/voice/engines.ts'
import { phrasesIn } from '../../../src/common/language/book-phrases.ts'
import { type Answerer, picker } from './question.ts'

/**
 * The pattern needs its g flag, since matchAll throws a TypeError without it.
 */
const found = (text: string, pattern: RegExp) => [...text.matchAll(pattern)]

/** The paragraphs or pairs of a question, by their number. */
const numbered = (text: string) => new Map(found(text, /^\[(\d+)\] (.*)$/gm).map(([, n, line]) => [Number(n), line]))

const VOICES = ['a low, grainy voice', 'a clear, bright voice', 'a soft, warm voice', 'a deep, steady voice']
const MANNERS = ['unhurried and dry', 'quick and friendly', 'measured and kind', 'brisk and exact']
const WHO: Record<string, string> = { male: 'A man', female: 'A woman' }

function voiceOf(gender: string, seed: string) {
  // The seed alone decides the picks, so a character's key gets the same voice in every request.
  // The voice is picked before the manner, and swapping the two would change the descriptions.
  const pick = picker(seed)
  return `${WHO[gender] ?? 'An adult'} of middle age with ${pick(VOICES)} and a British accent, ${pick(MANNERS)}.`
}

/** Gives a quote to whoever of the cast was named last, up to its own paragraph. */
function speakers(question: string) {
  // A cast line reads “key = Name (word)”. The key is what the answer must hold, while the name is
  // what the paragraphs are searched for.
  const cast = found(question, /^(\S+) = (.+) \(\w+\)$/gm)
  const paragraphs = [...numbered(question)]
  const wanted = /paragraph number in \[([\d,]*)\]/.exec(question)?.[1].split(',') ?? []
  const speakerOf = (para: number) => {
    const before = paragraphs.flatMap(([n, text]) => (n <= para ? text : [])).join(' ')
    // A name that does not occur has the index -1 and is dropped. Of the others the highest index
    // wins: in “Anna called. Ben turned.” Ben stands later than Anna, so the quote goes to Ben.
    // With nobody named yet it falls to the narrator.
    const named = cast.map(([, key, name]) => ({ key, at: before.lastIndexOf(name) })).filter(({ at }) => at >= 0)
    return named.sort((a, b) => b.at - a.at)[0]?.key ?? 'narrator'
  }
  return Object.fromEntries(wanted.map(para => [para, speakerOf(Number(para))]))
}

/** Syllables by their vowels, the first one stressed. */
function respelled(word: string) {
  // Each piece runs up to the end of a group of vowels, and consonants that end the word join the
  // last piece: “garden” gives “ga” and “rden”, so “GA-rden”. A word without vowels has no match
  // and is kept whole, in capitals.
  const [first = word, ...rest] = word.toLowerCase().match(/[^aeiouy]*[aeiouy]+(?:[^aeiouy]+$)?/g) ?? []
  return [first.toUpperCase(), ...rest].join('-')
}

/**
 * Besides vowels, spaces and marks this drops h, w and y, so “their” and “there” both come down to
 * “tr” and count as sounding alike.
 */
const consonants = (words: string) => words.toLowerCase().replace(/[^b-df-gj-np-tvxz]/g, '')

/**
 * Slower is tested first, so a note that asks for both gets 0.9. The 0 means that no speed was
 * asked for, and callers rely on its being falsy.
 */
const speedAskedIn = (note: string) =>
  /too fast|slower|slow down/i.test(note) ? 0.9 : /too slow|faster/i.test(note) ? 1.1 : 0

/** Names, capitals and marks stay; in place of all other words stand some of the language. */
function translated(text: string, language: string) {
  const code = LANGUAGES.find(([, name]) => name === language)?.[0]
  // Marks count as part of a word, or scripts that write vowels as combining marks would be cut in
  // the middle of words.
  const words = phrasesIn(code).fiction.match(/[\p{L}\p{M}]+/gu) ?? []
  let n = 0
  // The lookbehind keeps the match from starting inside a word, so “Mara” does not lose its “ara”.
  // The words are used in turn and start over when they run out, and each paragraph begins again
  // with the first.
  return `(${language}) ${text.replace(/(?<!\p{L})\p{Ll}[\p{L}’]*/gu, () => words[n++ % words.length])}`
}

export const audiobook: Answerer[] = [
  {
    asks: /You label who speaks each quotation/,
    answer: ({ user }) => ({ speakers: speakers(user), same: [], new: [] }),
  },
  { asks: /You help cast an audiobook/, answer: () => ({ same: [], gender: {} }) },
  {
    asks: /You cast voices for an audiobook/,
    answer({ user }) {
      const characters = found(user, /^### (\S+) = .* \((male|female|neutral)\)/gm)
      // The key serves as the seed, so characters of one gender can still get different voices.
      // Neutral is not in WHO and becomes “An adult”.
      return { voices: Object.fromEntries(characters.map(([, key, gender]) => [key, voiceOf(gender, key)])) }
    },
  },
  {
    asks: /You write casting briefs/,
    // A brief with none of these words gets a man's voice. The whole message is the seed, so
    // another wording can bring another voice.
    answer: ({ user }) => ({
      description: voiceOf(/\b(?:woman|female|girl|lady)\b/i.test(user) ? 'female' : 'male', user),
      unsure: true,
      note: 'The stand-in writer went by the gender alone.',
    }),
  },
  {
    asks: /give a respelling that a voice reads correctly/,
    answer({ user }) {
      // The list is split at comma and space. Without a “Words:” line the answer has no items.
      const words = /^Words: (.*)$/m.exec(user)?.[1].split(', ') ?? []
      const why = 'A guess of the stand-in writer'
      return { items: words.slice(0, 12).map(written => ({ written, spoken: respelled(written), why })) }
    },
  },
  {
    asks: /You are a literary translator preparing a book/,
    answer({ user }) {
      const language = /paragraph into (\p{L}+)/u.exec(user)?.[1] ?? ''
      return { paras: Array.from(numbered(user).values(), text => translated(text, language)) }
    },
  },
  {
    asks: /You help check an audiobook/,
    answer: ({ user }) => ({
      verdicts: Array.from(numbered(user), ([n, pair]) => {
        // A pair such as “written their, heard there” is taken apart into “their” and “there”. If
        // nothing was heard, the empty text stands in for it.
        const [written, heard] = pair.replace(/^written /, '').split(', heard ')
        return { n, v: consonants(written) === consonants(heard ?? '') ? 'ALIKE' : 'NOT' }
      }),
    }),
  },
  { asks: /You prepare book text for an audiobook narrator/, answer: () => ({ items: [] }) },
  {
    asks: /You fix sentences that a text-to-speech voice recorded badly/,
    answer({ user }) {
      // Only the line that says what was wrong is read, so that “faster” in a sentence of the book
      // does not count as a wish.
      const value = speedAskedIn(/^What was wrong: .*/m.exec(user)?.[0] ?? '')
      // Every line id quoted in the message gets a fix of the same kind: the new speed if one was
      // asked for, otherwise a pause of 0.4 seconds.
      const fixes = found(user, /"id":"(\w+)"/g).map(([, lineId]) =>
        value ? { type: 'speed', lineId, value } : { type: 'pauseAfter', lineId, seconds: 0.4 },
      )
      return { reply: `The stand-in writer ${value ? 'changes the speed' : 'only knows to add a pause'}.`, fixes }
    },
  },
  {
    asks: /You are the director helping someone make an audiobook/,
    answer({ user }) {
      const value = speedAskedIn(user)
      return value
        ? {
            reply: 'The stand-in writer would change the speed of the whole book.',
            actions: [{ type: 'speed', value }],
          }
        : { reply: 'The stand-in writer only knows “slower” and “faster”.', actions: [] }
    },
  },
]
