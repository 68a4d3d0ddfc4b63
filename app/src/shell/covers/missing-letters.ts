// Letters that a typeface lacks are left out of the lettering. The person has to hear of it.

import type { GlyphShape } from '../../main/covers/glyphs.ts'
import { canBeSpelt, spells } from './cover-fonts.ts'
import { type Composition, QFTitleArt, type Words } from './title-art/index.ts'

const named = (letters: string[]) => `“${[...new Set(letters)].slice(0, 12).join('')}”`

/** Another typeface is advised only for letters that one has. */
export function missingNotes(shapes: readonly GlyphShape[]) {
  const nowhere = shapes.flatMap(shape => [...(shape.nowhere ?? '')])
  const notes = [...new Set(shapes.map(({ family }) => family))].flatMap(family => {
    const lacks = shapes.flatMap(shape => (shape.family === family ? [...(shape.missing ?? '')] : []))
    const elsewhere = lacks.filter(letter => !nowhere.includes(letter))
    return elsewhere.length
      ? [`${family} has no ${named(elsewhere)}, so the cover is without: try another typeface.`]
      : []
  })
  if (nowhere.length) {
    // Lettering isn't set anew for signs and pictures.
    const way = canBeSpelt(nowhere.join('')) ? '' : ' “New lettering” takes this computer’s own.'
    notes.push(`None of the cover typefaces has ${named(nowhere)}, so the cover is without.${way}`)
  }
  return notes
}

/** A typeface that was chosen may lack letters: then the words stand in another. */
export const otherFaceNotes = ({ replaced }: Composition) =>
  replaced.map(({ role, wanted, font, text }) => {
    const lacks = [...text.replace(/\s/g, '')].filter(letter => !spells(wanted, letter))
    const words = role === 'title' ? 'the title is' : 'those words are'
    return `${wanted} has no ${named(lacks)}, so ${words} set in ${font}.`
  })

export function lacksTitle({ items }: Composition, words: Words, shapes: ReadonlyMap<string, GlyphShape>) {
  const lines = QFTitleArt.needs({ items: items.filter(part => part.role === 'title') }, words)
  const areMissing = lines.flatMap(({ key, text }) => {
    const missing = shapes.get(key)?.missing ?? ''
    return (text.normalize('NFC').match(/\p{L}/gu) ?? []).map(letter => missing.includes(letter))
  })
  return areMissing.length > 0 && areMissing.every(Boolean)
}
