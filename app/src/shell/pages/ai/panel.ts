// One craft's AI choices, drawn into any element and kept current. It knows no models, keys or routes of its own: it lays
// out what the main process answers and sends what the person does.

import { refusal, WENT_WRONG } from '../../../common/result.ts'
import type { AiAnswer, AiEvent, AiOptions } from '../../../main/ai/types.ts'
import type {} from '../../frame/routing.ts'
import { type Child, h, icon } from '../../kit/elements.ts'
import { note, setBar, waiting } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import { forCovers, wayToOpen } from './choices.ts'
import { keyForm } from './key-body.ts'
import { clipPlayer } from './listen.ts'
import type { Panel, PanelOptions } from './types.ts'
import { drawWays } from './ways.ts'

declare module '../../lib.ts' {
  interface Forge {
    /** Empties `root` and draws one craft's choices into it. */
    aiPanel(root: HTMLElement, options: PanelOptions): { close(): void }
  }
}

const SLOW_MS = 700

/** A press that takes long turns an icon in its button, until the function answered is called. */
function turnIcon(button: HTMLElement | null) {
  const words = [...(button?.childNodes ?? [])]
  const slow = setTimeout(() => {
    if (!button) return
    button.style.width = `${button.offsetWidth}px`
    button.replaceChildren(icon('loader-circle', 'spin'))
  }, SLOW_MS)
  return () => {
    clearTimeout(slow)
    button?.style.removeProperty('width')
    button?.replaceChildren(...words)
  }
}

const panels = new Set<(message: AiEvent) => void>()

export function tellPanels(message: AiEvent) {
  for (const hear of [...panels]) hear(message)
}

const askAdult = () =>
  QF.sheet({
    title: 'A writer for adults',
    text: 'Uncensored writers write mature scenes when your story asks for them. They are for adults only. Nothing sexual involving minors is allowed, whatever the model.',
    buttons: [
      { label: 'Cancel', value: false },
      { label: 'I’m 18 or older', kind: 'primary', value: true },
    ],
  })

const marked = (box: HTMLElement, id: string) => box.querySelector<HTMLElement>(`[data-id="${CSS.escape(id)}"]`)

const REMOVES = '[data-removes]'

/**
 * Rows have buttons of the same names: the keyboard stays in its own row, whatever became of its button. It never comes to
 * the one that removes a model, since the Enter that chose it may come twice.
 */
function redrawInPlace(box: HTMLElement, draw: () => Child) {
  const idInFocus = () => document.activeElement?.closest<HTMLElement>('[data-id]')?.dataset.id
  const isOnRemove = () => !!document.activeElement?.matches(REMOVES)
  const id = box.contains(document.activeElement) ? idInFocus() : undefined
  const wasOnRemove = isOnRemove()
  QF.redraw(box, draw)
  if (!id || (id === idInFocus() && (wasOnRemove || !isOnRemove()))) return
  const place = marked(box, id)
  const next = place?.querySelector<HTMLElement>(`button:enabled:not(${REMOVES})`) ?? place
  if (next && next.tabIndex < 0) next.tabIndex = -1
  next?.focus({ preventScroll: true })
}

/** Moves one row's bar and words; false when the panel has to be read again. */
function patchProgress(box: HTMLElement, data: AiOptions, { id, state, pct, text }: AiEvent & { type: 'progress' }) {
  const row = marked(box, id)
  const rows = data.options.flatMap(way => (way.id === 'local' ? [...way.models, ...(way.extra ?? [])] : []))
  const model = rows.find(model => model.id === id)
  // For the next redraw, also of a row that is not shown now.
  if (model) Object.assign(model, { pct, text: text || model.text })
  if (!row) return state === 'downloading'
  const [bar, words] = [row.querySelector<HTMLElement>('.bar'), row.querySelector('.model-progress')]
  if (!bar || !words) return false
  setBar(bar, pct)
  if (text) words.textContent = text
  return state === 'downloading'
}

QF.aiPanel = (root, options) => {
  const { ws, unit } = options
  const box = h('div.ai-panel', waiting('Checking what this computer can run…'))
  let data: AiOptions | null = null
  /** The person opened a way or acted: the open body no longer follows the answers. */
  let isPicked = false
  let isBusy = false
  let isGone = false
  let reading: Promise<void> | null = null
  let isStale = false

  const panel: Panel = {
    ...options,
    open: '',
    more: false,
    big: false,
    onDone: () => isGone || options.onDone?.(),
    draw() {
      if (isGone) return
      redrawInPlace(box, () => data && drawWays(panel, kept, data))
      kept.player.stopIfHidden()
    },
    openWay(way) {
      panel.open = way
      isPicked = true
      kept.keys.clearMessage()
      panel.draw()
      const shown = data?.options.find(({ id }) => id === way)
      // The companies could not be read before: a press on the way tries again.
      if (shown?.id === 'own_key' && !shown.providers.length) load()
    },
    model: (action, id) => act(() => QF.call('ai.model', ws, action, id)),
    choose: way => act(() => QF.call('ai.choose', ws, way)),
    compute: value => act(() => QF.call('ai.compute', ws, value)),
    check: () => act(() => QF.call('ai.check')),
    refresh() {
      QF.loadAi()
      return load()
    },
  }
  const kept = { player: clipPlayer(), keys: keyForm(panel) }

  function take(answer: AiOptions) {
    const next = unit === 'cover' ? forCovers(answer) : answer
    // A list that is open would close.
    if (JSON.stringify(next) === JSON.stringify(data)) return
    data = next
    if (!isPicked || !panel.open) panel.open = options.startOn ?? wayToOpen(next)
    panel.draw()
  }

  function showFailure() {
    const onclick = () => {
      box.replaceChildren(waiting('Checking what this computer can run…'))
      load()
    }
    const again = h('button.link', { type: 'button', onclick }, 'Try again')
    QF.redraw(box, () => note('bad', ['The AI choices couldn’t be loaded. ', again]))
  }

  /** One request at a time, so that answers come in order; those who ask meanwhile share the next one. */
  function load() {
    async function read() {
      while (isStale && !isGone) {
        isStale = false
        const answer = await QF.call('ai.options', ws).catch(() => null)
        if (answer) take(answer)
        else if (!data && !isGone) showFailure()
      }
    }
    isStale = true
    return (reading ??= read().finally(() => (reading = null)))
  }

  async function act(send: () => Promise<AiAnswer>): Promise<boolean> {
    if (isBusy) return false
    isBusy = isPicked = true
    box.setAttribute('aria-busy', 'true')
    const end = turnIcon(box.querySelector<HTMLElement>('.btn:focus'))
    const answer: AiAnswer = await send().catch(() => refusal(WENT_WRONG))
    end()
    isBusy = false
    box.removeAttribute('aria-busy')
    if ('ask' in answer && answer.ask === 'adult') {
      if (isGone || !(await askAdult())) return false
      await QF.setPrefs({ adultOk: true })
      return act(send)
    }
    if (!answer.ok && answer.error) QF.toast(answer.error, 6000)
    await panel.refresh()
    return answer.ok
  }

  function hear(message: AiEvent) {
    if (!box.isConnected) return close()
    if (message.type !== 'progress' || !data || !patchProgress(box, data, message)) load()
  }

  function close() {
    isGone = true
    kept.player.stop()
    panels.delete(hear)
  }

  root.replaceChildren(box)
  panels.add(hear)
  load()
  return { close }
}
