import { fingerprint, lineSpec } from './line-sound.ts'
import type { Line, ProjectRecord } from './records.ts'

/**
 * Gives a line and its takes the fingerprints that they have under the present rules, so that none is to record again. Until
 * version 3 every mark, speed and note counted in them, heard or not.
 */
export function bringLineUpToDate(book: ProjectRecord, line: Line, said: string) {
  const before = line.spoken ?? ''
  /** By another voice, too: the person may go back to it. */
  function now(fp: string, by: { engine?: string | null; voice?: string }) {
    const settings = { ...book.settings, engine: by.engine ?? book.settings.engine }
    const { voice, speed, style, fp: here } = lineSpec({ ...book, settings }, line, said, by.voice)
    // One that doesn't fit was recorded before more than the rules changed.
    return fp === fingerprint(settings, { ...style, spoken: before, voice, speed }) ? here : fp
  }
  for (const take of line.takes) take.fp = now(take.fp, take)
  if (line.fp) line.fp = now(line.fp, {})
  line.spoken = said
}
