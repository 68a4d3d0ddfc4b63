import { h } from './elements.ts'

export interface SliderRange {
  min: number
  max: number
  step: number
  /** The read-out; left out, there is none. */
  says?: (value: number) => string
}

export const asPercent = (share: number) => `${Math.round(share * 100)}%`

/** A named range with its read-out; `moved` hears every movement. `show` sets it without a word to `moved`. */
export function slider(label: string, range: SliderRange, value: number, moved: (value: number) => void) {
  const { min, max, step, says } = range
  const readOut = h('span.slider-says', { 'aria-hidden': 'true' })
  const input = h('input', { type: 'range', min, max, step, 'aria-label': label })

  function show(now: number) {
    input.valueAsNumber = now
    input.style.setProperty('--filled', `${(100 * (input.valueAsNumber - min)) / (max - min)}%`)
    if (!says) return
    readOut.textContent = says(now)
    input.setAttribute('aria-valuetext', says(now))
  }

  input.addEventListener('input', () => {
    show(input.valueAsNumber)
    moved(input.valueAsNumber)
  })
  show(value)
  return Object.assign(h('label.slider', h('span', label), input, readOut), { show })
}
