/** 1.250 and 1,250, and 1,25,000 as India writes it. */
const WHOLE = /^\d*$|^\d{1,3}([.,])\d{3}(?:\1\d{3})*$|^\d{1,2}(?:,\d\d)+,\d{3}$/

/**
 * An amount as people type it, with a comma or a point for its decimals: 3,50 and 3.50, 1.250,00 and 1,250. Undefined for
 * anything else. A browser's own box for numbers drops the comma where its language has a point: 3,50 becomes 350 there.
 */
export function amountTyped(text: string) {
  // A Japanese keyboard types wide digits, and its currency in a letter: 1,280円.
  const typed = text
    .normalize('NFKC')
    .replace(/[\s'’円圓元원]|\p{Sc}/gu, '')
    .replace('−', '-')
  const [, sign = '', whole = '', decimals = ''] = /^(-?)([\d.,]*?)(?:[.,](\d{1,2}))?$/.exec(typed) ?? []
  return (whole || decimals) && WHOLE.test(whole)
    ? Number(`${sign}${whole.replace(/\D/g, '') || 0}.${decimals || 0}`)
    : undefined
}
