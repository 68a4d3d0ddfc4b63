// The draft that Prepare shows. Every change is the studio's, and is answered with the whole draft.

import type { DraftEdit, PrepareView } from '../../studio/types.ts'
import { A } from '../kit/lib.ts'

export type DraftChapter = PrepareView['chapters'][number]

/** After these, a chapter's place may name another one. */
const RENUMBERING = new Set<DraftEdit['type']>(['remove', 'merge', 'split'])

/** `draw` runs when the last change under way has ended, also after a refusal: what was ticked ahead of it goes back. */
export function holdDraft(first: PrepareView, page: HTMLElement, draw: () => void) {
  let underWay = 0
  let renumbering = false

  async function change(request: Promise<PrepareView>) {
    underWay++
    const view = await request.catch(error => (page.isConnected ? A.showFailure(error) : null))
    underWay--
    if (view) draft.view = view
    return view !== null
  }

  const drawOnceSettled = () => underWay === 0 && page.isConnected && draw()

  const draft = {
    view: first,
    /** The ids of the clean-up rules that apply. */
    rules: (): string[] => draft.view.rules ?? draft.view.allRules.map(({ id }) => id),

    /** False when nothing was changed. */
    async edit(edit: DraftEdit) {
      // It would reach whichever chapter moves into that place.
      if (renumbering) return false
      renumbering = RENUMBERING.has(edit.type)
      const mine = renumbering
      const changed = await change(A.call('import.edit', first.draftId, edit))
      if (mine) renumbering = false
      drawOnceSettled()
      return changed
    },

    async clean(rules: string[]) {
      await change(A.call('import.clean', first.draftId, rules))
      drawOnceSettled()
    },

    /** A failure is harmless: both are sent again with the book. */
    name: (names: { title?: string; author?: string }) =>
      A.call('import.edit', first.draftId, { type: 'meta', ...names }).catch(() => null),
  }
  return draft
}

export type Draft = ReturnType<typeof holdDraft>
