/** The kinds of the rule scan and of the manuscript's AI reads: the heading each is listed under, and its name. */
export const KINDS = {
  'double-word': ['Slips', 'A word typed twice'],
  spacing: ['Slips', 'Spacing'],
  punctuation: ['Slips', 'Punctuation'],
  quotes: ['Slips', 'Quotation marks'],
  placeholder: ['Left behind', 'A note left in the text'],
  leftover: ['Left behind', 'Something an AI left behind'],
  name: ['Consistency', 'A name spelled two ways'],
  spelling: ['Consistency', 'British and American spelling mixed'],
  style: ['Consistency', 'Dashes, ellipses and quotation marks'],
  chapter: ['Structure', 'Chapters'],
  long: ['Reading', 'A very long sentence or paragraph'],
  worn: ['Reading', 'A phrase used very often'],
  proof: ['The AI’s proofread', 'A possible mistake'],
  continuity: ['The AI’s continuity check', 'Facts that disagree'],
} as const satisfies Record<string, readonly [group: string, name: string]>

export type Kind = keyof typeof KINDS
