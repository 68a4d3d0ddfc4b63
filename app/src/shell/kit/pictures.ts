import { mediaAddress } from './own-page.ts'

/**
 * Puts a picture into a tile once it has loaded; until then, and when it never does, the tile stays as it was drawn.
 * `whole` shows it uncropped over a blurred copy of itself.
 */
export function wear(tile: HTMLElement, address: string, whole = false) {
  if (!address) return
  const image = new Image()
  image.alt = ''
  image.decoding = 'async'
  image.draggable = false
  const put = () => {
    const behind = whole ? (image.cloneNode() as HTMLImageElement) : null
    behind?.classList.add('behind')
    tile.replaceChildren(...(behind ? [behind, image] : [image]))
    tile.classList.add('worn')
    tile.classList.toggle('whole', whole)
  }
  image.src = mediaAddress(address)
  if (image.complete && image.naturalWidth) {
    // Shown a moment ago already, so a list that is drawn again doesn't flicker.
    image.decoding = 'sync'
    tile.classList.add('known')
    return put()
  }
  // A title that the picture is about to cover would only flash up.
  tile.classList.add('waits')
  image.onerror = () => tile.classList.remove('waits')
  image.onload = put
}
