import { APOSTROPHE } from '../speech/as-heard.ts'
import { fingerprint, type LineSpec, lineSpec, saidOf } from './line-sound.ts'
import type { Line, ProjectRecord, Settings } from './records.ts'

/** For version 3 an apostrophe was a quotation mark, but for one with a blank after it, as in O' Dowd. */
const saidIn3 = (said: string) =>
  said.replace(/['’ʼ](?<=(?<!\p{L})\p{L}{1,2}.)\s+(?=\p{L})/gu, "'_").replace(APOSTROPHE, '"')

/**
 * The words that a line which has left the text was recorded with, by the present rules. Where these have no part in what is
 * `said` now, a pronunciation was set or taken back since, and the line stays as it was said.
 */
export function goneSaid(line: Line, said: string, lang: string) {
  const { spoken = '', text, textOverride } = line
  const plain = saidOf(line, written => written, lang)
  return plain === spoken || plain === (textOverride || text) ? spoken : said
}

/**
 * Gives a line and its takes the fingerprints that they have under the present rules, so that none is to record again. Until
 * version 3 every mark, speed and note counted in them, heard or not.
 */
export function bringLineUpToDate(book: ProjectRecord, line: Line, said: string) {
  const before = line.spoken ?? ''
  /** By another voice, too: the person may go back to it. */
  function now(fp: string, by: { engine?: string | null; voice?: string }) {
    const settings = { ...book.settings, engine: by.engine ?? book.settings.engine }
    const specOf = (words: string) => lineSpec({ ...book, settings }, line, words, by.voice)
    const { voice, speed, style, fp: here } = specOf(said)
    const then = [fingerprint(settings, { ...style, spoken: before, voice, speed }), specOf(saidIn3(before)).fp]
    // One that doesn't fit was recorded before more than the rules changed.
    return then.includes(fp) ? here : fp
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
