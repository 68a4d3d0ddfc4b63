import { fingerprint, type LineSpec, lineSpec } from './line-sound.ts'
import type { Line, ProjectRecord, Settings } from './records.ts'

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

/**
 * The same for a take that did not fit then, once the person goes back to the speed, the tone or the words that it was
 * recorded with.
 */
export function knowOlderTakes(settings: Settings, { takes }: Line, { fp, spoken, voice, speed, style }: LineSpec) {
  if (takes.every(take => take.fp === fp)) return
  const then = fingerprint(settings, { ...style, spoken, voice, speed })
  for (const take of takes) if (take.fp === then) take.fp = fp
}
