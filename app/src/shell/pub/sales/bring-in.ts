// Reports on their way in: chosen in a dialog, or dropped on the section.

import type { FileReply } from '../../../main/sales/sales.ts'
import { QF } from '../../lib.ts'
import { toldOf } from './sales-words.ts'

const MOST_FILES = 12
const MOST_BYTES = 30 * 1024 * 1024

function tell(files: readonly FileReply[], left: readonly File[] = []) {
  const names = left.map(({ name }) => name)
  const { text, ms } = toldOf(files, names, MOST_FILES)
  QF.toast(text, ms)
}

export async function chooseReports() {
  const answer = await QF.call('sales.import').catch(() => null)
  if (answer?.ok) tell(answer.files)
  else if (answer && !('cancelled' in answer)) QF.toast(answer.error || 'That report couldn’t be read.')
}

async function sendFile(file: File): Promise<FileReply> {
  const failed = { file: file.name, ok: false, store: '', storeName: '', added: 0, skipped: 0 }
  if (file.size > MOST_BYTES) return { ...failed, error: 'it is too large (30 MB at most).' }
  try {
    const answer = await QF.call('sales.importBytes', file.name, new Uint8Array(await file.arrayBuffer()))
    return answer.ok ? answer.files[0] : { ...failed, error: answer.error }
  } catch {
    return failed
  }
}

export async function sendReports(files: readonly File[]) {
  const replies: FileReply[] = []
  for (const file of files.slice(0, MOST_FILES)) replies.push(await sendFile(file))
  tell(replies, files.slice(MOST_FILES))
}

export function takeDrops(box: HTMLElement, dropped: (files: File[]) => void) {
  function over(event: DragEvent) {
    if (!event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    box.classList.add('drop')
  }
  box.addEventListener('dragenter', over)
  box.addEventListener('dragover', over)
  box.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!(relatedTarget instanceof Node && box.contains(relatedTarget))) box.classList.remove('drop')
  })
  box.addEventListener('drop', event => {
    box.classList.remove('drop')
    const files = [...(event.dataTransfer?.files ?? [])]
    if (!files.length) return
    event.preventDefault()
    dropped(files)
  })
}
