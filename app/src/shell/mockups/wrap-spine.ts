// The spine's words, read from top to bottom: the cover's own lettering, or plain type. The letters' tops point to the
// front: on an Arabic or Hebrew book, which has it on the left, they are turned the other way. Chinese and Japanese stand
// upright, letter under letter.

import { directionOf } from '../../common/language/every-script.ts'
import { apart } from './mockup-paint.ts'
import { inDots, type Sheet, spineRoom } from './wrap-sheet.ts'

/** The author's size, as a share of the title's. */
const AUTHOR = 0.82

function setType({ pen, spec, inch, ink, serif, sans }: Sheet, length: number, largest: number, rtl: boolean) {
  const { title = '', author = '' } = spec
  const end = 0.5 * inch
  function lengthAt(size: number) {
    pen.font = `600 ${size}px ${serif}`
    return pen.measureText(title).width + (author ? 1.6 * size + AUTHOR * pen.measureText(author).width : 0)
  }
  let size = largest
  while (size > 0.05 * inch && lengthAt(size) > length - 2 * end) size *= 0.94

  // What is too long at the smallest size is narrowed, each in its share.
  const room = length - 2 * end - (author ? 1.6 * size : 0)
  const share = Math.min(1, room / (lengthAt(size) - (author ? 1.6 * size : 0)))
  const write = (text: string, font: string, textAlign: CanvasTextAlign, x: number) => {
    Object.assign(pen, { font, fillStyle: ink, textAlign, textBaseline: 'middle', direction: directionOf(text) })
    pen.fillText(text, x, 0.04 * size, Math.max(1, share * pen.measureText(text).width))
  }
  const [first, last] = rtl ? (['right', 'left'] as const) : (['left', 'right'] as const)
  const at = { left: end, right: length - end }
  write(title, `600 ${size}px ${serif}`, first, at[first])
  write(author, `500 ${AUTHOR * size}px ${sans}`, last, at[last])
}

/** Other marks, such as a long vowel's, are turned where words run down. */
const UPRIGHT = /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}・\s]+$/u
const STEP = 1.08

/** From the top of the spine, whose middle is at 0. */
function setUpright({ pen, spec, inch, ink, serif, sans }: Sheet, length: number, largest: number) {
  const [title, author] = [spec.title, spec.author].map(text => Array.from((text ?? '').trim()))
  const end = 0.5 * inch
  const steps = STEP * (title.length + AUTHOR * author.length) + (title.length && author.length ? 1.6 : 0)
  const size = Math.min(largest, (length - 2 * end) / steps)
  const write = (letters: string[], font: string, step: number, from: number) => {
    Object.assign(pen, { font, fillStyle: ink, textAlign: 'center', textBaseline: 'middle', direction: 'ltr' })
    for (const [n, letter] of letters.entries()) pen.fillText(letter, 0, from + (n + 0.5) * step)
  }
  const small = AUTHOR * size
  write(title, `600 ${size}px ${serif}`, STEP * size, end)
  write(author, `500 ${small}px ${sans}`, STEP * small, length - end - STEP * small * author.length)
}

/** Answers whether the spine carries anything. */
export function drawSpine(sheet: Sheet) {
  const { pen, spec, geo, inch } = sheet
  const room = spineRoom(geo)
  if (spec.spineOn === false || !geo.spineText || room <= 0) return false
  const lettering = spec.spineArt?.width ? spec.spineArt : null
  if (!lettering && (room < 0.06 || !(spec.title || spec.author))) return false

  const box = inDots(geo.spineBox, inch)
  if (UPRIGHT.test(`${spec.title ?? ''}${spec.author ?? ''}`)) {
    apart(pen, () => {
      pen.translate(box.x + box.w / 2, box.y)
      setUpright(sheet, box.h, Math.min(room, 0.34) * inch)
    })
    return true
  }
  const rtl = geo.rtl && !lettering && directionOf(spec.title || spec.author || '') === 'rtl'
  apart(pen, () => {
    pen.translate(box.x + box.w / 2, rtl ? box.y + box.h : box.y)
    pen.rotate(rtl ? -Math.PI / 2 : Math.PI / 2)
    if (lettering) pen.drawImage(lettering, 0, (-room * inch) / 2, box.h, room * inch)
    else setType(sheet, box.h, Math.min(room, 0.34) * inch, rtl)
  })
  return true
}
