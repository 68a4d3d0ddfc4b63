// A chapter that could not be recorded, on the Chapters tab and in the Recording view.

import { btn, type Child, h } from '../../../../shell/kit/elements.ts'
import type { Queue } from '../../frame/page-state.ts'
import { note } from '../../kit/controls.ts'
import { A } from '../../kit/lib.ts'
import { takeQueue, tellPaused } from '../shared.ts'

async function retry(id: string) {
  const queue = await A.try('record.retry', id)
  takeQueue(queue)
  if (queue?.paused) tellPaused(1)
}

export function failedRow({ id, error }: Queue['failed'][number], name: string, ...more: Child[]) {
  const row = note('bad', [h('b', name), h('div', `Couldn’t record: ${error || 'it stopped with an error'}`)], {
    action: [btn('sm primary', null, 'Try again', () => retry(id)), more],
  })
  row.dataset.key = id
  return row
}
