import { escapePattern } from '../../../common/text.ts'

/** Matches any of the texts, as typed, where no letter or digit of any script stands on either side. */
export const wholeWords = (texts: readonly string[], flags: 'u' | 'iu' | 'gu' | 'giu') =>
  new RegExp(String.raw`(?<![\p{L}\p{N}])(?:${texts.map(escapePattern).join('|')})(?![\p{L}\p{N}])`, flags)
