// The voice engines as cards: which run on this computer, how they sound, and which one new books start with.

import { btn, type Child, h, icon } from '../../../shell/kit/elements.ts'
import { redraw } from '../../../shell/kit/redraw.ts'
import { takeTurns } from '../../../shell/kit/turns.ts'
import type { EngineCard, ServiceCard } from '../../studio/types.ts'
import type { Engines } from '../frame/page-state.ts'
import { badge, failure, note, waiting, working } from '../kit/controls.ts'
import { dotted } from '../kit/format.ts'
import { A } from '../kit/lib.ts'
import { galleryModal } from './gallery.ts'
import { playButton } from './hear.ts'
import { install, scrollToSetUp } from './install.ts'
import { choose, pending, readPrefs } from './new-books.ts'
import { connectService } from './service-key.ts'
import { cannotRun, canSpeak, inCardOrder, isService } from './voice-words.ts'

const RATING = { great: 'Runs great here', good: 'Runs well here', slow: 'Runs, slowly', no: 'Can’t run here' }

const VOICE_COUNT = new Map([
  ['kokoro', 28],
  ['edge', 19],
])

const SAMPLES = [
  ['solo', 'Narrator'],
  ['duet', 'Two voices'],
  ['cast', 'Full cast'],
] as const

/** Their voices are the account's own, and can't be listed without a key. */
const UNLISTED = new Set(['elevenlabs', 'azure'])

interface Actions {
  use(engine: EngineCard | ServiceCard): unknown
  measure(engine: EngineCard, button: HTMLButtonElement): unknown
}

const inUse = ({ id }: { id: string }) => A.state.info.prefs.engine === id

const points = ({ pros, cons }: EngineCard | ServiceCard) =>
  h(
    'ul.engine-points',
    pros.map(words => h('li.pro', icon('plus'), words)),
    cons.map(words => h('li', icon('minus'), words)),
  )

const card = (engine: EngineCard | ServiceCard, badges: Child, facts: Child, buttons: Child) =>
  h(
    'section.panel.engine-card',
    {
      'aria-label': engine.name,
      class: `${inUse(engine) ? 'in-use' : ''} ${!isService(engine) && cannotRun(engine) ? 'unfit' : ''}`,
    },
    h('header', h('div.item-title', h('h3', engine.name), badges), h('p.dim', engine.tag)),
    facts,
    points(engine),
    h('footer', buttons),
  )

function mainButton(engine: EngineCard | ServiceCard, suggested: boolean, { use }: Actions) {
  const press = () => use(engine)
  const kind = suggested && !inUse(engine) ? 'primary' : ''
  if (canSpeak(engine))
    return inUse(engine) ? btn('', 'check', 'In use', press) : btn(kind, null, `Use ${engine.name}`, press)
  return isService(engine)
    ? btn(kind, 'key-round', 'Add your key', press)
    : btn(kind, 'download', `Set up ${engine.name}`, press)
}

function localFacts({ fit, minutesText, measured, ready, download }: EngineCard) {
  return h(
    'div.engine-facts',
    h('p', h('b', RATING[fit.rating]), fit.why && ` · ${fit.why}`),
    minutesText && h('p', 'A 3,000-word chapter takes ', h('b', minutesText), measured && ' (measured here)'),
    !ready &&
      download.gb > 0 &&
      h(
        'p',
        { title: download.parts.join(' · ') },
        `Downloads about ${download.gb} GB once`,
        download.what && `: ${download.what}`,
      ),
  )
}

function localCard(engine: Engines['local'][number], suggested: boolean, actions: Actions) {
  const runs = engine.fit.rating !== 'no'
  const count = VOICE_COUNT.get(engine.id)
  const canBeHeard = engine.ready || engine.clips !== 'none'
  const hearAll = `${canBeHeard ? 'Hear' : 'See'} all ${count ? `${count} ` : ''}voices`
  const samples = SAMPLES.flatMap(([scene, label]) => {
    const url = engine.samples?.[scene]
    return url ? playButton(label, url) : []
  })
  const speedTest: HTMLButtonElement = btn('quiet', 'gauge', 'Test speed on this computer', () =>
    actions.measure(engine, speedTest),
  )
  return card(
    engine,
    [suggested && badge('Best for you'), engine.ready && badge('Ready', 'good', 'check')],
    localFacts(engine),
    [
      h('div.line-up.unless-empty', samples, runs && btn('sm', 'headphones', hearAll, () => galleryModal(engine))),
      h(
        'div.line-up.unless-empty',
        runs && mainButton(engine, suggested, actions),
        engine.ready && !engine.measured && !engine.online && speedTest,
      ),
    ],
  )
}

