// Free up memory: shows what keeps a model from starting, and says so the moment there is room.

import { followTheme } from '../../shell/kit/theme.ts'
import { memoryList } from './list.ts'
import type { MemoryState } from './memory-state.ts'
import { renderMeter } from './meter.ts'
import { at, toast } from './page.ts'
import { wordingFor } from './wording.ts'

const TITLE = 'Free up memory'

let last: MemoryState | null = null

const refresh = () => memHelper.state().then(render, () => {})
const renderList = memoryList(refresh)

function render(state: MemoryState | null) {
  if (!state) return
  renderMeter(state)
  renderList(state)
  if (!state.enough) document.title = TITLE
  else if (last && !last.enough) {
    toast(state.waiting ? wordingFor(state).toastWait : wordingFor(state).toastIdle)
    document.title = `${TITLE} · Enough memory`
  }
  last = state
}

at('stop-waiting').addEventListener('click', async () => {
  // Before the answer: a state that comes meanwhile no longer knows what waited.
  const { stopped } = wordingFor(last!)
  if (await memHelper.stopWaiting()) toast(stopped)
  refresh()
})

followTheme()

memHelper.onUpdate(render)
refresh()
