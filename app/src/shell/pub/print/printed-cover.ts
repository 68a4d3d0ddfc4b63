// "The printed cover": the preview of back, spine and front, the choices that shape it, and saving it at full size.

import { isEnglish } from '../../../common/language/book-phrases.ts'
import { KEPT } from '../../../common/records/record-lengths.ts'
import { add, btn, h } from '../../kit/elements.ts'
import { redraw } from '../../kit/redraw.ts'
import { note } from '../../kit/rows.ts'
import { type Segment, segments } from '../../kit/segments.ts'
import { QF_WRAP } from '../../mockups/wrap.ts'
import type { WrapGeometry } from '../../mockups/wrap-sheet.ts'
import type { BookRecord, Desk } from '../desk.ts'
import { busyButton } from '../kit/busy-button.ts'
import { draft } from '../kit/draft.ts'
import { field, group, row, toggle } from '../kit/fields.ts'
import { barcodeNote } from './barcode-note.ts'
import { forThePrinter, sideToCheck } from './opening-side.ts'
import { priceNote } from './price-note.ts'
import { saveWrap, type WrapFile } from './printed-cover-save.ts'
import { frontFor, frontSize, isbnOf, type PrintedBook, specOf } from './printed-cover-spec.ts'

type Choices = BookRecord['wrap']
type Change = (choices: Partial<Choices>) => void

const PREVIEW_DOTS = 860
const REDRAW_AFTER_MS = 140

const GROUNDS: Segment<Choices['bg']>[] = [
  { id: 'art', label: 'The cover’s picture, softened' },
  { id: 'colour', label: 'A plain colour' },
]

function preview(desk: Desk, book: PrintedBook) {
  const canvas = h('canvas.pub-wrap', { role: 'img', 'aria-label': 'The printed cover: back, spine and front' })
  const fit = h('small.pub-note', { role: 'status' })
  const switcher = btn('sm', null, 'Hide the guides', switchGuides)
  let guides = true
  let held: { size: string; front: ReturnType<typeof frontFor> } | undefined
  let turn = 0

  function switchGuides() {
    guides = !guides
    switcher.replaceChildren(h('span', guides ? 'Hide the guides' : 'Show the guides'))
    draw()
  }

  async function heldFront(geo: WrapGeometry, k: number) {
    const { w, h } = frontSize(geo, k)
    const size = `${w}x${h} within ${geo.safe}`
    if (held?.size !== size) held = { size, front: frontFor(book.coverId, geo, k) }
    const asked = held
    const front = await asked.front
    // One that failed is tried again with the next drawing.
    if (!front && held === asked) held = undefined
    return front
  }

  async function draw() {
    if (!book.alive()) return
    const mine = ++turn
    const geo = book.geo()
    const k = Math.min(1, PREVIEW_DOTS / geo.px.w)
    canvas.style.aspectRatio = `${geo.px.w} / ${geo.px.h}`
    const front = await heldFront(geo, k)
    const spec = await specOf(desk.rec, geo, k, front)
    if (mine !== turn || !book.alive() || !canvas.isConnected) return
    const { fits, pt } = QF_WRAP.draw(canvas, { ...spec, guides })
    const words = fits
      ? `The words on the back are set at ${pt} point.`
      : 'The words on the back are too long to fit above the barcode. Shorten them.'
    // Written only when it changes, or it would be read aloud after every pause in typing.
    if (fit.textContent !== words) fit.textContent = words
    fit.classList.toggle('problem', !fits)
  }

  return { element: h('div.pub-wrap-preview', canvas, h('div.pub-wrap-under', switcher, fit)), draw }
}

function backWords(desk: Desk, change: Change) {
  const described = !!desk.rec.blurb
  const put = (text: string) => box.setValue(text)
  const drafting = draft(desk, { kind: 'back', text: put })
  const start = () => put(desk.rec.blurb)
  const box = field(desk, 'The words on the back', '', {
    area: true,
    rows: 7,
    max: KEPT.backWords,
    keeps: KEPT.backWords,
    placeholder: described
      ? 'Your description is used as it is. Write here to say it differently on the back: about 120 words reads best.'
      : 'About 120 words: a hook, who the story follows, and a reason to open the book.',
    tool: [drafting.button, described && btn('sm quiet', null, 'Start from my description', start)],
    get: () => desk.rec.wrap.back,
    put: (back: string) => change({ back }),
  })
  return [box, drafting.box]
}

