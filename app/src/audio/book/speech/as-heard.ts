// Every line of a book is compared, so each pattern begins with its mark: looking back from each letter takes long.

const DOUBLE = '["“”„‟«»「」『』″]'
/** After a digit it may be a measure: 6" is not 6'. */
const QUOTE = new RegExp(String.raw`${DOUBLE}(?<!\d\s?.)|['‘’‚‛‹›ʼ′]`, 'g')
const AFTER_DIGIT = new RegExp(DOUBLE, 'g')
/** No quotation mark: with a blank beside it, I 'll and O' Dowd are said otherwise than I'll and O'Dowd. */
export const APOSTROPHE = /['‘’‛ʼ′](?<=\p{LC}.)(?=\p{LC})/gu

/** Stars that stand for letters, as in 18**: nobody says them. */
export const HIDING_STARS = /\*(?<=[\p{L}\p{N}]\*)\*+/gu

const MARKED = /["“”„‟«»「」『』″'‘’‚‛‹›ʼ′…–—―*]|\.\s?\.|-[-\s]/

/**
 * A text for comparing what is heard. Straight and curly quotation marks, an ellipsis and three full stops, a dash with
 * blanks around it and one without sound alike, so each is written one way.
 */
export const asHeard = (text: string) =>
  MARKED.test(text)
    ? text
        .replace(HIDING_STARS, '')
        .replace(APOSTROPHE, '`')
        .replace(QUOTE, '’')
        .replace(AFTER_DIGIT, '"')
        .replace(/…[.…]*|\.(?:\s?\.){2,}/g, '…')
        .replace(/(?:[–—―]|--|-(?<=\s-)(?=\s))+/g, '—')
        .replace(/([’"…—])\s+/g, '$1')
        .replace(/\s(?<!\s\s)\s*(?=[’"…—])/g, '')
    : text
