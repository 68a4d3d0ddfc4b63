/**
 * Puts a picture into a tile once it has loaded; until then, and when it never does, the tile's icon stays.
 * `whole` shows it uncropped over a blurred copy of itself.
 */
export function wear(tile: HTMLElement, address: string, whole = false) {
  if (!address) return
  const image = new Image()
  image.alt = ''
  image.decoding = 'async'
  image.draggable = false
  image.onload = () => {
    const behind = whole ? (image.cloneNode() as HTMLImageElement) : null
    behind?.classList.add('behind')
    tile.replaceChildren(...(behind ? [behind, image] : [image]))
    tile.classList.add('worn')
    tile.classList.toggle('whole', whole)
  }
  image.src = address
}
