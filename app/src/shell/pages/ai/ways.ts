// One craft's ways to run its AI, top to bottom.

import type { Advice, AiOption, AiOptions } from '../../../main/ai/types.ts'
import { btn, type Child, h, icon } from '../../kit/elements.ts'
import { badge, note } from '../../kit/rows.ts'
import { standing, untaken } from './choices.ts'
import type { KeyForm } from './key-body.ts'
import type { ClipPlayer } from './listen.ts'
import { adviceBox, localBody } from './local-body.ts'
import type { Panel } from './types.ts'

/** What a panel keeps from one drawing to the next. */
export interface Kept {
  player: ClipPlayer
  keys: KeyForm
}

const FOR_COVERS: Advice = {
  tone: 'info',
  title: 'Covers are painted on this computer',
  text: 'The cover maker uses a free art model on this computer, so your covers stay private and cost nothing. Quillane Forge AI and your own key are for writing and drawing in the studios.',
}

const STANDINGS = {
  set: { words: 'All set.', mayGoOn: true },
  hosted: { words: 'Continue to use Quillane Forge AI.', mayGoOn: true },
  coming: { words: 'It keeps downloading while you look around.', mayGoOn: true },
  arrived: { words: 'It is on this computer.', mayGoOn: true },
  writerless: { words: 'Download the writer too: it turns your idea into a script.', mayGoOn: true },
  modelless: { words: 'Download a model to carry on.', mayGoOn: false },
  keyless: { words: 'Add your key to carry on.', mayGoOn: false },
}

function bodyOf(panel: Panel, { player, keys }: Kept, data: AiOptions, way: AiOption): Child {
  const inUse = data.chosen === way.id
  if (way.id === 'local') return localBody(panel, player, way, data.compute)
  if (way.id === 'own_key') return keys.body(way, inUse)
  // With nothing set up yet, the first run's "Continue" takes it.
  if (inUse || (panel.first && !data.ready)) return null
  return btn(panel.first ? '' : 'primary', null, 'Use it', () => panel.choose('plan'))
}

function wayCard(panel: Panel, kept: Kept, data: AiOptions, way: AiOption) {
  const isOpen = panel.open === way.id
  const body = isOpen && bodyOf(panel, kept, data, way)
  const title = h(
    'span.item-title',
    h('b', way.title),
    way.recommended && badge('Recommended', '', 'star:fill'),
    data.chosen === way.id && badge('In use', 'good', 'check'),
    way.tag && badge(way.tag),
  )
  const head = h(
    'button.way-head',
    { type: 'button', role: 'radio', 'aria-checked': String(isOpen), onclick: () => panel.openWay(way.id) },
    h('span.emblem', icon(way.icon || 'sparkles')),
    h('span.item-words', title, h('small.dim', way.text)),
    h('i.way-mark'),
  )
  return h('div.way', { 'data-id': `way:${way.id}`, class: isOpen && 'open' }, head, body && h('div.way-body', body))
}

function continueFoot(panel: Panel, data: AiOptions) {
  const now = standing(data, panel.open)
  const { words, mayGoOn } = STANDINGS[now]
  // Covers take whatever paints here.
  const model = panel.unit === 'cover' ? undefined : untaken(data, panel.open)
  async function goOn() {
    if (now === 'hosted' && !(await panel.choose('plan'))) return
    if (model && !(await panel.model('use', model.id))) return
    panel.onDone?.()
  }
  return h(
    'div.ai-continue',
    h('span.dim', { role: 'status' }, words),
    btn('primary lg', null, 'Continue', goOn, { disabled: !mayGoOn, title: !mayGoOn && words }),
  )
}

export function drawWays(panel: Panel, kept: Kept, data: AiOptions): Child {
  if (!data.options.length)
    return note('warn', 'These choices couldn’t be read just now.', {
      action: btn('', null, 'Try again', panel.refresh),
    })
  return [
    data.machine && h('small.ai-machine', icon('laptop', 'sm'), data.machine),
    panel.unit === 'cover' && adviceBox(panel, FOR_COVERS),
    h(
      'div.ways',
      { role: 'radiogroup', 'aria-label': 'How the AI runs' },
      data.options.map(way => wayCard(panel, kept, data, way)),
    ),
    panel.first && continueFoot(panel, data),
  ]
}
