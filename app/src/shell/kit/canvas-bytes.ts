/** What a canvas holds, as the bytes of a picture file; null when it can't be encoded, as when it is too large. */
export async function canvasBytes(canvas: HTMLCanvasElement, type = 'image/png', quality?: number) {
  const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, type, quality))
  return blob && new Uint8Array(await blob.arrayBuffer())
}
