import { reachable } from '../../../common/pages/reachable.ts'

/** Gives the focus to the first element that Tab reaches, or to the last one. */
export function enter(back: boolean) {
  const all = reachable([...document.querySelectorAll('dialog:modal')].at(-1) ?? document)
  all.at(back ? -1 : 0)?.focus({ focusVisible: true })
}
