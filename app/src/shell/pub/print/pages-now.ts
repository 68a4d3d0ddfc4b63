// The spine is as wide as the pages are many, and a book that was changed since they were counted has others.

import { QF } from '../../lib.ts'
import type { Desk } from '../desk.ts'
import { withStop } from '../kit/files.ts'
import { settingOf } from './interiors.ts'
import { withPages } from './print-words.ts'

const whichNumber = (pages: number, now: number) =>
  QF.sheet<number>({
    title: 'How many pages has the printed book?',
    text: `The spine is made for ${pages}, but the pages that are made here are ${now} now. A printer turns away a cover whose spine is the wrong width.`,
    buttons: [
      { label: `Keep ${pages}`, value: pages },
      { label: 'Cancel' },
      { label: `Use ${now}`, kind: 'primary', value: now },
    ],
  })

/** Before a printed cover is saved: false when it can't be, or the person calls it off. */
export async function pagesHold(desk: Desk, button: HTMLElement, changed: () => void) {
  const setting = settingOf(desk.rec)
  const answer = await withStop(desk, button, QF.call('pub.pages', desk.rec.id, { look: true }))
  if (answer && 'cancelled' in answer) return false
  // A book that can't be read just now has the number that it had.
  if (!answer?.ok) return true
  if (settingOf(desk.rec) !== setting) {
    QF.toast('The pages were changed while they were counted. Save the cover again.')
    return false
  }
  const { pages: now } = answer
  const { pages, counted, spineIn } = desk.rec.print
  const holds = now === pages || now === counted || counted === 0
  const right = holds ? pages : counted === pages ? now : await whichNumber(pages, now)
  if (!right) return false
  if (right !== pages || now !== counted) desk.set({ print: { ...withPages(right, desk.rec.print), counted: now } })
  if (right === pages) return true
  changed()
  if (!spineIn) return true
  QF.toast(
    `The spine’s width that you typed was for ${pages} pages. Type your printer’s for ${right}, then save the cover.`,
    {
      ms: 12_000,
    },
  )
  return false
}
