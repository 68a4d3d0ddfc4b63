// What a look is called, which books it suits and the typefaces it takes. How each is built stands beside, in `looks/`.

const TABLE = {
  forged: {
    name: 'Forged metal',
    genres: ['fantasy', 'litrpg', 'historical', 'western'],
    about:
      'Heavy carved capitals in polished metal with a bevel and a dark edge; small words set small between fine rules; the author in spaced small capitals. Epic fantasy, LitRPG, historical.',
    fonts: {
      title: ['Cinzel', 'Metamorphous', 'Cinzel Decorative', 'Marcellus'],
      author: ['Cormorant SC', 'Cinzel', 'Marcellus'],
    },
  },
  chrome: {
    name: 'Chrome',
    genres: ['scifi', 'litrpg', 'dystopian', 'urban'],
    about:
      'Wide futuristic capitals in chrome with a sharp horizon reflection and a cool glow; the author thin and widely spaced. Science fiction, space opera, cyberpunk.',
    fonts: {
      title: ['Michroma', 'Orbitron', 'Oxanium', 'Audiowide', 'Zen Dots'],
      author: ['Jost', 'Exo 2', 'Chakra Petch'],
    },
  },
  block: {
    name: 'Block capitals',
    genres: ['thriller', 'dystopian', 'scifi', 'mystery', 'horror'],
    about:
      'Huge stacked condensed capitals, each line the full width of the cover, in flat colour with a worn, grainy texture; the author name big too. Thriller, action, apocalypse, military.',
    fonts: {
      title: ['Black Ops One', 'Big Shoulders Display', 'Anton', 'Bebas Neue', 'Bowlby One'],
      author: ['Big Shoulders Display', 'Oswald', 'Bebas Neue'],
    },
  },
  emblem: {
    name: 'Game logo',
    genres: ['litrpg', 'fantasy', 'comedy', 'manga'],
    about:
      'A game-style logo: big metal letters with a thick dark outline on a plaque or banner, a ribbon for the small words, the book number in a badge. LitRPG, progression fantasy, dungeon cores, monster tamers.',
    fonts: {
      title: ['Metamorphous', 'Bungee', 'Cinzel Decorative', 'MedievalSharp', 'Russo One'],
      author: ['Cinzel', 'Russo One', 'Cormorant SC'],
    },
  },
  brush: {
    name: 'Brush',
    genres: ['comedy', 'manga', 'litrpg', 'ya'],
    about:
      'Bold brush lettering in two colours, tilted and overlapping, splashy and alive. Cultivation, martial arts, action comedy.',
    fonts: {
      title: ['Knewave', 'Kaushan Script', 'Permanent Marker'],
      author: ['Montserrat', 'League Spartan', 'Oswald'],
    },
  },
  script: {
    name: 'Gilded script',
    genres: ['romance', 'fantasy', 'cozy', 'poetry', 'historical'],
    about:
      'A flowing script title in gold with a soft glow and a flourish beneath; small capitals around it. Romance, romantasy, cosy.',
    fonts: {
      title: ['Parisienne', 'Great Vibes', 'Pinyon Script', 'Allura'],
      author: ['Cinzel', 'Cormorant SC', 'Josefin Sans'],
    },
  },
  mixed: {
    name: 'Light novel',
    genres: ['manga', 'ya', 'comedy', 'litrpg', 'romance'],
    about:
      'Light-novel lettering: small words small and dark, the key words huge, one word in the accent colour with a white edge, the last on a ribbon; the book number in a diamond. Light novels, academy, harem, comedy.',
    fonts: {
      title: ['Bowlby One', 'Lilita One', 'Titan One', 'Abril Fatface', 'Playfair Display'],
      author: ['Cinzel', 'Montserrat', 'Josefin Sans'],
    },
  },
  clean: {
    name: 'Clean modern',
    genres: ['literary', 'thriller', 'scifi', 'fantasy', 'nonfiction', 'memoir'],
    about:
      'Large thin modern lettering with plenty of space and no effects beyond a faint shadow; a quote or tagline in small serif capitals; the author in bold condensed capitals. Literary, modern fantasy, thriller, sci-fi.',
    fonts: {
      title: ['Jost', 'Bodoni Moda', 'Italiana', 'Poiret One', 'Gloock'],
      author: ['Big Shoulders Display', 'Oswald', 'Bebas Neue'],
    },
  },
  arched: {
    name: 'Arched',
    genres: ['fantasy', 'western', 'horror', 'mystery', 'comedy'],
    about:
      'A bold title curved into an arch with a worn, printed texture, the next line in another face; the author in spaced capitals at the foot. Adventure, western, horror, weird fiction.',
    fonts: {
      title: ['Rye', 'Alfa Slab One', 'Abril Fatface', 'Gloock', 'Metamorphous'],
      author: ['Cinzel', 'Libre Baskerville', 'Oswald'],
    },
  },
  gothic: {
    name: 'Gothic',
    genres: ['horror', 'fantasy', 'urban', 'romance'],
    about:
      'Sharp blackletter in blood red or bone, with an inner shadow and grain; a thin sans for the rest. Horror, vampires, dark fantasy, grimdark, dark romance.',
    fonts: {
      title: ['Grenze Gotisch', 'New Rocker', 'Pirata One', 'Nosifer'],
      author: ['Cormorant SC', 'Jost', 'Oswald'],
    },
  },
  slant: {
    name: 'Diagonal',
    genres: ['scifi', 'litrpg', 'thriller', 'ya', 'urban'],
    about:
      'Heavy capitals stacked on a steep diagonal across the cover, the author and series line on the same angle in a bright accent. Fast action, sci-fi, LitRPG.',
    fonts: {
      title: ['Russo One', 'Bowlby One', 'Black Ops One', 'Teko', 'Anton'],
      author: ['Russo One', 'Teko', 'Oswald'],
    },
  },
  neon: {
    name: 'Neon',
    genres: ['urban', 'scifi', 'ya', 'thriller'],
    about:
      'Neon-tube lettering: bright rounded strokes with a strong coloured glow in the dark; the author in a cool second colour. Cyberpunk, urban fantasy, synthwave.',
    fonts: { title: ['Zen Dots', 'Audiowide', 'Righteous', 'Michroma'], author: ['Jost', 'Exo 2', 'Righteous'] },
  },
  classic: {
    name: 'Classic',
    genres: ['literary', 'historical', 'mystery', 'memoir', 'romance', 'fantasy'],
    about:
      'Elegant serif capitals between fine rules with a small ornament, restrained, in ivory or gilt; the author in small capitals. Literary, historical, mystery, memoir.',
    fonts: {
      title: ['Playfair Display', 'Cormorant Garamond', 'Bodoni Moda', 'Libre Baskerville', 'Cinzel'],
      author: ['Cormorant SC', 'Josefin Sans', 'Raleway'],
    },
  },
  playful: {
    name: 'Playful',
    genres: ['children', 'cozy', 'comedy', 'ya'],
    about:
      'Fat, friendly rounded letters, each line its own bright colour, a thick white edge and a dark outline, bouncing on a gentle wave. Children’s books, cosy mysteries, humour.',
    fonts: {
      title: ['Titan One', 'Luckiest Guy', 'Lilita One', 'Fredoka'],
      author: ['Fredoka', 'Montserrat', 'Josefin Sans'],
    },
  },
}

export interface LookText {
  name: string
  /** Used for a genre that has no style of its own. */
  genres: readonly string[]
  about: string
  /** Best first; the author's serve every word but the title. */
  fonts: { title: readonly string[]; author: readonly string[] }
}

export type LookId = keyof typeof TABLE
export const LOOK_IDS = Object.keys(TABLE) as LookId[]
export const LOOK_TEXTS: Record<LookId, LookText> = TABLE
export const isLook = (value: unknown): value is LookId => typeof value === 'string' && Object.hasOwn(TABLE, value)
