/** A letter of a script that parts its words by blanks, or a figure. */
export const isInWord = (char: string) => /[\p{Lu}\p{Ll}\p{Nd}]/u.test(char)

/**
 * Whether two marks like those of bold stand for letters that nobody wants to write, by the character before the first, the
 * words between them and the character behind the second: "f**k this s**t", "f***ing a**".
 */
export const hideLetters = (before: string, words: string, after: string) =>
  isInWord(before) && /\s/.test(words) && (isInWord(after) || /[*_]{2}|(?<!\p{L})\p{L}$/u.test(words))

/** Stands for a star that hides a letter while a text's marks are read. */
const HIDING = '\ufdd6'
const IN_WORD = String.raw`[\p{Lu}\p{Ll}\p{Nd}]`
const MARKED = new RegExp(
  String.raw`(?<!${IN_WORD}|[*_])(\*{1,3}|_{1,3})(?=[^\s*_])([^*_\n]*(?:(?<=${IN_WORD})\*{2,3}(?=${IN_WORD})[^*_\n]*)+)(?<=\S)\1(?!${IN_WORD}|[*_])`,
  'gu',
)
/** "**un**believ**able**" */
const ARE_PAIRS = /^[^*]*(?:\*{2,3}[^\s*]+\*{2,3}[^*]*)+$/

/** A text in which stars for letters are no marks where they stand between marks: "*What the f**k?*". */
export const withoutHiding = (text: string) =>
  text.includes('**')
    ? text.replace(MARKED, (all, mark: string, words: string) =>
        ARE_PAIRS.test(words) ? all : mark + words.replaceAll('*', HIDING) + mark,
      )
    : text
export const withHiding = (text: string) => text.replaceAll(HIDING, '*')
