// Which voice of an engine each role gets when a book changes to it.

import { isOfOtherEngine } from '../../../book/project/own-voice.ts'
import type { Role, VoiceRow } from '../../../studio/types.ts'
import { defaultVoiceFor } from '../../../studio/voices/defaults.ts'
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

/** The best first: the suite's starter voice, the one that a new book would get, then those of the role's gender. */
function suitedTo(role: Role, engine: string, voices: readonly VoiceRow[]) {
  const { starter, gender } = WANTED[role]
  const named = (wanted: string | null) => voices.filter(({ id }) => id === wanted)
  const alike = voices.filter(voice => voice.gender === gender)
  const recommended = alike.filter(voice => voice.recommended)
  return [...named(starter), ...named(defaultVoiceFor(engine, role)), ...recommended, ...alike].map(({ id }) => id)
}

/** Names every role: one left out would keep a voice of the old engine, which the new one can't record with. */
export function roleVoices(engine: string, voices: readonly VoiceRow[], preferred?: RoleVoices | null): RoleVoices {
  function voiceOf(role: Role): string | null {
    const own = preferred?.[role]
    if (own && !isOfOtherEngine(own, engine)) return own
    const suited = suitedTo(role, engine, voices)
    // In the narrator's voice, a man's words could not be told from the story.
    const apart = role === 'male' && suited.find(id => id !== voiceOf('narrator'))
    return apart || suited.at(0) || voices.at(0)?.id || null
  }
  return Object.fromEntries(ROLES.map(({ role }) => [role, voiceOf(role)]))
}
