/*
 * Adds up punctuation marks over the texts given to `read`; `tell` then reports up to three
 * mixtures for the book as a whole, with -1 for chapter and place. The counts belong to one
 * `styleBook` call, so each book needs its own, fully read before `tell`.
 */
import { SHORT_FORM_MARK } from '../../common/language/every-script.ts'
import type { Report } from './report.ts'

/**
 * The lookarounds shut out other uses: four dots are not `stops`, and "3 - 4" has no letters
 * beside its hyphen.
 */
const MARKS = {
  straight: new RegExp(`(?!${SHORT_FORM_MARK.source})"`, 'gu'),
  curly: /[“”]/g,
  stops: /(?<!\.)\.{3}(?!\.)/g,
  ellipsis: /…/g,
  dash: /—/g,
  spaced: /(?<=\p{L}) - (?=\p{L})/gu,
  double: /(?<=\p{L}\s?)--(?=\s?\p{L})/gu,
}

/** Counts marks that can be written in more than one way, then tells where the book does. */
export function styleBook() {
  const seen = { straight: 0, curly: 0, stops: 0, ellipsis: 0, dash: 0, spaced: 0, double: 0 }
  return {
    read(text: string) {
      for (const mark of Object.keys(MARKS) as (keyof typeof MARKS)[])
        seen[mark] += text.match(MARKS[mark])?.length ?? 0
    },
    tell(report: Report) {
      const { straight, curly, stops, ellipsis, dash, spaced, double } = seen
      const add = (why: string) => report.add('style', -1, -1, '', why, { soft: true })
      // Both sides need their least count, so that a few stray marks are no mixture.
      if (straight >= 4 && curly >= 4)
        add(
          `Straight quotation marks (${straight}) and curly ones (${curly}) are both used: a printed book uses curly ones throughout`,
        )
      if (stops >= 3 && ellipsis >= 3)
        add(`Three full stops (${stops}) and the ellipsis character (${ellipsis}) are both used: choose one`)
      if (dash >= 3 && spaced + double >= 3)
        add(
          `Dashes are written three ways: — (${dash}), a hyphen between spaces (${spaced}) and two hyphens (${double}): choose one`,
        )
    },
  }
}
