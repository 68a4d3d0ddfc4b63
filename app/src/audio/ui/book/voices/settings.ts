// What the voice tabs read of an engine, and save in a book.

import type { SettingsPatch } from '../../../studio/types.ts'
import { A } from '../../kit/lib.ts'
import { readPrefs } from '../../voices/new-books.ts'
import { roleVoices } from './role-voices.ts'

/** None without an engine, and when they can't be read. */
export async function voicesOf(engine: string | null) {
  if (!engine) return []
  const voices = await A.call('voice.list', engine).catch(() => [])
  A.state.voiceCache.set(engine, voices)
  return voices
}

/** The voices for new books where this is their engine, and the engine's own for every other role. */
export async function defaultsFor(engine: string) {
  const [prefs, voices] = await Promise.all([readPrefs(), voicesOf(engine)])
  return roleVoices(engine, voices, prefs.engine === engine ? prefs.defaultVoices : null)
}

/** Answers the book; null after a failure, which is shown. */
export async function saveSettings(pid: string, settings: SettingsPatch) {
  const book = await A.try('project.update', pid, { settings })
  A.project.set(book)
  return book
}

/** It becomes the engine of new books too. */
export async function saveEngine(pid: string, engine: string) {
  const book = await saveSettings(pid, { engine, voices: await defaultsFor(engine) })
  if (book) A.voiceChanged()
  return book
}
