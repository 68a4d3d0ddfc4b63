// The foot of a printed cover's back: the publisher, and the price beside the barcode.

import { directionOf } from '../../common/language/every-script.ts'
import { apart, lines } from './mockup-paint.ts'
import { inDots, type Sheet } from './wrap-sheet.ts'

const PUBLISHER = 8
const PRICE = 9

/** Works out where they stand: the price at the box, the publisher at the far edge. The words above keep clear of `top`. */
export function footOf({ pen, spec, geo, inch, ink, sans }: Sheet, left: number, width: number) {
  const boxed = spec.barcode !== false
  const price = (boxed && spec.price) || ''
  const publisher = spec.publisher ?? ''
  const box = inDots(geo.barcode, inch)
  const [start, end] = [left, left + width]
  const atBox = geo.rtl ? box.x + box.w + 0.12 * inch : box.x - 0.12 * inch
  const room = boxed ? (geo.rtl ? end - atBox : atBox - start) : width
  const fontOf = (points: number) => `500 ${(points / 72) * inch}px ${sans}`

  pen.font = fontOf(PRICE)
  const priceWidth = Math.min(room, pen.measureText(price).width)
  const priceLine = box.y + box.h - 0.04 * inch
  pen.font = fontOf(PUBLISHER)
  const shares = pen.measureText(publisher).width + (price ? priceWidth + 0.15 * inch : 0) <= room
  const said = lines(pen, publisher, room)
  const step = ((1.3 * PUBLISHER) / 72) * inch
  const last = price && !shares ? priceLine - 1.3 * step : (geo.back.y + geo.back.h - geo.safe - 0.08) * inch
  const first = last - (said.length - 1) * step

  const [far, near] = geo.rtl ? (['right', 'left'] as const) : (['left', 'right'] as const)

  function draw() {
    apart(pen, () => {
      Object.assign(pen, { font: fontOf(PUBLISHER), fillStyle: ink, globalAlpha: 0.85, textAlign: far })
      pen.direction = directionOf(publisher)
      for (const [at, line] of said.entries()) pen.fillText(line, geo.rtl ? end : start, first + at * step, room)
    })
    if (!price) return
    apart(pen, () => {
      Object.assign(pen, { font: fontOf(PRICE), fillStyle: ink, textAlign: near, direction: directionOf(price) })
      pen.fillText(price, atBox, priceLine, room)
    })
  }

  return { top: said.length ? first - step : Infinity, draw }
}
