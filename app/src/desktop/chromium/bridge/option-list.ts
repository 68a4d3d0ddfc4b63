/*
 * Draws a select field's options as rows in a panel and lets the pointer or the keyboard choose
 * one. `at` holds the marked index and moves freely, while the field's own `selectedIndex` stays
 * as it was until `choose` writes it. Closing runs the callback given to `openPanel`, which clears
 * `panel`, drops the key listener and tells the tree that nothing is marked.
 */
import { clamp } from '../../../common/values.ts'
import type { WorldGlobals } from './messages.ts'
import { openPanel, type Panel, tellChange } from './panel.ts'

const STYLE = `
  .option { padding: 5px 22px 5px 10px; border-radius: 5px; white-space: pre; min-height: 1.2em }
  .group { padding: 7px 10px 3px; font-size: 0.85em; opacity: 0.7 }
  .inner { padding-left: 20px }
  .now::after { content: '✓'; float: right; margin-right: -14px }`

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1, PageDown: 10, PageUp: -10 }

let panel: Panel | null = null

/** The list of a select field. */
export function openOptions(select: HTMLSelectElement) {
  // A second call while a list is open only closes it, so the same press can open and shut the
  // list.
  if (panel) return panel.close()
  const { options } = select
  const rows = new Map<number, HTMLElement>()
  let at = select.selectedIndex
  const isOff = (index: number) => {
    const { disabled, parentElement } = options[index]
    return disabled || (parentElement instanceof HTMLOptGroupElement && parentElement.disabled)
  }

  const tell = (option: number | null) => (globalThis as unknown as WorldGlobals).desktopTree?.mark(select, option)

  function mark(index: number) {
    rows.get(at)?.classList.remove('at')
    at = index
    rows.get(at)?.classList.add('at')
    tell(at)
  }

  function choose() {
    // Compared before the write below, so choosing the option that is already selected closes the
    // list without any events. Setting `selectedIndex` from a script fires none, hence
    // `tellChange`, which runs once the panel is gone.
    const changed = at !== select.selectedIndex && at >= 0 && !isOff(at)
    if (changed) select.selectedIndex = at
    panel?.close()
    if (changed) tellChange(select, 'input', 'change')
  }

  const leave = new AbortController()
  panel = openPanel(
    select,
    STYLE,
    content => {
      let group: Element | null = null
      for (const option of options) {
        const parent = option.parentElement instanceof HTMLOptGroupElement ? option.parentElement : null
        if (parent && parent !== group) {
          const heading = document.createElement('div')
          heading.className = 'group'
          heading.textContent = parent.label
          content.append(heading)
        }
        // Also set for options outside a group, to null, so that the next grouped option gets its
        // heading.
        group = parent
        if (option.hidden) continue
        const { index } = option
        const row = document.createElement('div')
        row.className = `option${parent ? ' inner' : ''}${isOff(index) ? ' off' : ''}${index === at ? ' now' : ''}`
        row.textContent = option.label
        row.onmousemove = () => !isOff(index) && mark(index)
        row.onmouseup = () => !isOff(index) && choose()
        rows.set(index, row)
        content.append(row)
      }
      // The field keeps the focus.
      content.onmousedown = event => event.preventDefault()
    },
    () => {
      panel = null
      leave.abort()
      tell(null)
    },
  )
  mark(at)
  rows.get(at)?.scrollIntoView({ block: 'nearest' })

  // Indices that the keys may reach, in list order; hidden options have no row and so drop out
  // too.
  const usable = [...rows.keys()].filter(index => !isOff(index))
  let typed = ''
  let typedAt = 0

  function find(letter: string) {
    // Letters at most a second apart build one word: "n", then "e" 300 ms later, looks for "ne";
    // after a longer pause "e" starts afresh.
    typed = Date.now() - typedAt > 1000 ? letter : typed + letter
    typedAt = Date.now()
    const words = typed.toLocaleLowerCase()
    return usable.find(index => options[index].label.trim().toLocaleLowerCase().startsWith(words))
  }

  // `openPanel` added its capturing listener earlier and stops Escape there, so that key doesn't
  // get this far.
  addEventListener(
    'keydown',
    event => {
      const { key } = event
      // Not prevented, so the focus still moves on to the next field.
      if (key === 'Tab') return choose()
      event.preventDefault()
      event.stopImmediatePropagation()
      if (key === 'Enter' || (key === ' ' && Date.now() - typedAt > 1000)) return choose()
      // Is -1 when the marked option can't be used; ArrowDown then gives 0, the first usable one.
      // With five usable options, PageDown from place 3 aims at 13 and is held at 4.
      const place = usable.indexOf(at)
      const next =
        key in STEPS
          ? usable[clamp(place + STEPS[key], 0, usable.length - 1)]
          : key === 'Home'
            ? usable[0]
            : key === 'End'
              ? usable.at(-1)
              : key.length === 1
                ? find(key)
                : undefined
      if (next === undefined) return
      mark(next)
      rows.get(next)?.scrollIntoView({ block: 'nearest' })
    },
    { capture: true, signal: leave.signal },
  )
}
