// The questions put to the writer: three letterings for a cover, or one change to the lettering there is.

import { cutText } from '../../../../common/given.ts'
import { QF_COVER_FONTS } from '../../cover-fonts.ts'
import { findGenre } from '../../genres.ts'
import { METAL_NAMES } from '../drawing/metals.ts'
import { looksFor } from '../knobs.ts'
import { textOf } from '../layout/title-words.ts'
import { LOOK_IDS, LOOK_TEXTS } from '../look-table.ts'
import { hueOf, num, r3 } from '../numbers.ts'
import { bandWords } from '../reading.ts'
import type { Composition, Fill, Message, Part, Reading, Words } from '../record.ts'
import { st } from '../style.ts'

const HUES =
  'red, orange, amber, yellow, lime, green, teal, cyan, sky blue, blue, indigo, violet, purple, magenta, pink'.split(
    ', ',
  )

export function colourWord(colour: string) {
  const { h, s, l } = hueOf(colour)
  if (s < 0.15) return l < 0.25 ? 'black' : l > 0.8 ? 'white' : 'grey'
  return `${l < 0.3 ? 'dark ' : l > 0.75 ? 'pale ' : ''}${HUES[Math.floor(((h + 12) % 360) / 24)]}`
}

const quoted = (text: unknown, length: number) => `"${cutText(text, length)}"`
const lines = (...given: (string | false | undefined | null)[]) => given.filter(Boolean).join('\n')

function bookLine(words: Words, genreName: string) {
  const { title, subtitle, series, author } = words
  return [
    `Title: ${quoted(title || 'Untitled', 160)}`,
    subtitle && `Subtitle: ${quoted(subtitle, 160)}`,
    series && `Series: ${quoted(series, 100)}`,
    `Author: ${cutText(author || 'none', 80)}`,
    `Genre: ${genreName}.`,
  ]
    .filter(Boolean)
    .join('. ')
}

function artLine({ bands, focus, colours }: Reading) {
  const [top, middle, bottom] = bands.map(bandWords)
  const eye = focus.y < 0.38 ? 'the top' : focus.y > 0.62 ? 'the bottom' : 'the middle'
  const main = colours.slice(0, 4).map(colourWord).join(', ')
  return `The art: top ${top}, middle ${middle}, bottom ${bottom}; the main subject is near ${eye}. Colours: ${main}.`
}

const DESIGN_ANSWER = JSON.stringify({
  designs: [
    {
      look: '…',
      lines: [{ t: '…', small: false }],
      titleFont: '…',
      authorFont: '…',
      metal: '…',
      zone: 'top|middle|bottom',
      glow: 0,
      texture: 0,
      why: 'one short sentence',
    },
  ],
})
  .replace('"glow":0', '"glow":0.0')
  .replace('"texture":0', '"texture":0.0')

export function designAsk(
  words: Words,
  an: Reading | null | undefined,
  { count = 3, genreName }: { count?: number; genreName?: string } = {},
) {
  const genre = words.genre || 'fantasy'
  const trend = findGenre(genre)?.trend
  const about = words.about?.replace(/\s+/g, ' ').trim()
  return lines(
    'You are a professional book cover designer and typographer. Design the TITLE LETTERING for this cover: the art is already made.',
    bookLine(words, genreName || genre),
    about && `The book: ${cutText(about, 500)}`,
    an?.bands && artLine(an),
    words.textNote && `The author asks for: ${cutText(words.textNote, 400)}`,
    trend && `What covers in this genre do now: ${trend}`,
    'LOOKS (choose by id; the first ones suit this genre best):',
    ...looksFor(genre).map(id => `- ${id}: ${LOOK_TEXTS[id].about}`),
    'TYPEFACES (title and author must differ):',
    ...QF_COVER_FONTS.flatMap(({ family, look }) => (look ? [`- ${family}: ${look}`] : [])),
    `METALS: ${METAL_NAMES.join(', ')}.`,
    'Rules: the lettering must suit the genre and the art; put the title where the art is calm and never over the subject; break the title into 1 to 5 lines exactly as written (same words, same order), marking little words like "of", "the", "a" as small; at most two typefaces.',
    `Give ${count} DIFFERENT designs (different looks), the best first. Answer with JSON only:`,
    DESIGN_ANSWER,
  )
}

