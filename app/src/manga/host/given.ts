// Values as a page sent them.

/** A text or a number as text, cut; '' for anything else. */
export const textUpTo = (given: unknown, length: number) =>
  typeof given === 'string' || typeof given === 'number' ? String(given).slice(0, length) : ''

/** A finite number, also one written as text; else the fallback. */
export function numberOr(given: unknown, fallback: number) {
  const number = typeof given === 'string' && given.trim() ? Number(given) : given
  return typeof number === 'number' && Number.isFinite(number) ? number : fallback
}

export const oneOf = <const Word>(words: readonly Word[], given: unknown) => words.find(word => word === given)
