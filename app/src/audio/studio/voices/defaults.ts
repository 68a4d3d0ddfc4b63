import type { Role, VoiceRow } from '../types.ts'
import DEFAULT_VOICES from './default-voices.json'

export const ROLES = ['narrator', 'male', 'female', 'neutral', 'elder', 'child'] as const satisfies Role[]

const DEFAULTS = new Map<string, Record<Role, string>>(Object.entries(DEFAULT_VOICES))

/** Null for the services whose voices are the account's own. */
export function defaultVoiceFor(engineId: unknown, role: unknown) {
  const id = String(engineId)
  const known = ROLES.find(each => each === role)
  return (known && DEFAULTS.get(id.startsWith('qwen') ? 'qwen' : id)?.[known]) ?? null
}

/** The roles' voices among those of an account, which nobody can know before. The men are not the narrator where two are. */
export function voicesAmong(voices: readonly VoiceRow[]): Partial<Record<Role, string>> {
  const those = (gender: string) => voices.flatMap(voice => (voice.gender === gender ? voice.id : []))
  const any = voices.at(0)?.id
  const [man = any, otherMan = man] = those('male')
  const [woman = any] = those('female')
  return { narrator: man, male: otherMan, elder: man, female: woman, neutral: woman, child: woman }
}

export const SOLO_PASSAGE =
  'The rain had not stopped for three days. Eleanor stood at the window, watching the river climb its banks, and wondered whether the bridge would hold until morning.'

/** What a voice card plays: each line in the voice of its role. */
export const SAMPLE_PASSAGES: Record<'solo' | 'duet' | 'cast', readonly (readonly [Role, string])[]> = {
  solo: [['narrator', SOLO_PASSAGE]],
  duet: [
    ['narrator', 'The lantern flickered as they reached the end of the tunnel.'],
    ['male', '“We should turn back,” said Tom. “Nobody knows we came down here.”'],
    ['female', '“That’s exactly why we keep going,” Mara whispered. “Listen. Do you hear the water?”'],
    ['narrator', 'He listened, and after a long moment, he did.'],
  ],
  cast: [
    ['narrator', 'The innkeeper slammed a tankard on the bar.'],
    ['elder', '“No more rooms,” he grumbled. “Not tonight, not for anyone.”'],
    ['female', '“We can pay,” the captain said evenly, setting down a heavy purse.'],
    ['child', '“Is that a real sword?” asked the boy by the fire.'],
    ['male', '“Real enough,” said the stranger, and smiled.'],
  ],
}
