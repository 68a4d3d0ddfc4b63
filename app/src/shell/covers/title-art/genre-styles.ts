// How each genre letters its covers now: looks that suit it, best first, its usual metal, the typefaces it prefers for a
// look, and its fashion in words for the writer.

import type { Metal } from './drawing/metals.ts'
import type { LookId } from './look-table.ts'

/**
 * Every field is readonly because the entries are shared: `genreStyle` hands out the entry itself,
 * not a copy. Whoever wants to sort or extend a list must spread it into a new one first, as
 * `fontsFor` does with the typefaces.
 */
export interface GenreStyle {
  /**
   * The order carries meaning, so a new look goes where it ranks and not simply at the end. The
   * compiler refuses a name that is no `LookId`, but it would accept an empty list; the entries
   * below hold three to five looks each.
   */
  readonly looks: readonly LookId[]
  /**
   * A preference and not a promise. When `metalOfArt` gets it as the usual metal, it stands if the
   * picture has no key colour or if it fits the light. Otherwise most give way: the 'bronze' of
   * westerns, under a light that it does not fit, turns to gold or silver. 'rose' holds out in
   * warm or red light, and 'chrome' and 'steel' in neutral, cool or violet light. The field is
   * required even for genres whose trend asks for flat colour, such as nonfiction, since a palette
   * must name some metal.
   */
  readonly metal: Metal
  /**
   * Partial, because a genre needs to name typefaces only where it departs from the look's own:
   * fantasy lists some for 'forged' and 'classic' and leaves 'script' to the look. `fontsFor` puts
   * a genre's list before the look's title typefaces and drops repeats, so with A, B here and B, C
   * in the look the title gets A, B, C. A missing look adds nothing, and the author's typefaces
   * are not touched. The type does not tie these keys to `looks`, though each key used below also
   * stands in the `looks` of its genre.
   */
  readonly fonts: Partial<Record<LookId, readonly string[]>>
  /**
   * Prose, with nothing in the code to tie it to the other fields. Whoever changes a genre's
   * looks, metal or typefaces should read its trend again, or the words and the data will tell
   * different stories.
   */
  readonly trend: string
}

/**
 * The keys are matched exactly, so they stay in lower case and without spaces, as 'scifi' and
 * 'litrpg' do. Typing them as `string` lets any genre name be looked up, at the price that the
 * compiler cannot notice a misspelled key. Inside an entry it does check looks and metals against
 * their types, but typefaces are plain strings, so a slip in 'Big Shoulders Display' would pass
 * unnoticed. A new genre needs all four fields; `fonts` may be an empty object if the looks' own
 * typefaces will do.
 */
