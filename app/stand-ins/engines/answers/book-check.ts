// What the book check asks for. Without a model it knows few things: the colour of somebody's eyes, which words a note
// wants gone, and which summary shares most words with a beat.

import { prose } from './prose.ts'
import type { Answerer } from './question.ts'

/**
 * Takes in everything from the first fence to the last, so a fence inside the text does not end it
 * early. Without fences the result is empty.
 */
const fenced = (user: string) => /"""\n([\s\S]*)\n"""/.exec(user)?.[1] ?? ''
/**
 * A section ends at the first blank line, and its heading must be the last thing on its own line
 * to be found.
 */
const under = (user: string, heading: string) => user.split(`${heading}\n`)[1]?.split('\n\n')[0] ?? ''
/**
 * Words without a closing mark before the line ends are left out, which drops headings. A closing
 * quotation mark stays with its sentence.
 */
const sentencesOf = (text: string) => (text.match(/[^.!?\n]+[.!?]+["”’]?/g) ?? []).map(sentence => sentence.trim())
const longWords = (text: string): string[] => text.toLowerCase().match(/\p{L}{5,}/gu) ?? []
const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

/**
 * The first group is the name and the second the colour. It has no g flag, so test and exec can
 * share it without remembering a position.
 */
const EYES = /(\p{Lu}\p{Ll}+)['’]s eyes were (\p{Ll}+)/u

const note: Answerer = {
  asks: /You keep the story notes of a novel/,
  answer({ user }) {
    const sentences = sentencesOf(fenced(user))
    const facts = sentences.filter(sentence => EYES.test(sentence) || /\b(?:was|were)\b/.test(sentence))
    // Eye colours go first because only four facts are kept, and they are the ones that
    // contradicted can compare later.
    const first = [...facts.filter(fact => EYES.test(fact)), ...facts.filter(fact => !EYES.test(fact))].slice(0, 4)
    return [`SUMMARY: ${sentences.slice(0, 3).join(' ')}`, 'FACTS:', ...first.map(fact => `- ${fact}`)].join('\n')
  },
}

/** The established fact about the eyes of whoever a sentence gives other ones. */
function contradicted(sentence: string, facts: string) {
  // A sentence that says nothing of eyes leaves the name undefined, which equals no known name, so
  // no fact is found.
  const [, name, colour] = EYES.exec(sentence) ?? []
  return facts.split('\n').find(fact => {
    const known = EYES.exec(fact)
    return known && known[1] === name && known[2] !== colour
  })
}

const continuity: Answerer = {
  asks: /You are the continuity editor of a novel/,
  answer({ user }) {
    const mistakes = sentencesOf(fenced(user)).flatMap(sentence => {
      // With “Mara's eyes were green” established, “Mara's eyes were blue that day.” gives the
      // right wording “Mara's eyes were green”. Only the matched part is replaced, so “that day.”
      // survives in the fix. No contradiction leaves right undefined, and the sentence adds
      // nothing.
      const [right] = EYES.exec(contradicted(sentence, under(user, 'FACTS ALREADY ESTABLISHED')) ?? '') ?? []
      return right ? [`QUOTE: ${sentence}\nFIX: ${sentence.replace(EYES, right)}\nWHY: ${right} before`] : []
    })
    return mistakes.join('\n\n') || 'NONE'
  },
}

const secondOpinion: Answerer = {
  asks: /You check one claim of a continuity editor/,
  answer({ user }) {
    const sentence = /SENTENCE FROM CHAPTER \d+\n(.*)/.exec(user)?.[1] ?? ''
    // The claim is judged by the same comparison that continuity makes, here against the facts of
    // the earlier chapters.
    const fact = contradicted(sentence, under(user, 'EARLIER CHAPTERS'))
    return `VERDICT: ${fact ? 'YES' : 'NO'}\nFACT: ${fact ?? 'NONE'}`
  },
}

const lines: Answerer = {
  asks: /You are the line editor of a novel/,
  answer: ({ user }) =>
    [...user.matchAll(/^\[(\d+)\] \(note: ((?:[^()\n]|\([^()\n]*\))*)\) (.*)$/gm)]
      .map(([, n, wish, sentence]) => {
        const unwanted = /without “([^”]+)”/.exec(wish)?.[1]
        // An unwanted word goes together with the space before it, so no double space is left. Any
        // other wish gets a visible change: “She left.” becomes “By then she left.”, with an
        // opening quotation mark kept in front. Only the listed pronouns lose their capital, as
        // names must keep theirs.
        const line =
          unwanted && sentence.includes(` ${unwanted}`)
            ? sentence.replaceAll(` ${unwanted}`, '')
            : sentence
                .replace(/^(\W*)/, '$1By then ')
                .replace(/(?<=^\W*By then )(?:He|She|It|They|We)\b/, word => word.toLowerCase())
        return `[${n}] ${line}`
      })
      .join('\n'),
}

const title: Answerer = {
  asks: /You name a chapter of a novel/,
  // Names the chapter after the first word of five letters or more between the first and second
  // colon of the message, or “Morning” if there is none.
  answer: ({ user }) => `The ${capital(longWords(user.split(':')[1] ?? '')[0] ?? 'Morning')}`,
}

const beats: Answerer = {
  asks: /You turn an author's brief into the beats/,
  answer: ({ user }) =>
    sentencesOf(fenced(user))
      .map(sentence => `- ${sentence}`)
      .join('\n'),
}

/**
 * Counts different words, so a repeated one adds nothing. The text must already be in lower case,
 * because the words of the beat are.
 */
const shared = (beat: string, text: string) => new Set(longWords(beat).filter(word => text.includes(word))).size

const placing: Answerer = {
  asks: /You compare a novel with the beats/,
  answer({ user }) {
    const summaries = under(user, 'THE CHAPTERS').toLowerCase().split('\n')
    const place = (beat: string, at: number) => {
      const scores = summaries.map(summary => shared(beat, summary))
      const best = Math.max(...scores)
      // Scores of 1, 3 and 3 for the first beat give “1: CHAPTER 3”: the later chapter wins a tie,
      // and chapters count from 1. A best score below 2 reports the beat as missing, with the
      // nearest chapter.
      return `${at + 1}: ${best >= 2 ? 'CHAPTER' : 'MISSING, BEST'} ${scores.lastIndexOf(best) + 1}`
    }
    return under(user, 'THE BEATS').split('\n').map(place).join('\n')
  },
}

const secondLook: Answerer = {
  asks: /Say whether the passages show that event/,
  // This asks for three shared words, one more than placing needs to name a chapter.
  answer: ({ user }) => (shared(under(user, 'THE EVENT'), under(user, 'PASSAGES').toLowerCase()) >= 3 ? 'YES' : 'NO'),
}

const paragraphs: Answerer = {
  asks: /You lengthen a chapter of a novel|You write an event that the author asked for/,
  answer({ user }) {
    // The longest paragraph is the likeliest to have whole sentences, whose last two are quoted
    // below to mark where the new text goes.
    const [longest] = fenced(user)
      .split('\n')
      .sort((a, b) => b.length - a.length)
    const event = under(user, 'THE EVENT TO ADD')
    return `AFTER: ${sentencesOf(longest).slice(-2).join(' ')}\nNEW:\n${event} ${prose(110, user)}\nEND`
  },
}

export const bookCheck = [note, continuity, secondOpinion, lines, title, beats, placing, secondLook, paragraphs]
