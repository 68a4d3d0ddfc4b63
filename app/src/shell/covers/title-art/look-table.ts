// What a look is called, the books that it is known from and the typefaces it takes. Which genres it suits stands with them,
// in `covers/genres.ts`. How each is built stands beside, in `looks/`.

const TABLE = {
  forged: {
    name: 'Forged metal',
    about:
      'Heavy carved capitals in polished metal with a bevel and a dark edge; small words set small between fine rules; the author in spaced small capitals. Epic fantasy, LitRPG, historical.',
    fonts: {
      title: ['Cinzel', 'Metamorphous', 'Cinzel Decorative', 'Marcellus'],
      author: ['Cormorant SC', 'Cinzel', 'Marcellus'],
    },
  },
  chrome: {
    name: 'Chrome',
    about:
      'Wide futuristic capitals in chrome with a sharp horizon reflection and a cool glow; the author thin and widely spaced. Science fiction, space opera, cyberpunk.',
    fonts: {
      title: ['Michroma', 'Orbitron', 'Oxanium', 'Audiowide', 'Zen Dots'],
      author: ['Jost', 'Exo 2', 'Chakra Petch'],
    },
  },
  block: {
    name: 'Block capitals',
    about:
      'Huge stacked condensed capitals, each line the full width of the cover, in flat colour with a worn, grainy texture; the author name big too. Thriller, action, apocalypse, military.',
    fonts: {
      title: ['Black Ops One', 'Big Shoulders Display', 'Anton', 'Bebas Neue', 'Bowlby One'],
      author: ['Big Shoulders Display', 'Oswald', 'Bebas Neue'],
    },
  },
  emblem: {
    name: 'Game logo',
    about:
      'A game-style logo: big metal letters with a thick dark outline on a plaque or banner, a ribbon for the small words, the book number in a badge. LitRPG, progression fantasy, dungeon cores, monster tamers.',
    fonts: {
      title: ['Metamorphous', 'Bungee', 'Cinzel Decorative', 'MedievalSharp', 'Russo One'],
      author: ['Cinzel', 'Russo One', 'Cormorant SC'],
    },
  },
  brush: {
    name: 'Brush',
    about:
      'Bold brush lettering in two colours, tilted and overlapping, splashy and alive. Cultivation, martial arts, action comedy.',
    fonts: {
      title: ['Knewave', 'Kaushan Script', 'Permanent Marker'],
      author: ['Montserrat', 'League Spartan', 'Oswald'],
    },
  },
  script: {
    name: 'Gilded script',
    about:
      'A flowing script title in gold with a soft glow and a flourish beneath; small capitals around it. Romance, romantasy, cosy.',
    fonts: {
      title: ['Parisienne', 'Great Vibes', 'Pinyon Script', 'Allura'],
      author: ['Cinzel', 'Cormorant SC', 'Josefin Sans'],
    },
  },
  mixed: {
    name: 'Light novel',
    about:
      'Light-novel lettering: small words small and dark, the key words huge, one word in the accent colour with a white edge, the last on a ribbon; the book number in a diamond. Light novels, academy, harem, comedy.',
    fonts: {
      title: ['Bowlby One', 'Lilita One', 'Titan One', 'Abril Fatface', 'Playfair Display'],
      author: ['Cinzel', 'Montserrat', 'Josefin Sans'],
    },
  },
  clean: {
    name: 'Clean modern',
    about:
      'Large thin modern lettering with plenty of space and no effects beyond a faint shadow; a quote or tagline in small serif capitals; the author in bold condensed capitals. Literary, modern fantasy, thriller, sci-fi.',
    fonts: {
      title: ['Jost', 'Bodoni Moda', 'Italiana', 'Poiret One', 'Gloock'],
      author: ['Big Shoulders Display', 'Oswald', 'Bebas Neue'],
    },
  },
  arched: {
    name: 'Arched',
    about:
      'A bold title curved into an arch with a worn, printed texture, the next line in another face; the author in spaced capitals at the foot. Adventure, western, horror, weird fiction.',
    fonts: {
      title: ['Rye', 'Alfa Slab One', 'Abril Fatface', 'Gloock', 'Metamorphous'],
      author: ['Cinzel', 'Libre Baskerville', 'Oswald'],
    },
  },
  gothic: {
    name: 'Gothic',
    about:
      'Sharp blackletter in blood red or bone, with an inner shadow and grain; a thin sans for the rest. Horror, vampires, dark fantasy, grimdark, dark romance.',
    fonts: {
      title: ['Grenze Gotisch', 'New Rocker', 'Pirata One', 'Nosifer'],
      author: ['Cormorant SC', 'Jost', 'Oswald'],
    },
  },
  slant: {
    name: 'Diagonal',
    about:
      'Heavy capitals stacked on a steep diagonal across the cover, the author and series line on the same angle in a bright accent. Fast action, sci-fi, LitRPG.',
    fonts: {
      title: ['Russo One', 'Bowlby One', 'Black Ops One', 'Teko', 'Anton'],
      author: ['Russo One', 'Teko', 'Oswald'],
    },
  },
  neon: {
    name: 'Neon',
    about:
      'Neon-tube lettering: bright rounded strokes with a strong coloured glow in the dark; the author in a cool second colour. Cyberpunk, urban fantasy, synthwave.',
    fonts: { title: ['Zen Dots', 'Audiowide', 'Righteous', 'Michroma'], author: ['Jost', 'Exo 2', 'Righteous'] },
  },
  classic: {
    name: 'Classic',
    about:
      'Elegant serif capitals between fine rules with a small ornament, restrained, in ivory or gilt; the author in small capitals. Literary, historical, mystery, memoir.',
    fonts: {
      title: ['Playfair Display', 'Cormorant Garamond', 'Bodoni Moda', 'Libre Baskerville', 'Cinzel'],
      author: ['Cormorant SC', 'Josefin Sans', 'Raleway'],
    },
  },
  playful: {
    name: 'Playful',
    about:
      'Fat, friendly rounded letters, each line its own bright colour, a thick white edge and a dark outline, bouncing on a gentle wave. Children’s books, cosy mysteries, humour.',
    fonts: {
      title: ['Titan One', 'Luckiest Guy', 'Lilita One', 'Fredoka'],
      author: ['Fredoka', 'Montserrat', 'Josefin Sans'],
    },
  },
}

