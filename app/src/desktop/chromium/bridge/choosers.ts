import { afterPage } from './after-page.ts'
import { openCalendar } from './calendar.ts'
import { openColors } from './color-chooser.ts'
import { openOptions } from './option-list.ts'

/** The part of a date field, at its end, that opens the calendar. */
const CALENDAR_WIDTH = 28

const isList = (element: unknown): element is HTMLSelectElement =>
  element instanceof HTMLSelectElement && !element.multiple && element.size <= 1 && !element.disabled
const isInput = (element: unknown, type: string): element is HTMLInputElement =>
  element instanceof HTMLInputElement && element.type === type && !element.disabled && !element.readOnly

const opensList = ({ key, altKey }: KeyboardEvent) =>
  key === ' ' || key === 'Enter' || key === 'F4' || (altKey && (key === 'ArrowDown' || key === 'ArrowUp'))

/** Opens the suite's own lists and choosers wherever the engine would open one of its own. */
export function replaceChoosers() {
  // A page that calls the event off wants no list.
  afterPage('mousedown', event => {
    const [target] = event.composedPath()
    const list = target instanceof HTMLOptionElement ? target.closest('select') : target
    if (event.defaultPrevented || event.button !== 0 || !isList(list)) return
    event.preventDefault()
    list.focus()
    openOptions(list)
  })
  afterPage('click', event => {
    const [target] = event.composedPath()
    if (event.defaultPrevented) return
    if (isInput(target, 'color')) {
      event.preventDefault()
      openColors(target)
    }
    if (isInput(target, 'date') && event.offsetX > target.clientWidth - CALENDAR_WIDTH) {
      event.preventDefault()
      openCalendar(target)
    }
  })
  afterPage('keydown', event => {
    const [target] = event.composedPath()
    if (event.defaultPrevented || !opensList(event)) return
    if (isList(target) && event.key !== 'Enter') {
      event.preventDefault()
      openOptions(target)
    }
    if (isInput(target, 'date') && event.key !== 'Enter') {
      event.preventDefault()
      openCalendar(target)
    }
  })
}
