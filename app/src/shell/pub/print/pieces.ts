// What the groups of the section have in common.

import { btn, type Child, h, icon } from '../../kit/elements.ts'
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

interface Working {
  icon: string
  label: string
  busyLabel?: string
  title: string
}

/** Takes no press while its work runs. It is never `disabled`, which would drop the focus. */
export function workButton({ icon: iconName, label, busyLabel = label, title }: Working, work: () => Promise<unknown>) {
  const button = btn(null, iconName, label, press, { title })

  function showBusy(busy: boolean) {
    button.ariaBusy = button.ariaDisabled = busy ? 'true' : null
    button.replaceChildren(busy ? icon('loader-circle', 'spin') : icon(iconName), h('span', busy ? busyLabel : label))
  }
  async function press() {
    if (button.ariaBusy) return
    showBusy(true)
    await work().finally(() => showBusy(false))
  }

  return button
}
