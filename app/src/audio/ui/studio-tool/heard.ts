// Proof-listening: what was played through in the Studio goes to the book, and shows in the legend.

import { heardQueue } from '../listen/heard.ts'
import { refreshBook } from './book.ts'
import { stillOpen } from './tool-state.ts'

const HEARD_MS = 8000

export const heard = heardQueue(HEARD_MS, (sent, { listened, marked, changed }) => {
  const open = stillOpen(sent)
  if (!open) return
  Object.assign(open.chapter.stats, { listened, marked })
  for (const { id, take } of open.chapter.lines) if (take && sent.ids.has(id)) take.listened ??= Date.now()
  open.screen.drawHeading()
  if (changed) refreshBook(sent.pid)
})