export const GENRE_STYLE: Readonly<Record<string, GenreStyle>> = {
  fantasy: {
    looks: ['forged', 'classic', 'arched', 'script', 'clean'],
    metal: 'gold',
    fonts: { forged: ['Cinzel', 'Metamorphous', 'Cinzel Decorative'], classic: ['Cinzel', 'Cormorant Garamond'] },
    trend:
      'Epic fantasy: heavy classical capitals like carved inscriptions, gold or silver metal with a bevel, fine ornaments, the title over the sky; the author in spaced small capitals. Grand, not busy.',
  },
  romantasy: {
    looks: ['script', 'forged', 'classic', 'gothic'],
    metal: 'gold',
    fonts: {
      forged: ['Cinzel Decorative', 'Cinzel'],
      classic: ['Cinzel Decorative', 'Bodoni Moda'],
      script: ['Pinyon Script', 'Parisienne'],
    },
    trend:
      'Romantasy: gold foil is close to required; ornate decorative capitals or a script word, flourishes, thorns or florals near the title, often a symbol between words; rich, glowing, elegant.',
  },
  romance: {
    looks: ['script', 'classic', 'mixed', 'clean'],
    metal: 'rose',
    fonts: { classic: ['Playfair Display', 'Bodoni Moda'], clean: ['Bodoni Moda', 'Italiana'] },
    trend:
      'Romance: a flowing script title with a contrasting clean sans or small capitals for the author; warm tones, rose gold or white; contemporary romance often uses bold playful colour, historical romance copperplate script.',
  },
  thriller: {
    looks: ['block', 'clean', 'slant'],
    metal: 'steel',
    fonts: { block: ['Big Shoulders Display', 'Anton', 'Bebas Neue', 'Bowlby One'], clean: ['Gloock', 'Bodoni Moda'] },
    trend:
      'Thriller: big, blocky, flat capitals filling the width, white or one bold colour, sometimes split or angled; known authors are set bigger than the title; no ornaments, no metal shine; grit at most.',
  },
  mystery: {
    looks: ['classic', 'block', 'arched', 'clean'],
    metal: 'bone',
    fonts: { classic: ['Playfair Display', 'Gloock', 'Libre Baskerville'], block: ['Big Shoulders Display', 'Oswald'] },
    trend:
      'Mystery and crime: strong serif or condensed capitals, muted colours, one accent colour; noir uses deco or typewriter touches; clean and confident.',
  },
  cozy: {
    looks: ['playful', 'script', 'classic'],
    metal: 'gold',
    fonts: {
      playful: ['Lilita One', 'Titan One'],
      classic: ['Abril Fatface', 'Playfair Display'],
      script: ['Dancing Script', 'Parisienne'],
    },
    trend:
      'Cosy mystery: friendly hand-lettered or rounded titles in bright colours with a white edge, a cute ornament, the series name prominent; cheerful, never dark.',
  },
  scifi: {
    looks: ['chrome', 'clean', 'block', 'slant', 'neon'],
    metal: 'chrome',
    fonts: {
      chrome: ['Michroma', 'Orbitron', 'Oxanium'],
      clean: ['Jost', 'Michroma'],
      block: ['Teko', 'Big Shoulders Display'],
    },
    trend:
      'Science fiction: wide geometric or squared capitals with very loose spacing, chrome or cool white with a thin glow; space opera goes big and shiny, hard SF stays clean and thin.',
  },
  cyberpunk: {
    looks: ['neon', 'slant', 'chrome', 'block'],
    metal: 'chrome',
    fonts: { neon: ['Zen Dots', 'Audiowide'], slant: ['Teko', 'Russo One'], chrome: ['Oxanium', 'Orbitron'] },
    trend:
      'Cyberpunk: neon colours (magenta, cyan) glowing in the dark, cut-corner tech type, glitchy diagonals; the author in a thin tech sans.',
  },
  dystopian: {
    looks: ['block', 'clean', 'slant', 'chrome'],
    metal: 'steel',
    fonts: { block: ['Black Ops One', 'Big Shoulders Display', 'Anton'] },
    trend:
      'Dystopian: stark heavy capitals, worn and stencilled, one hard accent colour (red or yellow), lots of grit, a symbol often stands for the regime.',
  },
  horror: {
    looks: ['gothic', 'block', 'arched', 'clean'],
    metal: 'blood',
    fonts: {
      gothic: ['Grenze Gotisch', 'New Rocker', 'Nosifer'],
      block: ['Anton', 'Black Ops One'],
      clean: ['Gloock', 'Playfair Display'],
    },
    trend:
      'Horror: jagged blackletter or distressed capitals, often blood red, with a light grey sans author line; grain and wear; modern literary horror goes minimal with one unsettling detail.',
  },
  urban: {
    looks: ['neon', 'gothic', 'slant', 'clean'],
    metal: 'amethyst',
    fonts: { neon: ['Righteous', 'Audiowide'], gothic: ['New Rocker', 'Grenze Gotisch'] },
    trend:
      'Urban fantasy: bold sans or rock blackletter with a magical glow (violet, teal), the heroine centre, the author big; texture and sparks.',
  },
  litrpg: {
    looks: ['emblem', 'slant', 'forged', 'mixed', 'chrome'],
    metal: 'gold',
    fonts: {
      emblem: ['Metamorphous', 'Bungee', 'Russo One'],
      slant: ['Russo One', 'Teko'],
      forged: ['Metamorphous', 'Cinzel'],
    },
    trend:
      'LitRPG and progression fantasy: the title is a logo – beveled metal letters with a thick dark outline on a plaque, banner or emblem; the book number large in a badge; game-like and loud; series branding matters.',
  },
  cultivation: {
    looks: ['brush', 'forged', 'emblem', 'classic'],
    metal: 'gold',
    fonts: {
      brush: ['Knewave', 'Kaushan Script'],
      forged: ['Cinzel', 'Marcellus'],
      classic: ['Cinzel', 'Cormorant Garamond'],
    },
    trend:
      'Cultivation and xianxia: dynamic brush lettering in white and red, or classical serif capitals in gold with eastern ornament; a red seal or ink splash; energetic.',
  },
  manga: {
    looks: ['mixed', 'brush', 'playful', 'emblem'],
    metal: 'gold',
    fonts: { mixed: ['Bowlby One', 'Lilita One', 'Abril Fatface'] },
    trend:
      'Light novels and manga: a busy logo of mixed sizes – small words small, key words huge and coloured with white edges, a ribbon for the last word, the volume number in a shape; bright and loud.',
  },
  ya: {
    looks: ['clean', 'mixed', 'brush', 'script', 'slant'],
    metal: 'rose',
    fonts: { clean: ['Jost', 'Bodoni Moda'], mixed: ['Lilita One', 'Abril Fatface'] },
    trend:
      'Young adult: big confident type in a bold colour or white, sometimes hand-lettered, often woven into the art; simple and striking.',
  },
  children: {
    looks: ['playful', 'mixed', 'brush'],
    metal: 'gold',
    fonts: { playful: ['Titan One', 'Luckiest Guy', 'Fredoka'] },
    trend:
      'Children’s books: big round friendly letters, each word or letter its own bright colour, thick white and dark edges, bouncing; the author small and friendly.',
  },
  historical: {
    looks: ['classic', 'forged', 'script', 'arched'],
    metal: 'bone',
    fonts: {
      classic: ['Cormorant Garamond', 'IM Fell English SC', 'Libre Baskerville'],
      forged: ['Cinzel', 'Marcellus'],
    },
    trend:
      'Historical fiction: refined serif capitals, period ornament, ivory, gilt or deep red; restrained and elegant; the author in small capitals.',
  },
  western: {
    looks: ['arched', 'block', 'forged'],
    metal: 'bronze',
    fonts: { arched: ['Rye', 'Alfa Slab One'], block: ['Alfa Slab One', 'Big Shoulders Display'] },
    trend: 'Western: slab and circus-poster letters, arched, worn like an old print, in cream, rust and brass.',
  },
  literary: {
    looks: ['clean', 'classic', 'block'],
    metal: 'bone',
    fonts: { clean: ['Jost', 'Gloock', 'Bodoni Moda', 'Italiana'], classic: ['Playfair Display', 'Libre Baskerville'] },
    trend:
      'Literary fiction: the type is often the design – large, simple, well spaced, a classic book serif or a quiet modern sans; few or no effects.',
  },
  nonfiction: {
    looks: ['block', 'clean', 'classic'],
    metal: 'steel',
    fonts: { block: ['Archivo Black', 'League Spartan', 'Bebas Neue'], clean: ['Jost', 'Gloock'] },
    trend:
      'Non-fiction: one strong idea, a big bold sans title, a clear subtitle, the author name readable; flat colour, no ornament.',
  },
  memoir: {
    looks: ['clean', 'classic', 'script'],
    metal: 'bone',
    fonts: { clean: ['Gloock', 'Jost'], classic: ['Cormorant Garamond', 'Lora'] },
    trend: 'Memoir: intimate and quiet – a soft serif or a light sans, sometimes handwritten, lots of space.',
  },
  poetry: {
    looks: ['clean', 'classic', 'script'],
    metal: 'bone',
    fonts: { clean: ['Italiana', 'Poiret One', 'Jost'] },
    trend: 'Poetry: delicate, thin, widely spaced lettering; minimal; the art leads.',
  },
  comedy: {
    looks: ['playful', 'brush', 'mixed', 'block'],
    metal: 'gold',
    fonts: { playful: ['Luckiest Guy', 'Titan One'], block: ['Bowlby One', 'Bungee'] },
    trend: 'Humour: bouncy cartoon lettering, bright colours, thick outlines, a tilt; loud and fun.',
  },
}

/**
 * Holds names for three of the genres above and is no full list, so a caller needs another source
 * for the rest. Without a type annotation its keys stay exactly these three for the compiler. The
 * names are plain text: the ampersand has to be escaped if it goes into markup.
 */
export const GENRE_NAMES = { romantasy: 'Romantasy', cultivation: 'Cultivation & xianxia', cyberpunk: 'Cyberpunk' }

/**
 * Genre names can be any text, so the lookup takes only keys that the table itself defines. A bare
 * `GENRE_STYLE[genre]` would answer 'constructor' or 'toString' with a function inherited from
 * `Object.prototype`, and a caller would then read `looks` or `fonts` of something that is no
 * style. With the check, 'horror' gives its entry, while 'constructor', 'Horror' and undefined all
 * give undefined. Callers must therefore be ready for no style at all. The test for undefined
 * comes first so that the name is known to be a string when it is used as a key.
 */
export const genreStyle = (genre: string | undefined) =>
  genre !== undefined && Object.hasOwn(GENRE_STYLE, genre) ? GENRE_STYLE[genre] : undefined
