// Edge's voices speak one language each, but for a few: an English one says German words as if they were English. Pure,
// for the studio and the page.

import type { Role } from '../studio/types.ts'

const MANY = 'Multilingual'

export const MULTILINGUAL: Readonly<Record<Role, string>> = {
  narrator: 'edge:en-US-AndrewMultilingualNeural',
  male: 'edge:de-DE-FlorianMultilingualNeural',
  female: 'edge:en-US-AvaMultilingualNeural',
  neutral: 'edge:en-US-EmmaMultilingualNeural',
  elder: 'edge:fr-FR-RemyMultilingualNeural',
  child: 'edge:en-US-EmmaMultilingualNeural',
}

/** Whether a voice is one for books in this language. Those of other engines are taken to be. */
export const speaks = (voice: string, language = 'en') =>
  !voice.startsWith('edge:') || voice.includes(MANY) || voice.slice('edge:'.length).startsWith(language.slice(0, 2))

/** Changes, in the given voices, those that will not do for a book in this language. */
export function speakIn<Voices extends Partial<Record<Role, string | null>>>(voices: Voices, language?: string) {
  for (const [role, fallback] of Object.entries(MULTILINGUAL) as [Role, string][]) {
    const voice = voices[role]
    if (voice && !speaks(voice, language)) voices[role] = fallback as Voices[Role]
  }
  return voices
}
