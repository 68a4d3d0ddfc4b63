import { join } from 'node:path'

/** Holds one file for each book in the making, named after the book. `data` is the studio's own folder. */
export const unfinishedIn = (data: string) => join(data, 'unfinished')
