// The slider of a play bar, for pointer and keys.

import { clamp } from '../../../common/values.ts'
import { h } from '../../../shell/kit/elements.ts'
import { fmtTime } from '../kit/format.ts'
import { setWords } from './prose.ts'

const STEPS = new Map([
  ['ArrowLeft', -5],
  ['ArrowRight', 5],
  ['PageDown', -30],
  ['PageUp', 30],
])

/** A place so many seconds on, short of the very end. */
export const skipped = (place: number, by: number, length: number) => clamp(place + by, 0, length - 0.1)

function placeByKey(key: string, place: number, length: number) {
  if (key === 'Home') return 0
  if (key === 'End') return Math.max(0, length - 0.5)
  const by = STEPS.get(key)
  return by ? skipped(place, by, length) : null
}

/** Nobody hears so many seconds between two looks; the shortest step by keys is longer. */
const MOST_HEARD = 4

const percent = (share: number) => `${(100 * clamp(share, 0, 1)).toFixed(2)}%`

/** `moved` gets seconds. It does nothing while the length shown is 0. */
export function scrubber(moved: (place: number) => unknown) {
  const played = h('i.scrub-played')
  const marks = h('div.scrub-marks')
  const tip = h('span.scrub-tip', { hidden: true })
  const slider = h(
    'div.scrub',
    { role: 'slider', tabindex: 0, 'aria-label': 'Place in the chapter', 'aria-valuemin': 0 },
    h('div.scrub-track', marks, played),
    tip,
  )
  let shown = { place: 0, length: 0 }
  let dragging = false

  /** While it `plays`, a screen reader would say each second of the slider that has the focus, over the narrator. */
  function show(place: number, length: number, plays = false) {
    const heard = place - shown.place
    const isHeard = plays && length === shown.length && heard >= 0 && heard < MOST_HEARD
    shown = { place, length }
    if (dragging) return
    played.style.width = percent(length && place / length)
    if (isHeard && slider === document.activeElement) return
    const says = `${fmtTime(place)} of ${fmtTime(length)}`
    const off = String(!length)
    if (slider.ariaValueText === says && slider.ariaDisabled === off) return
    slider.ariaValueText = says
    slider.ariaValueNow = String(Math.round(place))
    slider.ariaValueMax = String(Math.round(length))
    slider.ariaDisabled = off
  }

  function shareAt({ clientX }: PointerEvent) {
    const { left, width } = slider.getBoundingClientRect()
    return clamp((clientX - left) / width, 0, 1)
  }

  function follow(event: PointerEvent) {
    if (!shown.length) return
    const share = shareAt(event)
    tip.hidden = false
    tip.style.left = percent(share)
    setWords(tip, fmtTime(share * shown.length))
    if (dragging) played.style.width = percent(share)
  }

  function endDrag() {
    dragging = false
    tip.hidden = true
    show(shown.place, shown.length)
  }

  slider.addEventListener('pointermove', follow)
  slider.addEventListener('pointerleave', () => (tip.hidden = !dragging))
  slider.addEventListener('pointercancel', endDrag)
  slider.addEventListener('pointerdown', event => {
    if (event.button !== 0 || !shown.length) return
    dragging = true
    slider.setPointerCapture(event.pointerId)
    follow(event)
  })
  slider.addEventListener('pointerup', event => {
    if (!dragging) return
    endDrag()
    if (shown.length) moved(shareAt(event) * shown.length)
  })
  slider.addEventListener('keydown', event => {
    const place = shown.length ? placeByKey(event.key, shown.place, shown.length) : null
    if (place === null || event.ctrlKey || event.metaKey || event.altKey) return
    event.preventDefault()
    event.stopPropagation()
    moved(place)
  })
  show(0, 0)

  return {
    element: slider,
    show,
    /** Each is a share of the length. */
    mark: (shares: readonly number[]) =>
      marks.replaceChildren(...shares.map(share => h('i', { style: { left: percent(share) } }))),
  }
}
