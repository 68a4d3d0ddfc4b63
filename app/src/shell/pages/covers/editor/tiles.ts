// Small pictures of the cover with another artwork or another lettering. They are drawn one after another, so that the
// cover itself never waits behind dozens of them, and kept while nothing that shows in them changes.

import type { AnyDesign } from '../../../covers/classic/index.ts'
import { coverSize } from '../../../covers/cover-sizes.ts'
import { heightAt, loadArt, newCanvas, overArt, paintCover, readyAt } from '../pictures.ts'
import type { Editor } from './types.ts'

const MOST_TILES = 150

export const shapeOf = ({ doc }: Editor) => `${coverSize(doc.size).w} / ${coverSize(doc.size).h}`

/** Makes tiles so many screen pixels wide; the design is one of the kept ones, which never change. */
export function tiles(E: Editor, screenWidth: number) {
  const made = new Map<string, HTMLCanvasElement>()
  let line = Promise.resolve()

  return (artFile: string, design: AnyDesign | null) => {
    const doc = { ...E.doc }
    const { title, subtitle, author, tagline, series, narrator, genre, size, fit } = doc
    const words = design && [design.id, title, subtitle, author, tagline, series, narrator, genre]
    const key = JSON.stringify([artFile, size, fit, words])
    const known = made.get(key)
    if (known) return known

    const width = Math.round(screenWidth * Math.min(2, devicePixelRatio))
    const canvas = newCanvas(width, heightAt(size, width))
    made.set(key, canvas)
    for (const old of [...made.keys()].slice(0, -MOST_TILES)) made.delete(old)

    async function paint() {
      if (!canvas.isConnected) return void made.delete(key)
      const art = await loadArt(doc.id, artFile)
      const fitted = design && overArt(design, doc, art)
      await readyAt(width, doc, fitted)
      if (art || fitted) paintCover(canvas, doc, fitted, art)
    }
    // Of a hundred artworks only a few are in sight, and each takes a moment to load.
    const sight = new IntersectionObserver(entries => {
      if (!entries.some(({ isIntersecting }) => isIntersecting)) return
      sight.disconnect()
      line = line.then(paint).catch(() => {})
    })
    sight.observe(canvas)
    return canvas
  }
}
