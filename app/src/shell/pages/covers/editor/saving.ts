// Keeps the open cover saved: a moment after each change, on leaving, and when the page is closed.

import type { CoverDoc } from '../../../../main/covers/types.ts'
import { saveOnClose } from '../../../kit/own-page.ts'
import { QF } from '../../../lib.ts'
import { type Art, coverAt, jpegAddress, readyAt } from '../pictures.ts'
import type { Editor } from './types.ts'

const AUTOSAVE_MS = 900
const THUMB_WIDTH = 260
const NOT_SAVED = 'The cover couldn’t be saved. Your changes are kept while Quillane Forge is open: is the disk full?'

/** '' when it can't be painted. `readyAt` says when its lettering can. */
function thumbOf(doc: CoverDoc, art: Art) {
  try {
    return jpegAddress(coverAt(THUMB_WIDTH, doc, doc.design, art), 0.84)
  } catch {
    return ''
  }
}

/** For a cover that no editor shows. */
export async function saveApart(doc: CoverDoc, art: Art, mayStill: () => boolean) {
  await readyAt(THUMB_WIDTH, doc, doc.design)
  if (mayStill()) await QF.call('covers.save', doc.id, doc, thumbOf(doc, art))
}

/** By id: covers whose last save failed. They outlive their editor, and are tried again when the page is closed. */
const unsaved = new Map<string, CoverDoc>()

saveOnClose(() => Promise.allSettled([...unsaved].map(([id, doc]) => QF.call('covers.save', id, doc, ''))))

/** The stored project with the work on it that couldn't be saved; null when there is none. */
export function withUnsavedWork(stored: CoverDoc): CoverDoc | null {
  const work = unsaved.get(stored.id)
  if (!work) return null
  const { arts, book, also } = stored
  return { ...work, arts, book, also, art: arts.some(({ file }) => file === work.art) ? work.art : stored.art }
}

export function saving(E: Editor): Pick<Editor, 'save' | 'saveSoon'> {
  /** What the main process has, or is about to have. Others change the project too, without a step. */
  let sent = JSON.stringify(E.doc)
  let underWay: Promise<void> = Promise.resolve()
  let timer: ReturnType<typeof setTimeout> | undefined
  let told = false

  /** Whoever leaves at once leaves before new lettering can be drawn so small. */
  async function repaintThumb(doc: CoverDoc, updated: number) {
    await readyAt(THUMB_WIDTH, doc, doc.design)
    QF.call('covers.thumb', doc.id, updated, thumbOf(doc, E.art)).catch(() => {})
  }

  async function send(doc: CoverDoc) {
    const answer = await QF.call('covers.save', doc.id, doc, thumbOf(doc, E.art)).catch(() => null)
    if (answer?.ok) {
      unsaved.delete(doc.id)
      told = false
      if (!E.alive) repaintThumb(doc, answer.updated)
      return
    }
    E.dirty = true
    unsaved.set(doc.id, doc)
    if (!told) QF.toast(answer?.code === 'gone' ? answer.error : NOT_SAVED, 9000)
    told = true
  }

  /** The request leaves at once, so it is ahead of whatever the next screen asks. */
  function sendChanges() {
    clearTimeout(timer)
    const now = JSON.stringify(E.doc)
    if (E.dirty || now !== sent) {
      E.dirty = false
      sent = now
      underWay = send(structuredClone(E.doc))
    }
    return underWay
  }

  // After leaving, this copy is an old one: the cover may be open again.
  const save = () => (E.alive ? sendChanges() : underWay)

  function saveSoon() {
    E.dirty = true
    clearTimeout(timer)
    timer = setTimeout(() => readyAt(THUMB_WIDTH, E.doc, E.doc.design).then(save), AUTOSAVE_MS)
  }

  const stopWatching = saveOnClose(save)
  E.left.addEventListener('abort', () => {
    stopWatching()
    sendChanges()
  })

  return { save, saveSoon }
}
