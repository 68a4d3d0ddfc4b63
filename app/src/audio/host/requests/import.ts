// A book comes in, is prepared, and becomes an audiobook.

import { linkIn } from '../../../common/link-in.ts'
import { stringOf } from '../../../common/values.ts'
import type { Booted, Host } from '../types.ts'
import { type Group, longJobs, type Media, media, type Plain } from './forward.ts'
import { dressNewBook, nameAsOnCover } from './from-write.ts'

declare module '../table.ts' {
  interface AudioApi {
    /** The link that is meant by a text typed into a box for a book, else null. */
    'import.linkIn': (text: string) => string | null
    'import.draft': Plain<'importDraft'>
    /** Also stops a check for new chapters. */
    'import.cancel': () => true
    /** False when the reading window is not open. */
    'import.showReader': () => boolean
    'import.clean': Plain<'cleanDraft'>
    'import.chapterText': Plain<'draftChapterText'>
    'import.edit': Plain<'editDraft'>
    'import.drop': Plain<'dropDraft'>
    'import.create': Media<'createFromDraft'>
  }
}

export function importRequests(host: Host, booted: Booted) {
  const { studio, reading } = booted
  const { shown } = longJobs(host, booted)

  return {
    'import.linkIn': text => linkIn(stringOf(text)),
    'import.draft': source =>
      shown('import', null, async () => nameAsOnCover(host.ctx, studio, source, await studio.importDraft(source))),
    'import.cancel'() {
      studio.importCancelled = true
      reading.cancel()
      return true
    },
    'import.showReader': () => reading.show(),
    'import.clean': (draftId, rules) => studio.cleanDraft(draftId, rules),
    'import.chapterText': (draftId, i) => studio.draftChapterText(draftId, i),
    'import.edit': (draftId, edit) => studio.editDraft(draftId, edit),
    'import.drop': draftId => studio.dropDraft(draftId),
    async 'import.create'(draftId, options) {
      const { id } = await studio.createFromDraft(draftId, options)
      await dressNewBook(host.ctx, studio, studio.project(id))
      return media(studio.summary(id))
    },
  } satisfies Group
}
