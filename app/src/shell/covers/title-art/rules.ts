// A cover that was made looks the same for ever, until its person changes its words or its look. So where words are set by
// better rules than before, a design says which ones it is of.
//
// 1: little words of English, French and Spanish only; each line in the typeface of the look, which may lack letters; the
//    stack in the middle may meet its neighbours.
// 2: little words and capitals of the cover's own language; every line in one typeface that has all its letters; stacks
//    keep apart.
// 3: three more typefaces with Greek letters, and sturdier ones where a look's edges swallow thin strokes; a fine edge for
//    light words over a picture that is light and dark there; who reads is named in the cover's language.
// 4: a long subtitle, series or tagline stands on several lines, and an author's name on the diagonal keeps off them; the
//    author's name has its own language's capitals.
// 5: no line of a title parts a mark from its word where the two are set apart, as in « À la mer ! »; an arched title over a
//    bright sky is dark without a dark edge, also when the foot of the picture is calmer; letters that few typefaces have
//    are never left out of a line; the flourishes of a short title stay on the cover.

import type { Design } from './record.ts'

export const RULES = 5

export const rulesOf = ({ rules }: Pick<Design, 'rules'>) => (typeof rules === 'number' ? rules : 1)

/** For a cover whose words or look were changed. */
export const underNewRules = (design: Design): Design => (design.rules === RULES ? design : { ...design, rules: RULES })
