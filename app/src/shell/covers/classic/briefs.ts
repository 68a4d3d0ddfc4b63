// The questions to the models on this computer, and the strict reading of the one answer that steers classic lettering.

import { cutText } from '../../../common/given.ts'
import { QF_COVER_FONTS } from '../cover-fonts.ts'
import { GENRES, genre } from '../genres.ts'
import { bandWords } from '../title-art/reading.ts'
import type { Analysis, AnyDesign, Cover } from './record.ts'
import { isFreeEffect, PALETTES, palette } from './tables.ts'
import { TEMPLATES, template } from './templates.ts'
import { unlettered } from './unlettered.ts'

/** What the writer, or the person in a picker, chose. */
export interface Choice {
  template?: string
  titleFont?: string
  bodyFont?: string
  palette?: string
  effect?: string
}

const pairs = GENRES.flatMap(each => each.pairs)
const facesAt = (place: 0 | 1) => [...new Set(pairs.map(pair => pair[place]))].join(', ')

/** Asks the writer for classic lettering. `avoid`: names of the designs that the cover has had. */
export function designBrief(cover: Cover, analysis?: Analysis | null, avoid?: readonly string[] | null) {
  const subtitle = cover.subtitle ? `. Subtitle: "${cutText(cover.subtitle, 140)}"` : ''
  const bands = analysis?.bands ?? []
  return [
    'Design the lettering for a book cover.',
    `Title: "${cutText(cover.title || 'Untitled', 140)}"${subtitle}. Genre: ${genre(cover.genre).name}.`,
    cover.textNote ? `The author wants: ${cutText(cover.textNote, 400)}` : 'The author left the style to you.',
    analysis &&
      `The artwork: the top is ${bandWords(bands[0])}, the middle is ${bandWords(bands[1])}, the bottom is ${bandWords(bands[2])}. Put the title on a calm part.`,
    'Choose one value for each key.',
    `template: ${TEMPLATES.map(({ id, hint }) => `${id} (${hint})`).join('; ')}`,
    `titleFont: ${facesAt(0)}`,
    `bodyFont: ${facesAt(1)}`,
    `palette: ${PALETTES.map(({ id }) => id).join(', ')}`,
    'effect: shadow, soft, glow, outline, pop, none',
    avoid?.length && `Not one of these again: ${avoid.slice(-4).join('; ')}.`,
    'Answer with only this JSON: {"template":"…","titleFont":"…","bodyFont":"…","palette":"…","effect":"…"}',
  ]
    .filter(Boolean)
    .join('\n')
}

function parse(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return null
  }
}

/** Keeps what is on the engine's own lists; never fails. */
export function readChoice(answer: unknown): Choice {
  const words = String(answer ?? '')
  const json = words.slice(words.indexOf('{'), words.lastIndexOf('}') + 1)
  const given: unknown = parse(json) ?? parse(json.replace(/[“”]/g, '"').replace(/,(?=\s*\})/g, ''))
  const values = new Map(Object.entries(Object(given)))
  const text = (key: string) => String(values.get(key) ?? '').trim()
  const family = (key: string) =>
    QF_COVER_FONTS.find(each => each.family.toLowerCase() === text(key).toLowerCase())?.family
  const effect = text('effect').toLowerCase()
  const found: Choice = {
    template: template(text('template').toLowerCase().split(/[\s(]/)[0])?.id,
    titleFont: family('titleFont'),
    bodyFont: family('bodyFont'),
    palette: palette(text('palette').toLowerCase())?.id,
    effect: isFreeEffect(effect) ? effect : undefined,
  }
  return Object.fromEntries(Object.entries(found).filter(([, value]) => value))
}

const NEGATIVE =
  'text, letters, words, title, caption, typography, watermark, signature, logo, border, frame, book mockup, 3d book, blurry, low quality, deformed'

const CALM = { top: 'the upper third', middle: 'the middle', bottom: 'the lower third' }

function titleZone(design: AnyDesign | null | undefined) {
  const zone = design?.kind === 'art' ? design.knobs.zone : template(design?.template)?.titleAt
  return zone === 'middle' || zone === 'bottom' ? zone : 'top'
}

const fold = (text: string) => text.replace(/\s+/g, ' ').trim()
const capital = (text: string) => text.replace(/^./u, first => first.toUpperCase())

function plainSubject({ title, genre: id }: Cover) {
  const theme = fold((title ?? '').replace(/["“”«»„‟`*_#<>[\]{}|]/g, ' ')).toLowerCase()
  const named = theme && theme !== 'untitled'
  const { isStory, name } = genre(id)
  if (!isStory) return `A striking, simple image${named ? ` that evokes ${theme}` : ''}`
  return `A striking scene from a ${name.toLowerCase().replace(/ & .*/, '')} story${named ? ` about ${theme}` : ''}`
}

/** What the picture model is asked to draw: never lettering, which this engine sets itself. */
export function artBrief(cover: Cover, design?: AnyDesign | null) {
  const own = cover.artNote?.trim()
  const idea = own || cover.artIdea?.trim() || cutText(cover.about ?? '', 500).trim()
  const subject = fold(unlettered(idea, !own) || plainSubject(cover)).replace(/[.\s]+$/, '')
  const look = genre(cover.genre).art.replace(
    /\b(?:(?:picture book|novel|book|collection) )?cover artwork\b/i,
    'illustration',
  )
  const square = cover.size === 'square'
  const prompt = [
    `${subject}.`,
    `${capital(look)}, full-bleed ${square ? 'square' : 'vertical'} composition.`,
    `One clear focal point; ${CALM[titleZone(design)]} is calm, open and uncluttered: plain sky, mist, shadow or soft colour.`,
    'A clean picture that fills the whole frame from edge to edge.',
  ].join(' ')
  return { prompt, negative: NEGATIVE, aspect: square ? '1:1' : '2:3' }
}
