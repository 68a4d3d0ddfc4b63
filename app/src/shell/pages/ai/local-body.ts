// "On this computer": the models to choose from, and the chip that they run on.

import type { Advice, ComputeOffer, LocalOption, ModelRow } from '../../../main/ai/types.ts'
import { btn, type Child, h, icon } from '../../kit/elements.ts'
import { listBox, note, pick } from '../../kit/rows.ts'
import { tiers } from './choices.ts'
import type { ClipPlayer } from './listen.ts'
import { modelRow } from './model-row.ts'
import type { Panel } from './types.ts'

export const adviceBox = (panel: Panel, { tone, title, text, action }: Advice) =>
  note(tone === 'info' ? '' : 'warn', [
    h('b', title),
    h('p', text),
    action && btn('primary', null, action.label, () => panel.model(action.do, action.model)),
  ])

function foldButton(panel: Panel, fold: 'more' | 'big', closed: string, opened: string) {
  const isOpen = panel[fold]
  const turn = () => {
    panel[fold] = !isOpen
    panel.draw()
  }
  const attrs = { 'aria-expanded': String(isOpen), 'data-id': `fold:${fold}` }
  return btn('quiet sm', isOpen ? 'chevron-up' : 'chevron-down', isOpen ? opened : closed, turn, attrs)
}

function runsOn(panel: Panel, { value, choices, notice }: ComputeOffer) {
  if (choices.length < 2) return null
  async function onchange() {
    // One that was ignored leaves the list at what still holds.
    if (!(await panel.compute(list.value))) list.value = value
  }
  const entries = choices.map(choice => [choice.value, choice.label] as const)
  const list = listBox(entries, { 'aria-label': 'Where the AI runs', value, onchange })
  const cost = panel.ws === 'write' ? 'a chapter can take many minutes.' : 'a picture can take several minutes.'
  const words = value === 'cpu' ? `On the processor everything works, but more slowly: ${cost}` : notice
  // The notices of a card that can't be used end by asking for it.
  const again = words.includes('press Check again') && btn('sm', 'rotate-cw', 'Check again', () => panel.check())
  const label = h('span.ai-label', icon('cpu', 'sm'), 'Runs on')
  return h('div.runs-on', label, pick(list), words && h('small.dim', words), again)
}

export function localBody(panel: Panel, player: ClipPlayer, way: LocalOption, compute?: ComputeOffer): Child {
  if (way.available === false) return note('', way.why || 'This computer can’t run it.')
  const { first, fitting, tooLarge } = tiers(way)
  const folded = fitting.length - first.length
  const offersLarge = tooLarge.length > 0 && (panel.more || !folded)
  const large = `the ${tooLarge.length} too large for this computer`
  const rows = (models: ModelRow[]) => models.map(model => modelRow(panel, player, model))
  return [
    way.advice ? adviceBox(panel, way.advice) : way.guide && h('small.dim', way.guide),
    rows([...(panel.more ? fitting : first), ...(way.extra ?? [])]),
    (folded > 0 || offersLarge) &&
      h(
        'div.folds',
        folded > 0 && foldButton(panel, 'more', `More to choose from (${folded})`, 'Fewer'),
        offersLarge && foldButton(panel, 'big', `Show ${large}`, `Hide ${large}`),
      ),
    offersLarge && panel.big && rows(tooLarge),
    way.foot && h('small.dim', way.foot),
    compute && runsOn(panel, compute),
  ]
}
