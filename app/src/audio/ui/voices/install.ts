// Sets a voice engine up on this computer, with a card that says how far it is.

import { isCancelled, messageOf } from '../../../common/errors.ts'
import { btn, h } from '../../../shell/kit/elements.ts'
import { redraw } from '../../../shell/kit/redraw.ts'
import type { EngineCard, StudioNews } from '../../studio/types.ts'
import { bar, failure, setBar } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'

/** The voice engine's share of the bar; each model fills the rest by itself. */
const PACK_PCT = 60
const LEAST_PCT = 2
/** A longer one is the installer's own chatter. */
const LONGEST_STATUS = 139

function progressCard(name: string) {
  const status = h('p.dim', { role: 'status' }, 'Starting…')
  const progress = bar(LEAST_PCT, `Setting up ${name}`)
  const stop = btn('sm', null, 'Stop', () => A.try('voice.cancelInstall'))

  function show(text: string, pct?: number) {
    status.textContent = text
    if (pct !== undefined) setBar(progress, Math.max(LEAST_PCT, Math.round(pct)))
  }

  function onPack({ step, text, fraction }: StudioNews['pack']) {
    const plain = step === 'torch' ? 'Downloading PyTorch (the largest part)…' : 'Setting up the voice engine…'
    show(
      text && text.length <= LONGEST_STATUS ? text : plain,
      typeof fraction === 'number' ? fraction * PACK_PCT : undefined,
    )
  }

  function onDownload({ repo, state, got = 0, total }: StudioNews['download']) {
    const model = repo.split('/').at(-1)
    if (state === 'start') show(`Downloading ${model}…`)
    if (state === 'progress' && total)
      show(
        `Downloading ${model} · ${A.gb(got)} of ${A.gb(total)}`,
        PACK_PCT + (100 - PACK_PCT) * Math.min(1, got / total),
      )
  }

  function ready() {
    show('Ready.', 100)
    stop.remove()
  }

  const card = h(
    'div.panel.stack.close',
    h('div.line-up', h('h2', `Setting up ${name}`), h('span.space'), stop),
    status,
    progress,
    h('small.dim', 'You can keep using the app. The download carries on where it stopped if it is interrupted.'),
  )
  return { card, onPack, onDownload, ready }
}

export function scrollToSetUp(box: HTMLElement) {
  const still = matchMedia('(prefers-reduced-motion: reduce)').matches
  box.scrollIntoView({ block: 'center', behavior: still ? 'auto' : 'smooth' })
}

const wasStopped = (error: unknown) => isCancelled(error) || /^\s*stopped/i.test(messageOf(error))

function offerRetry(engine: EngineCard, box: HTMLElement, error: unknown) {
  return new Promise<boolean>(resolve => {
    redraw(box, () => failure(error, () => resolve(install(engine, box))))
  })
}

/** True when it is ready, false when it was stopped. After a failure it waits for what comes of "Try again". */
export async function install(engine: EngineCard, box: HTMLElement): Promise<boolean> {
  const { card, onPack, onDownload, ready } = progressCard(engine.name)
  redraw(box, () => card)
  scrollToSetUp(box)
  const hearing = [A.on('pack', onPack), A.on('download', onDownload)]
  try {
    await A.call('voice.install', engine.id, {})
    ready()
    A.toast(`${engine.name} is ready.`, 'good')
    return true
  } catch (error) {
    if (!wasStopped(error) && box.isConnected) return offerRetry(engine, box, error)
    box.replaceChildren()
    if (wasStopped(error)) A.toast('Setup stopped. You can start it again any time.')
    // The person has gone on to other things, and would never see the card.
    else A.showFailure(error)
    return false
  } finally {
    for (const end of hearing) end()
  }
}
