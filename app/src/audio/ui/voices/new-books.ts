// The engine and the narrator that new audiobooks start with.

import { A } from '../kit/lib.ts'
import { isUnderWay } from './set-ups.ts'

/** By engine: the narrator that was picked for it while another one was in use. */
export const pending = new Map<string, string>()

/** Read afresh before they are built on: a book's change of engine changes them too. */
export async function readPrefs() {
  A.state.info = await A.call('app.info').catch(() => A.state.info)
  return A.state.info.prefs
}

/** What the person asked for last holds, also when the set-up of what they asked for before ends later. */
let [asked, granted] = [0, 0]
export const newWish = () => ++asked
const grant = (wish: number) => {
  granted = wish
}

// Chosen in the suite's AI set-up. Where nothing could speak, the end of a set-up chooses its engine in the same way.
A.on('prefs', ({ engine }) => engine !== A.state.info.prefs.engine && !isUnderWay(engine) && grant(newWish()))

/** Drops every default voice that was set before. False, and nothing changes, when something else was chosen since. */
export async function choose(engine: string, narrator?: string, wish = newWish()) {
  if (wish < granted) return false
  grant(wish)
  await A.call('app.prefs', { engine, defaultVoices: narrator ? { narrator } : {} })
  A.state.info = await A.call('app.info')
  return true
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
    grant(newWish())
    const saved = await A.call('app.prefs', { defaultVoices: Object.fromEntries(roles) })
    A.state.info.prefs = saved
    return true
  }
  // Each choice builds on the one before.
  const saved = saving.then(save, save)
  saving = saved
  return saved
}