const serviceCard = (service: ServiceCard, actions: Actions) =>
  card(
    service,
    service.connected ? badge('Key added', 'good', 'check') : badge('Your key'),
    null,
    h(
      'div.line-up',
      !UNLISTED.has(service.serviceId) && btn('', 'headphones', 'See all voices', () => galleryModal(service)),
      mainButton(service, false, actions),
    ),
  )

function allCards({ hw, local, services, recommend }: Engines, actions: Actions) {
  const computer = dotted(hw.gpu, `${hw.ramGB} GB memory`, hw.cores && `${hw.cores} cores`)
  return [
    note('', `This computer: ${computer}`, { icon: 'cpu' }),
    h('h2', 'On your computer · free and private'),
    h(
      'div.engine-cards',
      inCardOrder(local, recommend).map(engine => localCard(engine, engine.id === recommend, actions)),
    ),
    h('h2', 'Online with your own key · you pay the company'),
    h(
      'div.engine-cards',
      services.map(service => serviceCard(service, actions)),
    ),
  ]
}

/** By engine. A set-up outlasts the cards it began on, and a second press on an engine finds the first. */
const running = new Map<string, HTMLElement>()

/** Draws the cards that were shown last again, if they still are. */
let drawNewest = () => {}
let takeChoice = (_engineId: string) => {}

/** An engine was set up or chosen in the suite's AI set-up: the cards on screen go on as if it had been there. */
export const chosenElsewhere = (engineId: string) => takeChoice(engineId)

function setUps() {
  const area = h('div.stack.unless-empty')

  async function start(engine: EngineCard) {
    const earlier = running.get(engine.id)
    if (earlier) {
      earlier.querySelector<HTMLElement>('[data-retry]')?.click()
      scrollToSetUp(earlier)
      return false
    }
    const box = area.appendChild(h('div.set-up', { tabindex: -1 }))
    const pressed = document.activeElement
    running.set(engine.id, box)
    // Its Stop stands below all the cards: the keyboard goes there, and comes back.
    box.focus({ preventScroll: true })
    const ready = await install(engine, box)
    running.delete(engine.id)
    const wasLeftThere = box.contains(document.activeElement) || document.activeElement === document.body
    if (wasLeftThere && pressed instanceof HTMLElement) pressed.focus()
    if (!ready) box.remove()
    return ready
  }

  /** Takes away those that have ended, and takes in those that no other cards show: their Stop is on them. */
  function gather() {
    const boxes = [...running.values()]
    for (const box of [...area.children]) if (!boxes.some(kept => kept === box)) box.remove()
    const strays = area.isConnected ? boxes.filter(box => !box.isConnected) : []
    area.append(...strays)
    if (strays.length) scrollToSetUp(strays[0])
  }

  return { area, start, gather }
}

/** Without `onChoose` the cards draw themselves again after a choice. */
export async function engineCards(box: HTMLElement, { onChoose }: { onChoose?: (engineId: string) => unknown } = {}) {
  const cards = h('div.stack', waiting('Checking this computer…'))
  const { area, start, gather } = setUps()
  const drawings = takeTurns()

  let choosing = 0

  async function use(engine: EngineCard | ServiceCard) {
    choosing++
    await setUpAndChoose(engine).finally(() => choosing--)
  }

  async function setUpAndChoose(engine: EngineCard | ServiceCard) {
    if (!canSpeak(engine) && !(await (isService(engine) ? connectService(engine) : start(engine)))) return
    try {
      await choose(engine.id, pending.get(engine.id))
    } catch (error) {
      A.showFailure(error)
      await draw()
      return
    }
    // First, while the engines' names are still known.
    onChoose?.(engine.id)
    A.voiceChanged()
    if (!cards.isConnected) drawNewest()
    else if (!onChoose) await draw()
  }

  async function measure({ id }: EngineCard, button: HTMLButtonElement) {
    const time = await working(button, () => A.try('voice.measure', id), 'Timing…')
    if (time) A.toast(`A 3,000-word chapter takes ${time.text} on this computer.`, 'good')
    await draw()
  }

  async function draw() {
    const current = drawings.take()
    try {
      const [engines] = await Promise.all([A.call('voice.engines'), readPrefs()])
      if (!current()) return
      A.state.engines = engines
      redraw(cards, () => allCards(engines, { use, measure }))
      gather()
    } catch (error) {
      if (current()) cards.replaceChildren(failure(error, draw))
    }
  }

  box.replaceChildren(h('div.stack', cards, area))
  drawNewest = () => void (cards.isConnected && draw())
  takeChoice = engineId => {
    // A set-up that was started here is told in the same way, and ends by itself.
    if (!cards.isConnected || choosing) return
    if (engineId && onChoose) onChoose(engineId)
    else draw()
  }
  await draw()
}
