import type { ProjectRecord } from './records.ts'

/** Whom a book's files name as the narrator while the person has typed none. `label` is that of the narrator's voice. */
export function aiCredit(label: string, { settings, cast }: Pick<ProjectRecord, 'settings' | 'cast'>) {
  const name = label
    .split(' · ')[0]
    .replace(/\([^()]*\)$/, '')
    .trim()
  if (!name) return 'AI Voice'
  const hasCast = settings.mode === 'cast' && cast.some(({ voice, lines }) => voice || lines)
  return hasCast ? `${name} and cast (AI Voices)` : `${name} (AI Voice)`
}
