/*
 * Pieces scenes together from fixed lists of people, deeds, places and sayings. The text of the
 * question seeds one picker that makes all the choices, so asking again gives the same scene.
 * byLength is the general way in, which answerTo tries when no subject answers and no schema is
 * given, and other answerers can call prose with a length of their own.
 */
import { type Answerer, picker } from './question.ts'

const PEOPLE = ['Mara', 'Tobias', 'Edith', 'Jonah']
const DEEDS = [
  'counted the boats',
  'folded the letter twice',
  'lit the second lamp',
  'followed the wet footprints',
  'unrolled the old chart',
  'listened at the door',
  'turned the brass key',
  'pulled the rope taut',
  'wrote down the hour',
  'put the kettle on',
]
const PLACES = [
  'at the end of the pier',
  'in the keeper’s kitchen',
  'behind the chapel',
  'on the cliff path',
  'under the harbour clock',
  'beside the cold stove',
  'halfway up the stairs',
]
const MEANWHILE = [
  'while the tide went out',
  'before the fog came in',
  'as the rain began again',
  'and nobody spoke',
  'though it was long past midnight',
  'until the bell rang',
]
const SIGHTS = [
  'Far out, a light showed and was gone.',
  'The gulls had settled on the net sheds.',
  'Somewhere below, a shutter banged.',
  'The water lay flat and grey.',
  'A cart went by without a driver.',
  'The wind had turned to the north.',
]
const SAYINGS = [
  'There were seven yesterday',
  'We should have left at noon',
  'Nobody has used that door in years',
  'I know whose writing this is',
  'Give me until the morning',
  'It was never the ferry',
  'You had better sit down',
]

/** A scene of about so many words, in paragraphs with speech, that differs from text to text. */
export function prose(words: number, from: string) {
  const pick = picker(from)
  // Each pick moves the picker on, so one pick more or less here changes everything that follows
  // it in the scene.
  const deed = () => `${pick(PEOPLE)} ${pick(DEEDS)} ${pick(PLACES)} ${pick(MEANWHILE)}.`
  const saying = () => `“${pick(SAYINGS)},” said ${pick(PEOPLE)}.`
  const paragraphs: string[] = []
  // Paragraphs are added whole until the count is reached, so a scene usually runs somewhat over.
  // The first, fourth and seventh describe, and the two after each of them are speech.
  for (let written = 0; written < words; ) {
    const paragraph = paragraphs.length % 3 ? saying() : [deed(), pick(SIGHTS), deed()].join(' ')
    paragraphs.push(paragraph)
    written += paragraph.split(' ').length
  }
  return paragraphs.join('\n\n')
}

/**
 * Finds “80 words”, “500-word” and “1,200 words”, but not a single digit.
 */
const LENGTH = /\b(\d{1,2},?\d{3}|\d{2,3})[ -]words?\b/i

/** Any text that is asked for by its length. */
export const byLength: Answerer = {
  asks: LENGTH,
  // Searches the same text that asks was tested on, so a length is there to be read. The comma
  // goes because Number would make NaN of “1,200”.
  answer: ({ all }) => prose(Number(LENGTH.exec(all)?.[1].replace(',', '')), all),
}
