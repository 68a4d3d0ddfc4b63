import { KEPT } from '../../../common/records/record-lengths.ts'
import { h, iconBtn } from '../../kit/elements.ts'
import { redraw } from '../../kit/redraw.ts'

export interface ChipsOptions {
  placeholder?: string
  /** The spoken name of the box. */
  label?: string
  /** The most characters of one entry, and the most entries. */
  each?: number
  max?: number
  put(list: string[]): unknown
}

const BETWEEN = /[,;，；、،؛\r\n]/

/** The list with the pieces of a text that are new to it. */
export function withPieces(list: readonly string[], text: string, each: number, max: number) {
  const longer = [...list]
  for (const piece of text.split(BETWEEN)) {
    const entry = piece.trim().replace(/\s+/g, ' ').slice(0, each)
    const isNew = !longer.some(one => one.toLowerCase() === entry.toLowerCase())
    if (entry && isNew && longer.length < max) longer.push(entry)
  }
  return longer
}

/** A short list as chips, with a box to add to it. `list` gives it as it is now. */
export function chips(list: () => readonly string[], options: ChipsOptions) {
  const {
    placeholder = 'Add one, then press Enter',
    label = 'Add',
    each = KEPT.keyword,
    max = Number.POSITIVE_INFINITY,
  } = options
  const entries = h('span.pub-chip-list')
  const input = h('input', { placeholder, 'aria-label': label, maxlength: each, onkeydown, onpaste, onblur: addTyped })

  const remove = (entry: string) => change(list().filter(one => one !== entry))
  const chip = (entry: string) =>
    h(
      'span.pub-chip',
      entry,
      iconBtn('x', 'Remove', () => remove(entry), { 'aria-label': `Remove ${entry}` }),
    )

  function repaint() {
    const hadFocus = element.contains(document.activeElement)
    redraw(entries, () => list().map(chip))
    input.hidden = list().length >= max
    if (hadFocus) (input.hidden ? entries.querySelector<HTMLElement>(':scope > :last-child button') : input)?.focus()
  }
  function change(next: string[]) {
    options.put(next)
    repaint()
  }
  const add = (text: string) => change(withPieces(list(), text, each, max))

  function addTyped() {
    const typed = input.value
    input.value = ''
    if (typed.trim()) add(typed)
  }
  function onkeydown(event: KeyboardEvent) {
    if (event.isComposing) return
    if (event.key === 'Backspace' && !input.value && list().length) change(list().slice(0, -1))
    // The last one that fits waits for Enter: the box goes with it, and a space typed next would press its cross.
    if (event.key !== 'Enter' && !(BETWEEN.test(event.key) && list().length < max - 1)) return
    event.preventDefault()
    addTyped()
  }
  function onpaste(event: ClipboardEvent) {
    const text = event.clipboardData?.getData('text') ?? ''
    if (!BETWEEN.test(text)) return
    event.preventDefault()
    add(text)
  }

  const onclick = ({ target }: MouseEvent) => target === element && input.focus()
  const element: HTMLDivElement = h('div.pub-chips', { onclick }, entries, input)
  repaint()
  return Object.assign(element, { add, repaint })
}
