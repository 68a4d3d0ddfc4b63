import { asHeard } from '../speech/as-heard.ts'
import { type Replacer, spoken } from '../speech/normalize.ts'
import { takesDirection, takesNotes, takesSpeed } from './heard-by.ts'
import { ownVoice } from './own-voice.ts'
import { sha } from './project-files.ts'
import type { CastMember, Line, LineStatus, LineStyle, ProjectRecord, Settings, Take, VoiceGroup } from './records.ts'

/** What a line sounds like; what can be heard of a change gives another fingerprint. */
export interface LineSpec {
  spoken: string
  voice: string | null
  speed: number
  style: LineStyle
  fp: string
}

const GROUPS: readonly VoiceGroup[] = ['male', 'female', 'neutral', 'child', 'elder']

/** Spreads texts over `n` places, each always to the same one. */
export function hashIndex(text: string, n: number) {
  let hash = 0
  for (const character of text) hash = (hash * 31 + character.charCodeAt(0)) % 2 ** 32
  return hash % n
}

export const castMember = (book: ProjectRecord, key: string): CastMember | null =>
  book.cast.find(member => member.key === key) ?? null

/** The voice id that reads a line's voice key. */
export function voiceFor({ settings, cast }: ProjectRecord, key: string) {
  const { voices, mode } = settings
  const member = key === 'narrator' || mode !== 'cast' ? undefined : cast.find(each => each.key === key)
  if (!member) return voices.narrator
  const own = ownVoice(member, settings.engine)
  if (own) return own
  const group = GROUPS.find(each => each === (member.defaultGroup || member.gender))
  if (group && voices[group]) return voices[group]
  if (member.minor && voices.extras.length) return voices.extras[hashIndex(key, voices.extras.length)]
  return voices.narrator
}

interface Heard {
  spoken: string
  voice: string | null
  speed: number
  instruct?: string
  seedShift?: number
}

export function fingerprint(
  { engine, toneRead }: Settings,
  { spoken, voice, speed, instruct = '', seedShift = 0 }: Heard,
) {
  const parts = [spoken, voice ?? '', engine ?? '', speed.toFixed(2), instruct, Math.trunc(seedShift)]
  if (toneRead && takesNotes(engine)) parts.push(toneRead)
  return sha(parts.join('|'))
}

/** Only what the engine hears of the speed and the style counts. */
export const heardPrint = (settings: Settings, { spoken, voice, speed, style }: Omit<LineSpec, 'fp'>) =>
  fingerprint(settings, {
    spoken,
    voice,
    speed: takesSpeed(settings.engine) ? speed : 1,
    instruct: takesDirection(settings.engine) ? style.instruct : '',
    seedShift: style.seedShift,
  })

export function lineSpec(
  book: ProjectRecord,
  line: Line,
  said: string,
  voice: string | null = voiceFor(book, line.voice),
): LineSpec {
  const { settings } = book
  const member = line.voice === 'narrator' ? null : castMember(book, line.voice)
  const style = { ...(member?.style && { instruct: member.style }), ...line.style }
  const speed = (style.speed ?? 1) * (member?.speed || 1) * (settings.speed || 1)
  const fp = heardPrint(settings, { spoken: asHeard(said), voice, speed, style })
  return { spoken: said, voice, speed, style, fp }
}

export const saidOf = (line: Line, respell: Replacer, lang: string) =>
  spoken(line.textOverride || line.text, { respell, lang })

export const chosenTake = (line: Line): Take | undefined => line.takes[line.take]

const isDoubted = (take: Take) => !!take.mark || (!!take.flag?.length && !take.okayed)

export function statusOf(line: Line): LineStatus {
  const take = chosenTake(line)
  if (!take) return 'new'
  if (take.fp !== line.fp) return 'stale'
  return isDoubted(take) ? 'flagged' : 'ok'
}

/** Of those that may be taken: the latest that fits and is not doubted, the latest that fits, or the latest. */
export function bestTake(line: Line, fp: string | undefined, mayTake: (take: Take) => boolean) {
  const able = line.takes.filter(mayTake)
  const fits = able.filter(take => take.fp === fp)
  return fits.findLast(take => !isDoubted(take)) ?? fits.at(-1) ?? able.at(-1)
}

/**
 * Goes back to an earlier take when the line is to sound as it did then: a voice, a speed or a pronunciation that was
 * changed and changed back costs no recording. A locked take stays.
 */
export function chooseFitting(line: Line, fp: string) {
  const chosen = chosenTake(line)
  if (!chosen || line.locked || chosen.fp === fp) return
  const earlier = bestTake(line, fp, take => take.fp === fp && !take.mute)
  if (earlier) line.take = line.takes.indexOf(earlier)
}

/** Whether another take of the line sounds the same and is no worse. */
export function isSpare(line: Line, take: Take) {
  return line.takes.some(other => other !== take && other.fp === take.fp && (isDoubted(take) || !isDoubted(other)))
}
