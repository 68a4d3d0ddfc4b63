// What the local manga studio asks for: the plan of a page.

import { type Answerer, picker } from './question.ts'

const TITLES = ['The Last Ridge', 'Lantern Road', 'Where the Sun Sleeps']

const SHOTS = [
  ['From far away', 'So this is where it starts.'],
  ['Closer, at dawn', 'Did you hear that?'],
  ['From above, in the mist', 'Stay behind me.'],
  ['At nightfall', 'We go on. Whatever is out there.'],
]

const page: Answerer = {
  asks: /You plan one page of a comic/,
  answer({ user }) {
    // The idea is cut to 160 characters because each of the four panels repeats it after its own
    // shot. The title is picked by the whole message, so the same idea keeps its title.
    const idea = user.replace(/^Idea: /, '').slice(0, 160)
    return { title: picker(user)(TITLES), panels: SHOTS.map(([shot, line]) => ({ scene: `${shot}: ${idea}`, line })) }
  },
}

export const manga = [page]
