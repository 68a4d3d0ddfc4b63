// What the person chose for the backup, and when a run is due. The folder is the computer's: it goes on being kept up to
// date whoever signs in. The words of books are an account's, and go only where that account's own person wants them.

import { recordOf, stringOf } from '../../common/values.ts'
import type { Prefs } from '../core/prefs.ts'
import type { BackupSettings, Every } from './types.ts'

const HOUR = 3_600_000

/** A little short of a day and a week, so that somebody who works at the same hour each time is never passed over. */
const PERIODS: Record<Every, number> = { off: Number.POSITIVE_INFINITY, daily: 20 * HOUR, weekly: 156 * HOUR }

const isEvery = (value: unknown): value is Every => typeof value === 'string' && Object.hasOwn(PERIODS, value)

/** Accounts are named by their fingerprints. */
interface Owners {
  /** Who chose the folder; '' for whoever has been here since. */
  chosenBy: string
  /** What others said about the words of their own books. */
  words: Record<string, unknown>
}

const me = (prefs: Prefs) => prefs.get('accountId')

function ownersIn(prefs: Prefs): Owners {
  const { chosenBy, words } = prefs.get('backup')
  return { chosenBy: stringOf(chosenBy), words: recordOf(words) }
}

const isOthers = (prefs: Prefs, { chosenBy }: Owners) => chosenBy !== '' && chosenBy !== me(prefs)

export function settingsIn(prefs: Prefs): BackupSettings {
  const { folder, every, last, missed, audio, books, lacksWords, lacksAudio } = prefs.get('backup')
  const owners = ownersIn(prefs)
  const said = isOthers(prefs, owners) ? owners.words[me(prefs)] : books !== false
  return {
    folder: stringOf(folder),
    every: isEvery(every) ? every : 'off',
    last: typeof last === 'number' ? last : 0,
    missed: typeof missed === 'number' ? missed : 0,
    audio: audio !== false,
    books: said === true,
    lacksWords: lacksWords === true,
    lacksAudio: lacksAudio === true,
    asksWords: said === undefined,
  }
}

/** `asksWords` follows from what was said. */
export function keepSettings(prefs: Prefs, { books, ...patch }: Partial<Omit<BackupSettings, 'asksWords'>>) {
  const { asksWords: _, books: __, ...now } = settingsIn(prefs)
  const stored = { ...prefs.get('backup'), ...now, ...patch }
  const owners = ownersIn(prefs)
  const said = isOthers(prefs, owners) ? { words: { ...owners.words, [me(prefs)]: books } } : { books }
  if (books !== undefined) Object.assign(stored, said)
  prefs.set({ backup: stored })
}

/** Who chooses a folder answers for the words of their own books alone. */
export function keepFolder(prefs: Prefs, folder: string) {
  const { books, asksWords } = settingsIn(prefs)
  keepSettings(prefs, { folder, last: 0, missed: 0, lacksWords: false, lacksAudio: false })
  const own = { chosenBy: me(prefs), words: {}, books: asksWords || books }
  prefs.set({ backup: { ...prefs.get('backup'), ...own } })
}

/** Before somebody else signs in: a folder whose chooser was never noted is that of whoever was here. */
export function noteChooser(prefs: Prefs) {
  if (!ownersIn(prefs).chosenBy) prefs.set({ backup: { ...prefs.get('backup'), chosenBy: me(prefs) } })
}

/** As much of a page's patch as it may change: a folder comes only from the person's own choice in the dialog. */
export const allowedChanges = ({ every, audio, books, folder }: Record<string, unknown>): Partial<BackupSettings> => ({
  ...(isEvery(every) && { every }),
  ...(typeof audio === 'boolean' && { audio }),
  ...(typeof books === 'boolean' && { books }),
  ...(folder === '' && { folder, every: 'off' }),
})

/** A last run in the future was made while the clock was ahead. */
export const isDue = ({ folder, every, last }: BackupSettings) =>
  !!folder && Math.abs(Date.now() - last) > PERIODS[every]
