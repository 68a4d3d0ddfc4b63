// Sentences that were played through, gathered for the book's proof-listening record.

import { saveOnClose } from '../../../shell/kit/own-page.ts'
import type { AudioAnswer } from '../../host/table.ts'
import { A } from '../kit/lib.ts'

/** They keep their book and chapter: by the time they are sent, another may be open. */
export interface Heard {
  pid: string
  cid: string
  ids: Set<string>
}

/** Sends `ms` after the first sentence. What the host doesn't take is dropped without a word. */
export function heardQueue(ms: number, sent?: (heard: Heard, answer: AudioAnswer<'proof.heard'>) => unknown) {
  let waiting: Heard | null = null
  let timer: ReturnType<typeof setTimeout> | undefined

  async function flush() {
    const heard = waiting
    waiting = null
    clearTimeout(timer)
    if (!heard) return
    const answer = await A.call('proof.heard', heard.pid, heard.cid, [...heard.ids]).catch(() => null)
    if (answer) sent?.(heard, answer)
  }

  function add(pid: string, cid: string, id: string) {
    if (waiting && (waiting.pid !== pid || waiting.cid !== cid)) flush()
    if (!waiting) {
      waiting = { pid, cid, ids: new Set() }
      timer = setTimeout(flush, ms)
    }
    waiting.ids.add(id)
  }

  saveOnClose(flush)
  return { add, flush }
}
