import { existsSync, readFileSync } from 'node:fs'

/** What an engine noted in a file, a line of JSON each time. */
export const notesIn = <Note>(file: string): Note[] =>
  existsSync(file)
    ? readFileSync(file, 'utf8')
        .split('\n')
        // An engine that has just begun its file has written nothing there yet.
        .filter(Boolean)
        .map(line => JSON.parse(line))
    : []