const r2 = (n: number) => Math.round(n * 100) / 100
const fillWords = (fill: Fill) =>
  fill.kind === 'metal'
    ? `${fill.metal} metal`
    : fill.kind === 'solid'
      ? fill.color
      : `gradient ${fill.stops.map(([, colour]) => colour).join('→')}`

function partWords(part: Part) {
  const { fill, strokes, bevel, glow, texture } = st(part.style)
  const { kind, amt } = part.warp
  return [
    part.role === 'ornament' ? `ornament ${part.ornament || 'rule'}` : `${part.font} ${part.weight}`,
    `size ${Math.round((part.fitW || part.size) * 1e4) / 1e4}`,
    fillWords(fill),
    strokes.length && `outline ${strokes.map(({ color }) => color).join('+')}`,
    bevel && `bevel ${r2(bevel)}`,
    glow && `glow ${glow.color} ${r2(glow.amt)}`,
    texture && `worn ${r2(texture)}`,
    kind !== 'none' && amt && `${kind} ${amt}`,
    part.rotate && `tilted ${part.rotate}°`,
    part.plate && `on a ${part.plate.shape}`,
    part.group ? `in the ${part.group} stack` : 'placed freely',
  ]
    .filter(Boolean)
    .join(', ')
}

/** The lettering as it is, in words. */
export function describe(comp: Composition, words: Words) {
  const titles = comp.items.filter(part => part.role === 'title')
  return lines(
    `Look: ${comp.look} (${LOOK_TEXTS[comp.look].name}). Title zone: ${comp.knobs.zone}. Lettering scale ${r3(num(comp.layer.scale, 1))}.`,
    'Parts:',
    ...comp.items
      .filter(part => !part.hidden)
      .map(part => {
        const label = part.role === 'title' ? `title:${titles.indexOf(part) + 1}` : part.id
        const text = textOf(words, part)
        return `- ${label}${text && ` ${quoted(text, 40)}`}: ${partWords(part)}`
      }),
  )
}

const GRAMMAR = [
  '{"to":"title"|"title:2"|"author"|"subtitle"|"series"|"tagline"|"narrator"|"number"|"all","set":{…}} where set may hold:',
  `  font (a typeface below), weight (100-900), size ("+20%", "-15%" or a number), color ("#rrggbb", a flat colour), metal (${METAL_NAMES.join('/')}), gradient (["#top","#bottom"]),`,
  '  outline ("#rrggbb", {"color":"#rrggbb","w":0.08} or "none"), bevel (0-1), glow ({"color":"#rrggbb","amt":0-1} or 0), shadow (0-1), texture (0-1, worn print), extrude ({"color":"#rrggbb","depth":0.05} or 0),',
  '  warp ({"kind":"arch"|"arc"|"bulge"|"rise"|"wave"|"slant"|"none","amt":-1..1}), rotate (degrees), tracking (letter spacing, "+30%" or 0-1), upper (true/false), text (for a title line: its words),',
  '  plate ("banner"|"ribbon"|"tag"|"slab"|"plaque"|"bar"|"hex"|"diamond"|"circle"|"shield"|"none"), hidden (true/false), dx / dy (move by a fraction of the cover: dy -0.05 is up a little)',
]

export function changeAsk(comp: Composition, words: Words, message: string, chat: readonly Message[] = []) {
  const earlier = chat.slice(-6).map(({ who, text }) => `${who === 'me' ? 'Author' : 'You'}: ${cutText(text, 200)}`)
  return lines(
    'You are a book cover typographer changing the lettering of a cover the way the author asks. Make exactly the change asked for, and nothing else.',
    'The cover now:',
    describe(comp, words),
    earlier.length > 0 && `Earlier in this conversation: ${earlier.join(' | ')}`,
    `The author says: ${quoted(message, 600)}`,
    'Answer with JSON only: {"say":"one short sentence to the author about what you changed","ops":[…]}',
    'Each op is one of:',
    ...GRAMMAR,
    `{"knobs":{"look":"…"}} starts again in another look (${LOOK_IDS.join(', ')}); {"knobs":{"zone":"top"|"middle"|"bottom"}} moves the whole title; {"knobs":{"lines":[{"t":"…","small":true}]}} breaks the title differently`,
    '{"layer":{"scale":1.1}} makes all the lettering bigger or smaller; {"scrim":{"top":0.5}} darkens the picture behind the words (top, bottom, all)',
    `Typefaces: ${QF_COVER_FONTS.map(font => font.family).join(', ')}.`,
  )
}
