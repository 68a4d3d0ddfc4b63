// How designs of the first rules (`rules.ts`) find the typefaces that they leave open: by these lists of letters that some
// lack, kept by hand at the time. They are wrong about a few, and stay so: a cover that was made looks the same for ever.

/** Letters of Poland, Hungary, Turkey and their neighbours. */
const EASTERN = /[\u0100-\u0151\u0154-\u024f]/
const WITHOUT_EASTERN = [
  ...['Italiana', 'IM Fell English SC', 'Orbitron', 'Creepster', 'Permanent Marker', 'Fredoka', 'Zen Dots'],
  ...['Almendra Display', 'Lilita One', 'Rye', 'Knewave', 'Bowlby One'],
]
const ROMANIAN = /[Ș-ț]/
const WITHOUT_ROMANIAN = [
  ...['Marcellus', 'Audiowide', 'Special Elite', 'Uncial Antiqua', 'Righteous', 'Limelight', 'Poiret One'],
  ...['Luckiest Guy', 'Russo One', 'Metamorphous', 'Titan One', 'Parisienne', 'Nosifer', 'Eater'],
]

/** The same families, those first that were thought to have the letters. */
export function firstThatSpell(words: string, families: readonly string[]) {
  const text = words.normalize('NFC')
  const lacking = [...(EASTERN.test(text) ? WITHOUT_EASTERN : []), ...(ROMANIAN.test(text) ? WITHOUT_ROMANIAN : [])]
  return families.toSorted((a, b) => Number(lacking.includes(a)) - Number(lacking.includes(b)))
}
