// Shows title art in the page. A design's lettering is composed, shaped and written as SVG, turned into a picture once,
// and from then on drawn over whatever artwork the cover has.

import { coverSize } from './cover-sizes.ts'
import { drawPicture, drawScrim, forgetPainted, paintAhead, svgPicture } from './letter-canvas.ts'
import { type AskShapes, letterShapes } from './letter-shapes.ts'
import { languageOf, sureLanguageOf } from './little-words.ts'
import { lacksTitle, missingNotes, otherFaceNotes } from './missing-letters.ts'
import { type Built, type Composition, type Design, type Format, QFTitleArt, type Words } from './title-art/index.ts'

export interface CoverWords extends Words {
  /** A cover size; the e-book's when missing. */
  size?: string
  /** In pixels, where the cover has another shape than its size. */
  page?: { w: number; h: number }
}

export interface RenderOptions {
  /** The artwork as a data address: the SVG then holds the whole cover. */
  art?: string
  /** Draw the shading into the SVG. */
  scrim?: boolean
  W?: number
  H?: number
}

export interface Lettering extends Built {
  comp: Composition
  W: number
  H: number
  /** What the legibility check said, and letters that the typeface lacks. */
  notes: string[]
  /** False when letters are missing because they couldn't be shaped this time: ask again before the picture is kept. */
  complete: boolean
  /** The title is meant to show, and its typeface has not one of its letters. */
  untitled: boolean
}

export interface Prepared extends Lettering {
  img: HTMLImageElement
}

/** Where a part lies on the canvas, in the form that the editor uses for both kinds of lettering. */
export interface PlacedBlock {
  block: { id: string; role: string; rotate: 0 }
  x0: number
  y0: number
  x1: number
  y1: number
  cx: number
  cy: number
}

const MAX_READY = 24
const MAX_LAST = 40
/** After a failed attempt, in ms, before drawing starts another. */
const PAUSE = 3000
/** Pictures of lettering are large and quickly made again: so long after the last one, outside the editor, they go. */
const KEPT_MS = 30_000

/** Stores as the newest and drops the oldest beyond `most`. */
function keep<Value>(cache: Map<string, Value>, key: string, value: Value, most: number) {
  cache.set(key, value)
  if (cache.size > most) cache.delete(cache.keys().next().value!)
}

export const fmtOf = (size: unknown): Format => (size === 'square' ? 'square' : 'book')

/** What the book is about counts as far as it tells the language. */
const wordsKey = (words: Words) =>
  [words.title, words.subtitle, words.author, words.tagline, words.series, words.narrator, words.genre]
    .concat(languageOf(words), sureLanguageOf(words))
    .map(text => String(text ?? ''))
    .join('\u0001')

// The reading is part of it: new artwork under the same choices has its own colours and shading.
const keyFor = (words: CoverWords, { id, knobs, ops, layer, scrim, scrimAuto, an }: Design) =>
  JSON.stringify([
    id,
    knobs,
    ops,
    layer,
    scrim,
    scrimAuto !== false,
    an,
    wordsKey(words),
    words.size || 'ebook',
    words.page,
  ])

