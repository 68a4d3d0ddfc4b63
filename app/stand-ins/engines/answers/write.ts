// What the local studio site asks for in Write: the plan of a book, and its chapters.

import { prose } from './prose.ts'
import { type Answerer, picker } from './question.ts'

const TITLES = ['The Seventh Boat', 'A Light Far Out', 'What the Tide Kept', 'The Keeper’s Second Lamp']

const CHAPTERS = [
  ['Before the Fog', 'Mara notices what nobody else has.'],
  ['The Brass Key', 'Tobias knows more than he says, and a locked door is opened.'],
  ['Wet Footprints', 'The trail leads along the cliff and ends at the water.'],
  ['The Harbour Clock', 'Edith tells what happened the last time, and why nobody speaks of it.'],
  ['Past Midnight', 'Jonah takes the ferry out alone.'],
  ['The Wind Turns', 'Mara has to choose, and does.'],
]

const plan: Answerer = {
  asks: /You plan a novel from its author’s idea/,
  answer: ({ user }) => ({
    title: picker(user)(TITLES),
    chapters: CHAPTERS.map(([title, summary]) => ({ title, summary })),
  }),
}

const chapter: Answerer = {
  asks: /You write one chapter of a novel/,
  answer: ({ user }) => prose(Number(/in about (\d+) words\.$/.exec(user)?.[1]), user),
}

export const write = [plan, chapter]
