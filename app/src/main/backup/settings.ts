// What the person chose for the backup, and when a run is due.

import { stringOf } from '../../common/values.ts'
import type { Prefs } from '../core/prefs.ts'
import type { BackupSettings, Every } from './types.ts'

const HOUR = 3_600_000

/** A little short of a day and a week, so that somebody who works at the same hour each time is never passed over. */
const PERIODS: Record<Every, number> = { off: Number.POSITIVE_INFINITY, daily: 20 * HOUR, weekly: 156 * HOUR }

const isEvery = (value: unknown): value is Every => typeof value === 'string' && Object.hasOwn(PERIODS, value)

export function settingsIn(prefs: Prefs): BackupSettings {
  const { folder, every, last, audio, books, lacksWords } = prefs.get('backup')
  return {
    folder: stringOf(folder),
    every: isEvery(every) ? every : 'off',
    last: typeof last === 'number' ? last : 0,
    audio: audio !== false,
    books: books !== false,
    lacksWords: lacksWords === true,
  }
}

export function keepSettings(prefs: Prefs, patch: Partial<BackupSettings>) {
  prefs.set({ backup: { ...prefs.get('backup'), ...settingsIn(prefs), ...patch } })
}

/** As much of a page's patch as it may change: a folder comes only from the person's own choice in the dialog. */
export const allowedChanges = ({ every, audio, books, folder }: Record<string, unknown>): Partial<BackupSettings> => ({
  ...(isEvery(every) && { every }),
  ...(typeof audio === 'boolean' && { audio }),
  ...(typeof books === 'boolean' && { books }),
  ...(folder === '' && { folder, every: 'off' }),
})

export const isDue = ({ folder, every, last }: BackupSettings) => !!folder && Date.now() - last > PERIODS[every]
