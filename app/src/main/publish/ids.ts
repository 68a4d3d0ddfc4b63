import { randomInt } from 'node:crypto'

/** The letter, the time and four random characters: "r" for a record, "a" for a picture. */
export const newId = (letter: 'r' | 'a') =>
  letter +
  Date.now().toString(36) +
  randomInt(36 ** 4)
    .toString(36)
    .padStart(4, '0')
