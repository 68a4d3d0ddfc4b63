// The voice engines that are being set up: one list, which every drawing of the engine cards reads. A set-up outlasts the
// cards that it was begun on, and how far it is the host says.

import { isCancelled, messageOf } from '../../../common/errors.ts'
import { btn, h } from '../../../shell/kit/elements.ts'
import type { EngineCard } from '../../studio/types.ts'
import { bar, failure, setBar } from '../kit/controls.ts'
import { followers } from '../kit/followers.ts'
import { dotted } from '../kit/format.ts'
import { A } from '../kit/lib.ts'

interface SetUp {
  pct: number
  text: string
  /** It has ended with it, and can be tried again. */
  error?: unknown
  /** Begun in the suite's AI set-up, or before this page was opened anew. */
  elsewhere?: true
}

const setUps = new Map<string, SetUp>()
const changes = followers<[isReady?: boolean]>()

/** Runs when a set-up has begun or ended, while the element is on the page; `isReady` when it ended well elsewhere. */
export const followSetUps = changes.add

/** Whether one that was begun here runs. */
export function isUnderWay(engineId: string) {
  const setUp = setUps.get(engineId)
  return !!setUp && !setUp.error && !setUp.elsewhere
}

A.on('setup', ({ id, state, pct, text }) => {
  const runs = state === 'queued' || state === 'downloading'
  const known = setUps.get(id)
  if (known && !known.error) Object.assign(known, { pct, text })
  if (runs && (!known || known.error)) {
    setUps.set(id, { pct, text, elsewhere: true })
    changes.tell()
  } else if (!runs && known?.elsewhere) {
    setUps.delete(id)
    changes.tell(state === 'installed')
  }
})

/** So that the bar is seen to be one. */
const LEAST_PCT = 2

function progressOf({ id, name }: EngineCard, setUp: SetUp) {
  const told = () => dotted(setUp.pct > 0 && `${setUp.pct}%`, setUp.text)
  const status = h('p', { role: 'status' }, told())
  const progress = bar(Math.max(LEAST_PCT, setUp.pct), `Setting up ${name}`)
  const element = h(
    'div.stack.close',
    h(
      'div.line-up',
      status,
      h('span.space'),
      btn('sm', null, 'Stop', () => A.try('voice.cancelInstall', id)),
    ),
    progress,
    h('small.dim', 'You can keep using the app. The download carries on where it stopped if it is interrupted.'),
  )
  A.whileShown(element, 'setup', ({ id: moved, pct }) => {
    if (moved !== id) return
    status.textContent = told()
    setBar(progress, Math.max(LEAST_PCT, pct))
  })
  return element
}

/** How far the engine's set-up is, or why it failed, in place of the button that began it; null when there is none. */
export function setUpOf(engine: EngineCard, tryAgain: () => unknown) {
  const setUp = setUps.get(engine.id)
  if (!setUp || (setUp.error && engine.ready)) return null
  return setUp.error ? failure(setUp.error, tryAgain) : progressOf(engine, setUp)
}

const wasStopped = (error: unknown) => isCancelled(error) || /^\s*stopped/i.test(messageOf(error))

/** True when it is ready. False when it was stopped, has failed, or is under way already. */
export async function setUp({ id, name }: EngineCard) {
  if (isUnderWay(id)) return false
  const { pct = 0, text = 'Starting…' } = setUps.get(id) ?? {}
  const mine: SetUp = { pct, text }
  setUps.set(id, mine)
  changes.tell()
  try {
    await A.call('voice.install', id, {})
    setUps.delete(id)
    A.toast(`${name} is ready.`, 'good')
    return true
  } catch (error) {
    const isSeen = changes.any()
    if (!wasStopped(error) && isSeen) mine.error = error
    else setUps.delete(id)
    if (wasStopped(error)) A.toast('Setup stopped. You can start it again any time.')
    // The person has gone on to other things, and would never see it.
    else if (!isSeen) A.showFailure(error)
    changes.tell()
    return false
  }
}
