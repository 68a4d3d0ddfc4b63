// The engine and the narrator that new audiobooks start with.

import { A } from '../kit/lib.ts'

/** By engine: the narrator that was picked for it while another one was in use. */
export const pending = new Map<string, string>()

/** Read afresh before they are built on: a book's change of engine changes them too. */
export async function readPrefs() {
  A.state.info = await A.call('app.info').catch(() => A.state.info)
  return A.state.info.prefs
}

/** Drops every default voice that was set before. */
export async function choose(engine: string, narrator?: string) {
  await A.call('app.prefs', { engine, defaultVoices: narrator ? { narrator } : {} })
  A.state.info = await A.call('app.info')
}

/** Of the engine in use; the other roles stay. */
export async function setNarrator(narrator: string) {
  await A.call('app.prefs', { defaultVoices: { ...A.state.info.prefs.defaultVoices, narrator } })
  await readPrefs()
}
