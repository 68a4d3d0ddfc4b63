import type { ToPage } from '../protocol.ts'

/** A picture as PNG, the only kind that clipboards take, in base64. */
export async function toBase64(picture: Blob): Promise<string> {
  const bytes = new Uint8Array(await (await toPng(picture)).arrayBuffer())
  let text = ''
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  return btoa(text)
}

async function toPng(picture: Blob) {
  if (picture.type === 'image/png') return picture
  const bitmap = await createImageBitmap(picture)
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  canvas.getContext('2d')?.drawImage(bitmap, 0, 0)
  return canvas.convertToBlob({ type: 'image/png' })
}

const fromBase64 = (text: string) => Uint8Array.from(atob(text), sign => sign.charCodeAt(0))

/** Browsers hand the clipboard only to the window that the person is in. */
const whenPresent = () =>
  new Promise<void>(resolve => {
    const options = { once: true, capture: true }
    for (const name of ['focus', 'pointerdown', 'keydown']) window.addEventListener(name, () => resolve(), options)
  })

export async function writeClipboard({ text, html, png }: Extract<ToPage, { type: 'copy' }>): Promise<void> {
  const write = () => {
    if (!html && !png) return navigator.clipboard.writeText(text)
    const kinds: Record<string, Blob> = {}
    if (text) kinds['text/plain'] = new Blob([text], { type: 'text/plain' })
    if (html) kinds['text/html'] = new Blob([html], { type: 'text/html' })
    if (png) kinds['image/png'] = new Blob([fromBase64(png)], { type: 'image/png' })
    return navigator.clipboard.write([new ClipboardItem(kinds)])
  }
  try {
    await write()
  } catch {
    await whenPresent()
    await write()
  }
}

export async function readClipboard() {
  const clip = { text: '', html: '', png: '' }
  for (const item of await navigator.clipboard.read()) {
    for (const type of item.types) {
      const blob = await item.getType(type)
      if (type === 'text/plain') clip.text = await blob.text()
      else if (type === 'text/html') clip.html = await blob.text()
      else if (type.startsWith('image/')) clip.png = await toBase64(blob)
    }
  }
  return clip
}
