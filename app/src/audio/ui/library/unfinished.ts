// Books that were being prepared and are neither made nor cancelled: whoever only went to another place, or had the page
// loaded anew, finds their work again in the Library.

import { listOf, stringOf } from '../../../common/values.ts'
import { h } from '../../../shell/kit/elements.ts'
import { saveOnClose } from '../../../shell/kit/own-page.ts'
import { readStored, store } from '../../../shell/kit/stored.ts'
import type { PrepareView } from '../../studio/types.ts'
import { A } from '../kit/lib.ts'

export interface Begun {
  draftId: string
  page: HTMLElement
  title(): string
  carryOn(): void
  /** Sends what is typed. The studio drops a draft that nobody has used for hours when the next book comes in. */
  keep(): Promise<unknown>
}

export const begun = new Set<Begun>()

export const leftUnfinished = () => [...begun].filter(({ page }) => !page.isConnected)

export function keepUnfinished() {
  for (const { keep } of begun) keep()
}

/** The studio keeps its drafts while the suite runs; this page may be loaded again meanwhile. */
const KEPT = 'preparing'
let unread = listOf(readStored(KEPT)).map(stringOf)
saveOnClose(() => {
  store(KEPT, [...unread, ...[...begun].map(({ draftId }) => draftId)])
  return Promise.all([...begun].map(({ keep }) => keep()))
})

/** What was begun before this page was loaded; `prepare` shows it again. */
export async function findUnfinished(prepare: (view: PrepareView) => void) {
  const kept = unread
  unread = []
  const read = (draftId: string) => A.call('import.edit', draftId, { type: 'meta' }).catch(() => null)
  const views = await Promise.all(kept.map(read))
  for (const view of views) {
    if (!view) continue
    const found: Begun = {
      draftId: view.draftId,
      page: h('main'),
      title: () => view.title,
      carryOn() {
        begun.delete(found)
        prepare(view)
      },
      keep: () => read(view.draftId),
    }
    begun.add(found)
  }
}