export function vectorLettering(ask: AskShapes) {
  const shapesFor = letterShapes(ask)
  const ready = new Map<string, Prepared>()
  const pending = new Map<string, Promise<Prepared>>()
  const lastOf = new Map<string, Prepared>()
  /** Keys that a drawing waits for. */
  const awaited = new Set<string>()
  const paused = new Map<string, number>()
  let listener: (() => void) | null = null
  let rest: ReturnType<typeof setTimeout> | undefined

  function forgetSoon() {
    clearTimeout(rest)
    rest = setTimeout(() => {
      if (listener || pending.size) return
      ready.clear()
      lastOf.clear()
      forgetPainted()
    }, KEPT_MS)
  }

  async function render(
    words: CoverWords,
    design: Design,
    size?: string,
    { art, scrim, W: wide, H: high }: RenderOptions = {},
  ): Promise<Lettering> {
    const { w, h } = coverSize(size)
    const [W, H] = [wide ?? w, high ?? h]
    const comp = QFTitleArt.compose(design, words, null, fmtOf(size))
    const { shapes, complete } = await shapesFor(QFTitleArt.needs(comp, words))
    const notes = [...new Set([...otherFaceNotes(comp), ...missingNotes([...shapes.values()])])]
    let built = QFTitleArt.build(comp, words, shapes, W, H)
    notes.push(...QFTitleArt.overEdge(built, W, H))
    // Worked out for each cover: its lettering stands over other parts of the picture than the other cover's.
    if (design.an && design.scrimAuto !== false) {
      const seen = QFTitleArt.check(comp, built.parts, design.an, W, H)
      for (const end of ['top', 'bottom'] as const)
        comp.scrim[end] = Math.max(comp.scrim[end] ?? 0, seen.scrim[end] ?? 0)
      notes.unshift(...seen.notes)
    }
    if (art || scrim) built = QFTitleArt.build(comp, words, shapes, W, H, { art, scrim })
    return { ...built, comp, W, H, notes, complete, untitled: lacksTitle(comp, words, shapes) }
  }

  async function make(words: CoverWords, design: Design, key: string): Promise<Prepared> {
    const made = await render(words, design, words.size, { W: words.page?.w, H: words.page?.h })
    const { img } = await svgPicture(made.svg)
    const prepared = { ...made, img }
    if (made.complete) keep(ready, key, prepared, MAX_READY)
    return prepared
  }

  function made(words: CoverWords, design: Design): Promise<Prepared> {
    forgetSoon()
    const key = keyFor(words, design)
    const there = ready.get(key)
    if (there) return Promise.resolve(there)
    const underWay = pending.get(key)
    if (underWay) return underWay
    const making = make(words, design, key).finally(() => {
      pending.delete(key)
      forgetSoon()
    })
    pending.set(key, making)
    return making
  }

  /**
   * With its picture, painted for a canvas of W × H, or for the whole cover. One that isn't `complete` is not kept: the
   * next call tries again.
   */
  async function prepare(words: CoverWords, design: Design, W?: number, H?: number): Promise<Prepared> {
    const prepared = await made(words, design)
    await paintAhead(prepared.img, W ?? prepared.W, H ?? prepared.H)
    return prepared
  }

  /** Draws shading and lettering over what the canvas holds; what was drawn last stays until the new picture is ready. */
  function drawOn(
    ctx: CanvasRenderingContext2D,
    words: CoverWords,
    design: Design,
    W: number,
    H: number,
  ): PlacedBlock[] {
    const key = keyFor(words, design)
    const place = `${design.id}|${words.size || 'ebook'}|${words.page?.h}`
    const there = ready.get(key)
    if (there) keep(lastOf, place, there, MAX_LAST)
    else if (!awaited.has(key) && Date.now() - (paused.get(key) ?? 0) > PAUSE) {
      awaited.add(key)
      prepare(words, design, W, H)
        .then(
          made => {
            if (!made.complete) {
              keep(paused, key, Date.now(), MAX_READY)
              keep(lastOf, place, made, MAX_LAST)
            }
            listener?.()
          },
          () => keep(paused, key, Date.now(), MAX_READY),
        )
        .finally(() => awaited.delete(key))
    }
    const shown = there ?? lastOf.get(place)
    if (!shown) return []
    drawScrim(ctx, shown.comp, W, H)
    if (shown.img.complete && shown.img.naturalWidth) drawPicture(ctx, shown.img, W, H)
    const [kx, ky] = [W / shown.W, H / shown.H]
    return shown.boxes.map(({ id, role, x0, y0, x1, y1, cx, cy }) => ({
      block: { id, role, rotate: 0 },
      ...{ x0: x0 * kx, y0: y0 * ky, x1: x1 * kx, y1: y1 * ky, cx: cx * kx, cy: cy * ky },
    }))
  }

  /** A strip W long and H wide with the spine's lettering; null when there is none to show. */
  async function spineImage(words: CoverWords, design: Design | null | undefined, W: number, H: number) {
    if (design?.kind !== 'art' || !(W >= 20) || !(H >= 4)) return null
    const comp = QFTitleArt.spineComp(design, words)
    const { shapes, complete } = await shapesFor(QFTitleArt.needs(comp, words))
    // Plain type is better than a spine that goes to print without its words.
    if (!complete || lacksTitle(comp, words, shapes)) return null
    const { svg } = QFTitleArt.build(comp, words, shapes, Math.round(W), Math.round(H))
    const { img, decoded } = await svgPicture(svg)
    return decoded ? { img, comp, svg } : null
  }

  return {
    fmtOf,
    render,
    prepare,
    drawOn,
    spineImage,
    /** The lettering as it is on the cover; null while it is being made. */
    current: (words: CoverWords, design: Design) => ready.get(keyFor(words, design)) ?? null,
    /** Called each time lettering that a drawing had to wait for is ready. */
    set onReady(next: (() => void) | null | undefined) {
      listener = next ?? null
      forgetSoon()
    },
  }
}
