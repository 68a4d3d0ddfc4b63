// What the director proposes, in words and as a change to the book. Only an action's type is vouched for: the rest is
// whatever the text AI wrote.

import { clamp, recordOf, stringOf } from '../../../../common/values.ts'
import type { DirectorAction } from '../../../ai/director-jobs.ts'
import type { CastPatch, LineStyle, SettingsPatch } from '../../../studio/types.ts'
import type { Book } from '../../frame/page-state.ts'

export type Change =
  | { to: 'cast'; key: string; patch: CastPatch }
  | { to: 'word'; written: string; spoken: string }
  | { to: 'settings'; settings: SettingsPatch }
  | { to: 'line'; lineId: string; style: LineStyle }
  | { to: 'recording' }

const LONGEST_STYLE = 200

const BETWEEN = new Map([
  ['line', 'sentences'],
  ['paragraph', 'paragraphs'],
  ['scene', 'scenes'],
])

const speedOf = (value: unknown) => clamp(Number(value) || 1, 0.8, 1.2)
const percentOf = (speed: number) => `${Math.round(100 * speed)}%`
const pauseOf = (seconds: unknown) => clamp(Number(seconds) || 0.3, 0.05, 4)

function styleOf({ style: given }: DirectorAction) {
  const { speed, pauseAfter } = recordOf(given)
  const style: LineStyle = {}
  if (Number(speed)) style.speed = speedOf(speed)
  if (Number(pauseAfter)) style.pauseAfter = clamp(Number(pauseAfter), 0, 3)
  return style
}

function lineWords(action: DirectorAction) {
  const { speed, pauseAfter } = styleOf(action)
  const parts = [speed && `speed ${percentOf(speed)}`, pauseAfter !== undefined && `${pauseAfter} s of quiet after it`]
  return `One sentence: ${parts.filter(Boolean).join(', ') || 'read another way'}`
}

/** Figures are given as they will be applied. */
export function describe(action: DirectorAction, { data, voiceLabels }: Pick<Book, 'data' | 'voiceLabels'>) {
  const said = (name: string) => stringOf(action[name])
  const name = data.cast.find(({ key }) => key === action.key)?.name ?? said('key')
  const voice = Object.hasOwn(voiceLabels, said('voice')) ? voiceLabels[said('voice')] : said('voice')
  const words: Record<DirectorAction['type'], string> = {
    castStyle: `${name}’s voice: “${said('style')}” (then ⋯ › Design their voice in Cast)`,
    castVoice: `${name} gets the voice ${voice}`,
    pronounce: `Say “${said('written')}” like “${said('spoken')}”`,
    speed: `Speed ${percentOf(speedOf(action.value))}`,
    pause: `Pause ${pauseOf(action.seconds)} s between ${BETWEEN.get(said('kind')) ?? said('kind')}`,
    lineStyle: lineWords(action),
    rerecord: 'Record the changed sentences again',
  }
  return words[action.type] ?? action.type
}

function lineChange(action: DirectorAction): Change | null {
  const style = styleOf(action)
  return Object.keys(style).length ? { to: 'line', lineId: stringOf(action.lineId), style } : null
}

const CHANGES: Record<DirectorAction['type'], (action: DirectorAction) => Change | null> = {
  castStyle: ({ key, style }) =>
    typeof style === 'string'
      ? { to: 'cast', key: stringOf(key), patch: { style: style.slice(0, LONGEST_STYLE) } }
      : null,
  castVoice: ({ key, voice }) =>
    stringOf(voice) ? { to: 'cast', key: stringOf(key), patch: { voice: stringOf(voice) } } : null,
  pronounce: ({ written, spoken }) =>
    stringOf(spoken) ? { to: 'word', written: stringOf(written), spoken: stringOf(spoken) } : null,
  speed: ({ value }) => ({ to: 'settings', settings: { speed: speedOf(value) } }),
  pause: ({ kind, seconds }) =>
    BETWEEN.has(stringOf(kind))
      ? { to: 'settings', settings: { pauses: { [stringOf(kind)]: pauseOf(seconds) } } }
      : null,
  lineStyle: lineChange,
  rerecord: () => ({ to: 'recording' }),
}

/** Null for an action that leaves out what it would need. */
export const changeOf = (action: DirectorAction) => CHANGES[action.type]?.(action) ?? null

/** The characters with a name of their own, those who speak most first. */
export const namesByLines = (cast: readonly { name: string; lines?: number }[]) =>
  cast
    .filter(({ name }) => !/^the /i.test(name))
    .sort((one, other) => (other.lines ?? 0) - (one.lines ?? 0))
    .map(({ name }) => name)
