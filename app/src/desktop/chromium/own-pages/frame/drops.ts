// A browser never tells where a dropped file lies. So a drop is held back until the window has laid copies on the
// suite's disk, and reaches the page then, with files whose paths are known.

import { afterPage } from '../../bridge/after-page.ts'
import { filesOf } from '../../window/page/dropped-files.ts'
import { hearWindow, tellWindow } from './window.ts'

type Paths = [name: string, path: string][] | null

/** Answers the path of a file that was dropped; '' for any other. */
export function followDrops() {
  const paths = new WeakMap<File, string>()
  const waiting = new Map<number, (paths: Paths) => void>()
  let drops = 0

  hearWindow(message => {
    if (message.type !== 'dropped') return
    waiting.get(message.drop)?.(message.paths)
    waiting.delete(message.drop)
  })

  async function holdBack(event: DragEvent, data: DataTransfer) {
    const { target, clientX, clientY, ctrlKey, altKey, shiftKey, metaKey } = event
    const dropped = [...data.files]
    const files = await filesOf(data)
    const copies = await new Promise<Paths>(resolve => {
      waiting.set(++drops, resolve)
      tellWindow({ type: 'drop', drop: drops, files })
    })
    const known = new Map(copies)
    const dataTransfer = new DataTransfer()
    for (const file of dropped) dataTransfer.items.add(file)
    for (const file of dataTransfer.files) paths.set(file, known.get(file.name) ?? '')
    // The page may have drawn itself anew meanwhile.
    const at = target instanceof Node && target.isConnected ? target : document.elementFromPoint(clientX, clientY)
    const how = {
      bubbles: true,
      cancelable: true,
      composed: true,
      clientX,
      clientY,
      ctrlKey,
      altKey,
      shiftKey,
      metaKey,
    }
    at?.dispatchEvent(new DragEvent(copies ? 'drop' : 'dragleave', { ...how, dataTransfer }))
  }

  addEventListener(
    'drop',
    event => {
      if (!event.isTrusted || !event.dataTransfer?.files.length) return
      event.preventDefault()
      event.stopImmediatePropagation()
      holdBack(event, event.dataTransfer).catch(reportError)
    },
    true,
  )
  // Where the page takes no files, the browser would open them in the window's place.
  afterPage('dragover', event => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'none'
  })

  return (file: File) => paths.get(file) ?? ''
}
