// What the groups of the section have in common.

import { type Child, h } from '../../kit/elements.ts'
import { row } from '../../kit/rows.ts'
import type { Desk } from '../desk.ts'

/** One of a `div.rows`: a file, what it is for, and what saves it. */
export function fileRow(name: string, about: Child, ...actions: Child[]) {
  const line = row(name, h('small.pub-note', about), actions)
  line.classList.add('pub-print-file')
  return line
}

/** For a way out of the section: what was typed is saved first. */
export const afterSaving = (desk: Desk, leave: () => unknown) => async () => {
  await desk.flush()
  if (desk.alive) leave()
}
