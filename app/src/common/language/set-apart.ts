// « Et puis ? » Marks that some languages set apart from their word, typed after a plain space. No line may part the two.

export const OPENING_MARKS = new Set('«‹')
export const CLOSING_MARK = /^[»›?!:;][»›?!:;.,…)]*$/

const AFTER_OPENING = /(?<=(?:^|\s)[«‹]) /g
const BEFORE_CLOSING = / (?=[»›?!:;]+[.,…)]*(?:\s|$))/g

/** With no-break spaces at such marks: whoever opens an e-book or a Word file breaks its lines at any other. */
export const withHeldMarks = (text: string) => text.replace(AFTER_OPENING, '\u00a0').replace(BEFORE_CLOSING, '\u00a0')