/**
 * The shape that each entry of the table must have. The table itself is written without this type,
 * because an annotation such as a record of strings would widen its keys and LookId would become
 * plain string. The check happens where LOOK_TEXTS is assigned, so an entry that lacks its author
 * fonts is reported there and not at the entry.
 */
export interface LookText {
  /**
   * A label, not an identifier: the look with the key `slant` is named “Diagonal” and `mixed` is
   * named “Light novel”. Code that compares or looks up looks has to use the key, since
   * isLook('Diagonal') is false.
   */
  name: string
  /**
   * Prose that describes the lettering first and closes with the genres. It is not parsed here, so
   * a new wording changes no lettering, and a change to how a look is built has to be carried over
   * by hand.
   */
  about: string
  /** Best first; the author's serve every word but the title. */
  fonts: { title: readonly string[]; author: readonly string[] }
}

/**
 * Taken from the keys, so a new entry in the table extends the union by itself, and each record
 * typed by LookId then fails to compile until it has that look too. Renaming a key changes the id:
 * a value kept under the old key no longer passes isLook.
 */
export type LookId = keyof typeof TABLE
/**
 * Object.keys is typed as string[], hence the cast; it holds because the table is a constant whose
 * keys are fixed in the source. The order is that of the entries, from `forged` to `playful`, as
 * keys that are not whole numbers keep the order they were written in. Moving an entry therefore
 * moves it for everyone who walks this list.
 */
export const LOOK_IDS = Object.keys(TABLE) as LookId[]
/**
 * The same object as the table under a wider type, not a copy. The font lists become readonly for
 * callers, but only at compile time: nothing is frozen, and an assignment to a look's name or
 * description through this record would change it everywhere. Indexing needs a LookId, so a string
 * from elsewhere goes through isLook first.
 */
export const LOOK_TEXTS: Record<LookId, LookText> = TABLE
/**
 * Narrows a value of unknown origin to a LookId. The type test comes first because a property
 * lookup turns its key into a string: the array ['neon'] would otherwise pass as `neon`. Asking
 * for own properties keeps out inherited names such as “toString”, which the `in` operator would
 * accept. Case counts, so “Neon” is no look.
 */
export const isLook = (value: unknown): value is LookId => typeof value === 'string' && Object.hasOwn(TABLE, value)
