// The roads for the commands that walk them on a suite whose AI is set up already.

import assert from 'node:assert/strict'
import { type SuiteOptions, type WholeSuite, wholeSuite } from '../person.ts'
import { audiobookRoad } from './audiobook.ts'
import { backupRoad } from './backup.ts'
import { bookRoad } from './book.ts'
import { mangaRoad } from './manga.ts'
import { publishRoad } from './publish.ts'
import { type Walk, walkOn } from './walk.ts'

export async function readySuite(options: SuiteOptions = {}) {
  const prefs = { routes: { manga: 'local' } }
  const suite = await wholeSuite({ signedIn: true, models: true, voices: true, prefs, ...options })
  suite.world.steerVoices({ tones: true })
  await suite.ask('ai.choose', 'write', 'local')
  await suite.window.reload()
  return suite
}

async function onNewComputer(work: (walk: Walk) => Promise<void>) {
  const suite = await wholeSuite({ signedIn: true })
  await work(walkOn(suite)).finally(suite.end)
}

/** Another person's sign-in clears how the AI runs, though the models stay: a next turn needs it chosen again. */
async function chooseAiAgain({ ask }: WholeSuite) {
  for (const workspace of ['write', 'manga'] as const)
    assert.deepEqual(await ask('ai.choose', workspace, 'local'), { ok: true })
}

/** The same without a backup of their own, for those who make one beside them. */
export const WORK = {
  audiobook: audiobookRoad,
  manga: mangaRoad,
  book: async (walk: Walk) => publishRoad(walk, await bookRoad(walk)),
}

/** Each can begin on a new profile. The book's goes on to the desk and the backup, which need what it made. */
export const ROADS = {
  audiobook: audiobookRoad,
  manga: mangaRoad,
  async book(walk: Walk) {
    await WORK.book(walk)
    await backupRoad(walk, onNewComputer)
    await chooseAiAgain(walk.suite)
  },
}
