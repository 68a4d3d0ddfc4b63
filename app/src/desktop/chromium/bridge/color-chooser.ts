import { clamp } from '../../../common/values.ts'
import { openPanel, tellChange } from './panel.ts'

const STYLE = `
  .panel { width: 220px; padding: 10px }
  .field { position: relative; height: 130px; border-radius: 5px; cursor: crosshair; touch-action: none }
  .spot { position: absolute; width: 12px; height: 12px; margin: -7px; border: 2px solid #fff; border-radius: 50%; box-shadow: 0 0 2px #000 }
  input { box-sizing: border-box; width: 100%; margin: 10px 0 0; font: inherit }
  .hue { appearance: none; height: 12px; border-radius: 6px; background: linear-gradient(to right, #f00, #ff0, #0f0, #0ff, #00f, #f0f, #f00) }`

/** Hue in degrees, the others from 0 to 1. */
type Hsv = [hue: number, saturation: number, value: number]

export function toHsv(hex: string): Hsv {
  const [r, g, b] = [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16) / 255)
  const most = Math.max(r, g, b)
  const span = most - Math.min(r, g, b)
  const turn = !span ? 0 : most === r ? (g - b) / span : most === g ? (b - r) / span + 2 : (r - g) / span + 4
  return [(turn * 60 + 360) % 360, most ? span / most : 0, most]
}

export function toHex([hue, saturation, value]: Hsv) {
  const part = (shift: number) => {
    const turn = (shift + hue / 60) % 6
    const level = value - value * saturation * Math.max(0, Math.min(turn, 4 - turn, 1))
    return Math.round(level * 255)
      .toString(16)
      .padStart(2, '0')
  }
  return `#${part(5)}${part(3)}${part(1)}`
}

/** The chooser of a colour field: the page hears of every step, and of the change once it closes. */
export function openColors(field: HTMLInputElement) {
  const before = field.value
  let color = toHsv(before)

  openPanel(
    field,
    STYLE,
    content => {
      const area = document.createElement('div')
      area.className = 'field'
      const spot = document.createElement('div')
      spot.className = 'spot'
      area.append(spot)
      const hue = Object.assign(document.createElement('input'), { type: 'range', max: '359', className: 'hue' })
      const hex = Object.assign(document.createElement('input'), { type: 'text', maxLength: 7, spellcheck: false })
      content.append(area, hue, hex)

      const show = () => {
        const [turn, saturation, value] = color
        area.style.background = `linear-gradient(to top, #000, transparent), linear-gradient(to right, #fff, hsl(${turn} 100% 50%))`
        spot.style.left = `${saturation * 100}%`
        spot.style.top = `${(1 - value) * 100}%`
        hue.value = String(turn)
        if (hex.matches(':focus') === false) hex.value = toHex(color)
      }
      const set = (next: Hsv) => {
        color = next
        field.value = toHex(color)
        tellChange(field, 'input')
        show()
      }
      const pick = (event: PointerEvent) => {
        const box = area.getBoundingClientRect()
        const share = (place: number, length: number) => clamp(place / length, 0, 1)
        set([color[0], share(event.clientX - box.x, box.width), 1 - share(event.clientY - box.y, box.height)])
      }
      area.onpointerdown = event => {
        area.setPointerCapture(event.pointerId)
        pick(event)
      }
      area.onpointermove = event => event.buttons && pick(event)
      hue.oninput = () => set([Number(hue.value), color[1], color[2]])
      hex.oninput = () => /^#[0-9a-f]{6}$/i.test(hex.value) && set(toHsv(hex.value))
      show()
    },
    () => field.value !== before && tellChange(field, 'change'),
  )
}
