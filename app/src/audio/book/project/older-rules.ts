import { APOSTROPHE, asHeard } from '../speech/as-heard.ts'
import { quoteParts, speakable } from '../speech/segment.ts'
import { fingerprint, heardPrint, type LineSpec, lineSpec, saidOf } from './line-sound.ts'
import type { Chapter, Line, ProjectRecord, Settings } from './records.ts'

/** In version 3 an apostrophe was a quotation mark, but for one with a blank after it, as in O' Dowd. */
const heardIn3 = (said: string) =>
  asHeard(said.replace(/['’ʼ](?<=(?<!\p{L})\p{L}{1,2}.)\s+(?=\p{L})/gu, "'_").replace(APOSTROPHE, '"')).replaceAll(
    '’',
    "'",
  )

/** What a line had for its fingerprint until version 3, when every mark, speed and note counted, in version 3, and since. */
const printsThen = (settings: Settings, spec: Omit<LineSpec, 'fp'>) => [
  fingerprint(settings, { ...spec.style, spoken: spec.spoken, voice: spec.voice, speed: spec.speed }),
  heardPrint(settings, { ...spec, spoken: heardIn3(spec.spoken) }),
  heardPrint(settings, { ...spec, spoken: asHeard(spec.spoken) }),
]

/**
 * The words that a line which has left the text was recorded with, by the present rules. Where these have no part in what is
 * `said` now, a pronunciation was set or taken back since, and the line stays as it was said.
 */
export function goneSaid(line: Line, said: string, lang: string) {
  const { spoken = '', text, textOverride } = line
  const plain = saidOf(line, written => written, lang)
  return plain === spoken || plain === (textOverride || text) ? spoken : said
}

/** Gives a line and its takes the fingerprints that they have under the present rules, so that none is to record again. */
export function bringLineUpToDate(book: ProjectRecord, line: Line, said: string) {
  const before = line.spoken ?? ''
  /** By another voice, too: the person may go back to it. */
  function now(fp: string, by: { engine?: string | null; voice?: string }) {
    const settings = { ...book.settings, engine: by.engine ?? book.settings.engine }
    const spec = lineSpec({ ...book, settings }, line, said, by.voice)
    // One that doesn't fit was recorded before more than the rules changed.
    return printsThen(settings, { ...spec, spoken: before }).includes(fp) ? spec.fp : fp
  }
  for (const take of line.takes) take.fp = now(take.fp, take)
  if (line.fp) line.fp = now(line.fp, {})
  if (line.refused) line.refused.fp = now(line.refused.fp, {})
  line.spoken = said
}

/**
 * The same for a take that did not fit then, once the person goes back to the speed, the tone or the words that it was
 * recorded with.
 */
export function knowOlderTakes(settings: Settings, { takes }: Line, spec: LineSpec) {
  if (takes.every(take => take.fp === spec.fp)) return
  const then = printsThen(settings, spec)
  for (const take of takes) if (then.includes(take.fp)) take.fp = spec.fp
}

const bare = (text: string) => text.replace(/\s/g, '')

/** Gives each quote to whoever says its words in the lines of then: the keys count quotes, and some were cut otherwise. */
export function keepSpeakers({ paragraphs, lines, attribution }: Chapter) {
  const hasOneVoice = lines.every(({ voice }) => voice === 'narrator')
  if (!attribution || hasOneVoice) return
  const said = new Map<number, { words: string; voices: string[] }>()
  for (const { refs, text, voice } of lines) {
    const para = refs[0]?.para
    const before = said.get(para) ?? { words: '', voices: [] }
    said.set(para, before)
    before.words += bare(text)
    while (before.voices.length < before.words.length) before.voices.push(voice)
  }
  for (const [para, { words, voices }] of said) {
    let from = 0
    for (const { q, text } of quoteParts(paragraphs[para])) {
      const at = q < 0 || !speakable(text) ? -1 : words.indexOf(bare(text), from)
      if (at < 0) continue
      from = at + bare(text).length
      const key = `${para}:${q}`
      if (voices[at] === 'narrator') delete attribution[key]
      else attribution[key] = voices[at]
    }
  }
}
