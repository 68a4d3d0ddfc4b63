// `manga.json`: the workspace's settings on this computer.

import { statSync } from 'node:fs'
import { join } from 'node:path'
import { recordOf, stringOf } from '../../common/values.ts'
import type { App, PlaceName } from '../../desktop/types.ts'
import type { ChangeOfPerson } from '../../main/core/set-aside.ts'
import { settingsFile } from '../../main/core/settings-file.ts'

const KEPT = 'manga-folders'

export function isFolder(path: string) {
  try {
    return statSync(path).isDirectory()
  } catch {
    return false
  }
}

/** One of the person's folders; where the system names none, the usual one in the home folder. */
export function systemFolder(app: App, place: Extract<PlaceName, 'documents' | 'downloads'>) {
  try {
    return app.getPath(place)
  } catch {
    return join(app.getPath('home'), place === 'documents' ? 'Documents' : 'Downloads')
  }
}

export function mangaSettings(app: App, folder: string) {
  const file = settingsFile(folder, 'manga.json', 'manga')
  const stored = file.read()
  const values = {
    /** Where a manga file was last opened or saved. */
    mangaDir: stringOf(stored.mangaDir),
    /** Chosen by the person when the usual folder could not be written. */
    exportDir: stringOf(stored.exportDir),
    lastStudio: typeof stored.lastStudio === 'string' ? stored.lastStudio : 'manga',
    /** The studio keeps a comic on this computer of which the account lacks something. */
    unsavedComic: stored.unsavedComic === true,
    /** When each setting that is kept with the account last changed. */
    stamps: recordOf(stored.stamps),
  }

  function save(change: Partial<typeof values> = {}) {
    file.write(Object.assign(values, change))
  }

  return {
    values,
    save,
    noteUnsaved(unsavedComic: boolean) {
      if (unsavedComic !== values.unsavedComic) save({ unsavedComic })
    },
    /** The folders are where one person keeps their comics, and the times are those of one account's settings. */
    async changePerson({ last, leave, take }: ChangeOfPerson) {
      const { mangaDir, exportDir } = values
      await leave(last, KEPT, { mangaDir, exportDir })
      const kept = await take(KEPT)
      const folders = { mangaDir: stringOf(kept.mangaDir), exportDir: stringOf(kept.exportDir) }
      save({ ...folders, lastStudio: 'manga', unsavedComic: false, stamps: {} })
    },
    /** Where the Open and Save windows for manga files start. */
    mangaFolder: () => (isFolder(values.mangaDir) ? values.mangaDir : systemFolder(app, 'documents')),
  }
}

export type MangaSettings = ReturnType<typeof mangaSettings>
