// Which voice of an engine each role gets when a book changes to it.

import { isOfOtherEngine } from '../../../book/project/own-voice.ts'
import type { Role, VoiceRow } from '../../../studio/types.ts'
import { ROLES } from '../roles.ts'

export type RoleVoices = Partial<Record<Role, string | null>>

const WANTED: Record<Role, { starter: string; gender: string }> = {
  narrator: { starter: 'starter:everett', gender: 'male' },
  male: { starter: 'starter:taylorson', gender: 'male' },
  female: { starter: 'starter:celeste', gender: 'female' },
  neutral: { starter: 'starter:celeste', gender: 'female' },
  elder: { starter: 'starter:everett', gender: 'male' },
  child: { starter: 'starter:celeste', gender: 'female' },
}

function listedFor(role: Role, voices: readonly VoiceRow[]) {
  const { starter, gender } = WANTED[role]
  const alike = voices.filter(voice => voice.gender === gender)
  const best = voices.find(({ id }) => id === starter) ?? alike.find(({ recommended }) => recommended)
  return (best ?? alike.at(0) ?? voices.at(0))?.id ?? null
}

/** Names every role: one left out would keep a voice of the old engine, which the new one can't record with. */
export function roleVoices(engine: string, voices: readonly VoiceRow[], preferred?: RoleVoices | null): RoleVoices {
  const voiceOf = (role: Role) => {
    const own = preferred?.[role]
    return own && !isOfOtherEngine(own, engine) ? own : listedFor(role, voices)
  }
  return Object.fromEntries(ROLES.map(({ role }) => [role, voiceOf(role)]))
}
