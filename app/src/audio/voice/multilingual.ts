// Microsoft's voices, those of Edge and of Azure, speak one language each, but for a few: an English one says German words
// as if they were English. Pure, for the studio and the page.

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

/** An Azure account lists those that are English first of all. */
const OF_AZURE: Readonly<Record<Role, string>> = {
  narrator: 'azure:en-US-AndrewMultilingualNeural',
  male: 'azure:en-US-BrianMultilingualNeural',
  female: 'azure:en-US-AvaMultilingualNeural',
  neutral: 'azure:en-US-EmmaMultilingualNeural',
  elder: 'azure:en-US-SteffanMultilingualNeural',
  child: 'azure:en-US-EmmaMultilingualNeural',
}

const ONE_LANGUAGE = new RegExp(`^(?:edge|azure):(?!.*${MANY})`)

/** Whether a voice is one for books in this language. Those of other engines are taken to be. */
export const speaks = (voice: string, language = 'en') =>
  !ONE_LANGUAGE.test(voice) || voice.slice(voice.indexOf(':') + 1).startsWith(`${language.slice(0, 2)}-`)

/** Changes, in the given voices, those that will not do for a book in this language. */
export function speakIn<Voices extends Partial<Record<Role, string | null>>>(voices: Voices, language?: string) {
  for (const role of Object.keys(MULTILINGUAL) as Role[]) {
    const voice = voices[role]
    if (voice && !speaks(voice, language))
      voices[role] = (voice.startsWith('azure:') ? OF_AZURE : MULTILINGUAL)[role] as Voices[Role]
  }
  return voices
}
