/*
 * Gathers what is to be said of an element besides its role and name into one record of
 * attributes, which the reader puts into the element's node. What HTML knows comes first, then the
 * page's own aria attributes, then description, language and direction. Nothing is kept between
 * calls.
 */
import { isTextInput } from '../selection.ts'
import { hintOf } from './names.ts'

/** What a page itself may say of an element's state. `modal` would speak for the whole window: see the reader. */
const TOLD =
  `atomic autocomplete busy checked colcount colindex colspan current disabled expanded haspopup invalid keyshortcuts
  level live multiline multiselectable orientation posinset pressed readonly relevant required roledescription rowcount
  rowindex rowspan selected setsize sort valuemax valuemin valuenow valuetext`.split(/\s+/)

/** Letters of what a state says. */
const MOST = 2000

/** As attributes of the element that stands for it in the window. */
export function statesOf(element: Element, role: string, name: string): Record<string, string> {
  const states: Record<string, string> = {}
  const say = (state: string, value: unknown) => {
    states[`aria-${state}`] = String(value).slice(0, MOST)
  }
  if (role === 'heading') say('level', /^H[1-6]$/.test(element.tagName) ? element.tagName[1] : 2)
  // Also matches a field that is disabled only by the fieldset around it.
  if (element.matches(':disabled')) say('disabled', true)
  if (element instanceof HTMLInputElement) {
    const { type, checked, indeterminate, min, max, value } = element
    if (type === 'checkbox' || type === 'radio') say('checked', indeterminate ? 'mixed' : checked)
    if (type === 'range' || type === 'number') {
      if (value) say('valuenow', value)
      // A range without bounds runs from 0 to 100, as in HTML; a number field without them has
      // none to tell.
      if (min || type === 'range') say('valuemin', min || 0)
      if (max || type === 'range') say('valuemax', max || 100)
    }
  }
  // The position is -1 while the progress is indeterminate, so no value is told then.
  if (element instanceof HTMLProgressElement && element.position >= 0) {
    say('valuenow', element.value)
    say('valuemax', element.max)
  }
  if (element instanceof HTMLMeterElement) {
    say('valuenow', element.value)
    say('valuemin', element.min)
    say('valuemax', element.max)
  }
  if (element instanceof HTMLOptionElement) say('selected', element.selected)
  if (element.tagName === 'SUMMARY') say('expanded', element.parentElement?.hasAttribute('open') === true)
  if (element.matches(':required')) say('required', true)
  if (isTextInput(element) && element.readOnly) say('readonly', true)
  // Has to follow the HTML states, as the same key is overwritten: an H2 with aria-level="4" ends
  // at level 4. An empty attribute leaves what HTML said.
  for (const state of TOLD) {
    const value = element.getAttribute(`aria-${state}`)
    if (value) say(state, value)
  }
  const hint = hintOf(element, name)
  if (hint) say('description', hint)
  const { lang, dir } = element as HTMLElement
  if (lang) states.lang = lang
  if (dir === 'rtl' || dir === 'ltr') states.dir = dir
  else if (role === 'textbox' && getComputedStyle(element).direction === 'rtl') states.dir = 'rtl'
  return states
}
