// Values as a page sent them.

/** A finite number, also one written as text; else the fallback, for null too, as which NaN may arrive. */
export function numberOr(given: unknown, fallback: number) {
  const number = typeof given === 'string' && given.trim() ? Number(given) : given
  return typeof number === 'number' && Number.isFinite(number) ? number : fallback
}

export const oneOf = <const Word>(words: readonly Word[], given: unknown) => words.find(word => word === given)
