/** A letter of a script that parts its words by blanks, or a figure. */
export const isInWord = (char: string) => /[\p{Lu}\p{Ll}\p{Nd}]/u.test(char)

/**
 * Whether two marks like those of bold stand for letters that nobody wants to write, by the character before the first, the
 * words between them and the character behind the second: "f**k this s**t", "f***ing a**".
 */
export const hideLetters = (before: string, words: string, after: string) =>
  isInWord(before) && /\s/.test(words) && (isInWord(after) || /[*_]{2}|(?<!\p{L})\p{L}$/u.test(words))
