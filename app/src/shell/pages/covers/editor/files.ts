// The cover at full size, and as a file on this computer.

import { stopped } from '../../../../common/errors.ts'
import type { ExportOptions } from '../../../../main/covers/types.ts'
import { coverSize } from '../../../covers/cover-sizes.ts'
import { canvasBytes } from '../../../kit/canvas-bytes.ts'
import { QF } from '../../../lib.ts'
import { finishedCover, laidOutAs, loadArt, whyUntitled } from '../pictures.ts'
import type { Editor } from './types.ts'

const NO_PICTURE = 'The cover couldn’t be prepared. Try again.'
const NO_FILE = 'The file couldn’t be prepared. Try again.'

/** By editor: the title that the person has agreed to go without. */
const goesWithout = new WeakMap<Editor, string>()

async function mayGoUntitled(E: Editor) {
  if (goesWithout.get(E) === E.doc.title) return true
  const sure = await QF.sheet({
    title: 'This cover has no title',
    text: whyUntitled(E.doc),
    buttons: [
      { label: 'Go on without it', value: true },
      { label: 'Back to the cover', kind: 'primary', value: false },
    ],
  })
  if (sure) goesWithout.set(E, E.doc.title)
  return !!sure
}

async function encoded(E: Editor, type: string, quality?: number, as?: string) {
  const now = structuredClone(E.doc)
  const art = await loadArt(now.id, now.art)
  const doc = laidOutAs(now, art, as)
  const { w, h } = coverSize(doc.size)
  const made = await finishedCover(doc, art, w, h)
  const bytes = made && (await canvasBytes(made.canvas, type, quality))
  return made && bytes && { bytes, untitled: made.untitled }
}

export async function fullSize(E: Editor, type: string, quality?: number, as?: string) {
  const made = await encoded(E, type, quality, as).catch(() => null)
  if (made?.untitled && !(await mayGoUntitled(E))) throw stopped()
  return made?.bytes ?? null
}

async function showSaved({ name, path }: { name: string; path: string }) {
  const show = await QF.sheet({
    title: 'Saved',
    text: name,
    buttons: [
      { label: 'Show in folder', value: true },
      { label: 'Done', kind: 'primary', value: false },
    ],
  })
  if (show) QF.call('covers.reveal', path).catch(() => {})
}

type Prepare = () => Promise<(ExportOptions & { untitled: boolean }) | null>

/** One file at a time. `failed` is said when there is nothing to hand over, or no word on why it wasn't saved. */
async function saveFile(E: Editor, prepare: Prepare, failed: string) {
  async function ask() {
    const made = await prepare()
    if (!made) return null
    const { untitled, ...options } = made
    if (!E.alive || (untitled && !(await mayGoUntitled(E)))) return { ok: false, cancelled: true } as const
    // The file is named after the stored project.
    await E.save()
    return QF.call('covers.export', E.doc.id, options)
  }

  if (E.exporting) return
  E.exporting = true
  E.setStatus('Preparing the file…')
  const answer = await ask().catch(() => null)
  E.exporting = false
  E.setStatus('')
  if (answer?.ok) await showSaved(answer)
  else if (!answer || !('cancelled' in answer)) QF.toast(answer?.error || failed)
}

export function exportAs(E: Editor, format: 'png' | 'jpg' | 'pdf') {
  async function prepare() {
    const made = await (format === 'png' ? encoded(E, 'image/png') : encoded(E, 'image/jpeg', 0.93))
    return made && { ...made, format }
  }
  return saveFile(E, prepare, NO_PICTURE)
}

export function exportSvg(E: Editor, part: 'cover' | 'lettering') {
  const prepare: Prepare = async () => {
    const made = await E.tools.svgFile(part)
    return made && { ...made, format: 'svg', part: part === 'cover' ? '' : part }
  }
  return saveFile(E, prepare, NO_FILE)
}
