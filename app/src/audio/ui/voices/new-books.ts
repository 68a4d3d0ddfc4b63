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

let saving: Promise<unknown> = Promise.resolve()

/**
 * The other roles stay; '' gives the role back to the app's choice. False, and nothing is saved, when new books use
 * another engine, which could not record with the voice: a set-up may have ended while the list was open.
 */
export function setDefaultVoice(engine: string, role: string, voice: string) {
  async function save() {
    const prefs = await readPrefs()
    if (prefs.engine !== engine) return false
    const roles = Object.entries({ ...prefs.defaultVoices, [role]: voice }).filter(([, id]) => id)
    const saved = await A.call('app.prefs', { defaultVoices: Object.fromEntries(roles) })
    A.state.info.prefs = saved
    return true
  }
  // Each choice builds on the one before.
  const saved = saving.then(save, save)
  saving = saved
  return saved
}
