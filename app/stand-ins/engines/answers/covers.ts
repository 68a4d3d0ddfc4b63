// What the cover maker asks for: an idea for the picture, taglines, three letterings, and a change to one.

import { wishOps } from '../../../src/shell/covers/title-art/changes/wishes.ts'
import { type Answerer, picker } from './question.ts'

const titleOf = (user: string) => /"(.*?)"/.exec(user)?.[1] ?? ''

const SCENES = [
  'A lone figure on a ridge at dusk, the hills fading one behind another into haze.',
  'A pale moon over dark hills, one lit window far down in the valley.',
  'A narrow road that winds into the mountains under a low, burning sun.',
  'Mist between wooded hills at dawn, a flock of birds rising out of it.',
]

const TAGLINES = [
  'Somebody has been counting all along.',
  'The truth comes in with the tide.',
  'One night is all there is.',
]

/** The values of the list under a heading, whose lines read "- value: what it is". */
const listed = (user: string, heading: string) =>
  [...(user.split(heading)[1] ?? '').matchAll(/^- ([^:\n]+):/gm)].map(([, value]) => value)

const picture: Answerer = {
  asks: /You describe cover artwork for an illustrator/,
  answer: ({ user }) => picker(titleOf(user))(SCENES),
}

const taglines: Answerer = {
  asks: /You write short, striking taglines for book covers/,
  answer: () => TAGLINES.join('\n'),
}

const lettering: Answerer = {
  asks: /Design the TITLE LETTERING for this cover/,
  answer: ({ user }) => ({
    designs: listed(user, 'LOOKS (')
      .slice(0, 3)
      .map(look => ({ look, why: 'The stand-in writer takes the looks that suit the genre, in their order.' })),
  }),
}

/** It understands what the suite understands without a writer, and nothing else. */
const change: Answerer = {
  asks: /You are a book cover typographer who changes lettering/,
  answer({ user }) {
    const wish = /^The author says: "([\s\S]*?)"\nAnswer with JSON/m.exec(user)?.[1]
    const scale = Number(/Lettering scale ([\d.]+)\./.exec(user)?.[1] ?? 1)
    const ops = wishOps(wish, { layer: { scale, dx: 0, dy: 0 } })
    return { say: ops.length ? 'I changed it as you asked.' : '', ops }
  },
}

const classic: Answerer = {
  asks: /Design the lettering for a book cover\./,
  answer: () => ({ template: 'classic', titleFont: 'Cinzel', bodyFont: 'Lora', palette: 'ivory', effect: 'shadow' }),
}

export const covers = [picture, taglines, lettering, change, classic]
