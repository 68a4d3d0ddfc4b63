// Words that the audiobook page needs as well.

/** The page knows this refusal by its words, and offers to replace the copy. */
export const ALREADY_THERE = 'This book is already in that library.'

export const EXAMPLE_ADDRESS = 'http://192.168.1.20:13378'