/** The pickers are never drawn again: that would close the system's chooser while a colour is moved in it. */
function colours(desk: Desk, change: Change) {
  const picker = (name: string, chosen: (colour: string) => Partial<Choices>) => {
    const input: HTMLInputElement = h('input', {
      type: 'color',
      'aria-label': name,
      oninput: () => choose(chosen(input.value)),
    })
    return input
  }
  const grounds = h('div')
  const ground = picker('The colour of the back and spine', colour => ({ colour, bg: 'colour' }))
  const words = picker('The colour of the words', ink => ({ ink }))
  const reset = btn('sm quiet', null, 'Reset', () => {
    words.focus()
    choose({ colour: '', ink: '', bg: 'art' })
  })

  function show() {
    const { bg, colour, ink } = desk.rec.wrap
    redraw(grounds, () => segments('What is behind the words on the back', GROUNDS, bg, bg => choose({ bg })))
    ground.value = colour || '#1b1b1a'
    words.value = ink || '#ffffff'
    reset.hidden = !colour && !ink
  }
  function choose(choices: Partial<Choices>) {
    change(choices)
    show()
  }

  show()
  return h(
    'div.pub-wrap-colours',
    h('div.pub-wrap-choice', h('span', 'Behind the words'), grounds),
    h('label.pub-wrap-choice', h('span', 'Colour'), ground),
    h('label.pub-wrap-choice', h('span', 'Words'), words),
    reset,
  )
}

function extras(desk: Desk, change: Change, aboutBarcode: HTMLElement, aboutPrice: HTMLElement) {
  const choice = (key: 'bio' | 'spine' | 'barcode', label: string, under: string | HTMLElement) =>
    toggle(label, under, desk.rec.wrap[key], on => change({ [key]: on }))
  const price = field(desk, 'Price beside the barcode', '', {
    placeholder: 'Optional: $14.99',
    keeps: KEPT.backPrice,
    spell: false,
    tool: aboutPrice,
    get: () => desk.rec.wrap.price,
    put: (price: string) => change({ price }),
  })
  return [
    choice('bio', 'About the author, under the words', 'Your bio from Details, in smaller type.'),
    choice(
      'spine',
      'Title and author on the spine',
      isEnglish(desk.rec.language)
        ? 'Read from top to bottom, as English-language books are.'
        : 'Read from top to bottom.',
    ),
    choice('barcode', 'A white box for the barcode', aboutBarcode),
    row(price),
  ]
}

function saving(desk: Desk, book: PrintedBook, aboutSide: HTMLElement) {
  function saver(classes: string | null, label: string, file: WrapFile) {
    const button = busyButton(classes, 'download', label, () => saveWrap(desk, book, file, button))
    return button
  }
  const about =
    'A PDF at 300 dots to the inch, the size worked out above. In colours for screens (RGB), which Amazon KDP takes; a printer that asks for CMYK converts it or tells you.'
  return h(
    'div.pub-wrap-save',
    h('div', h('b', 'Save the cover'), h('p.pub-note', about), aboutSide),
    h('div.pub-buttons', saver('primary', 'Save as PDF', 'pdf'), saver(null, 'PNG', 'png')),
  )
}

/**
 * The section shows `element`, calls `paintWrap` once, `turned` when it opens from the other side, `drawSoon` when
 * the printed book changes, and `stop` at its end.
 */
export function printedCover(desk: Desk, book: PrintedBook) {
  const element = group(
    'The printed cover',
    'Back, spine and front as one piece, the way a printer wants it. The red line is where it is cut, the blue lines are where it folds, and words stay inside the green lines.',
  )
  const picture = preview(desk, book)
  const aboutBarcode = h('span')
  const aboutPrice = h('span.pub-count.over', { role: 'status' })
  const [toCheck, aboutSide] = [h('div'), h('div')]
  let timer: ReturnType<typeof setTimeout> | undefined

  const stop = () => clearTimeout(timer)
  function draw() {
    // The other binding has another ISBN and another price.
    aboutBarcode.textContent = barcodeNote(desk.rec, !!isbnOf(desk.rec))
    aboutPrice.textContent = priceNote(desk.rec)
    picture.draw()
  }
  function drawSoon() {
    stop()
    timer = setTimeout(draw, REDRAW_AFTER_MS)
  }
  const change: Change = choices => {
    desk.set({ wrap: choices })
    drawSoon()
  }

  /** Around what is being typed and drafted, which stays. */
  function turned() {
    for (const [place, said] of [
      [toCheck, sideToCheck(desk)],
      [aboutSide, forThePrinter(book.geo().rtl)],
    ] as const) {
      place.replaceChildren(said || '')
      place.hidden = !said
    }
    draw()
  }

  function paintWrap() {
    add(element, [
      !book.coverId && note('warn', 'Make the front cover first: the back and the spine are built around it.'),
      toCheck,
      picture.element,
      backWords(desk, change),
      colours(desk, change),
      extras(desk, change, aboutBarcode, aboutPrice),
      saving(desk, book, aboutSide),
    ])
    turned()
  }

  return { element, paintWrap, turned, drawSoon, stop }
}
