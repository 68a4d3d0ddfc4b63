// What the art model is asked for.

import type { ArtKind } from '../../../common/records/book-record.ts'

/** The words of a look are added to every picture of the title, so that they sit together. The first is the default. */
export const STYLES = [
  {
    id: 'ink',
    name: 'Pen and ink',
    words:
      'black and white pen and ink illustration, fine cross-hatching, engraved book illustration, white background',
  },
  {
    id: 'wash',
    name: 'Ink and wash',
    words: 'monochrome ink wash illustration, soft grey tones, loose brushwork, book illustration',
  },
  {
    id: 'watercolour',
    name: 'Watercolour',
    words: 'soft watercolour illustration, gentle colours, visible paper texture, storybook illustration',
  },
  {
    id: 'storybook',
    name: 'Storybook',
    words: 'children’s picture book illustration, warm colours, rounded friendly shapes, soft light, gouache',
  },
  {
    id: 'pencil',
    name: 'Pencil',
    words: 'graphite pencil drawing, delicate shading, sketchbook illustration, white background',
  },
  {
    id: 'painted',
    name: 'Painted',
    words: 'painterly digital illustration, rich colour, dramatic light, fantasy book illustration',
  },
  {
    id: 'woodcut',
    name: 'Woodcut',
    words: 'black and white woodcut print, bold carved lines, high contrast, vintage book illustration',
  },
] as const

/** By what a picture is for: its shape, width to height, and how its prompt opens. */
export const KINDS: Record<ArtKind, { aspect: string; opening: string }> = {
  chapter: { aspect: '3:2', opening: 'A chapter-head illustration for a novel. ' },
  map: {
    aspect: '4:3',
    opening:
      'A hand-drawn fantasy map seen from above, with coastlines, mountains, forests and rivers, in the style of a map at the front of a novel. No words or labels. ',
  },
  cast: { aspect: '3:2', opening: 'An illustration showing the characters of a novel standing together. ' },
  page: { aspect: '1:1', opening: 'A full-page illustration for a children’s picture book. ' },
  other: { aspect: '3:2', opening: 'A book illustration. ' },
}

export const NEGATIVE =
  'text, letters, words, caption, signature, watermark, logo, frame, border, photograph, blurry, deformed hands, extra fingers'
