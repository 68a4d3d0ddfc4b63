// "Your own API key": the key in use, and the form that checks and saves another.

import { refusal, WENT_WRONG } from '../../../common/result.ts'
import type { Company, OwnKeyOption } from '../../../main/ai/types.ts'
import { btn, type Child, h, icon } from '../../kit/elements.ts'
import { badge, listBox, note, pick, row } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import type { Panel } from './types.ts'

const savedKey = (panel: Panel, saved: NonNullable<OwnKeyOption['saved']>, inUse: boolean) =>
  h(
    'div.model',
    row(
      [h('b', saved.name), badge('Key saved', 'good', 'check')],
      h('small.dim', saved.note || 'Your key is kept safe and used only for your own work.'),
      !inUse && btn('primary', null, 'Use my key', () => panel.choose('own_key')),
    ),
  )

function hintFor({ name, hint, url }: Company): Child {
  const onclick = () => QF.call('app.external', url).catch(() => {})
  return [hint, url && [hint && ' ', h('button.link', { type: 'button', onclick }, `Get a key from ${name}`), '.']]
}

/** One for a panel's life: a key that is half typed outlasts every redraw. */
export function keyForm(panel: Panel) {
  const field = h('input', {
    type: 'password',
    'aria-label': 'API key',
    autocomplete: 'off',
    spellcheck: 'false',
    onkeydown: (event: KeyboardEvent) => event.key === 'Enter' && !event.isComposing && save(),
  })
  const message = h('p.form-error', { role: 'alert' })
  let company: Company | undefined
  let isChecking = false

  async function save() {
    if (isChecking || !company) return
    const { id: provider, name } = company
    const key = field.value.trim()
    // The button is about to be disabled, and a refused key is typed again.
    field.focus()
    if (!key) return
    isChecking = field.readOnly = true
    panel.draw()
    const answer = await QF.call('ai.key', panel.ws, { provider, key }).catch(() => refusal(WENT_WRONG))
    isChecking = field.readOnly = false
    // A key that never reached its company need not be typed again.
    const isUnseen = 'code' in answer && answer.code === 'offline'
    if (!isUnseen) field.value = ''
    message.textContent = answer.ok ? '' : answer.error || 'That key didn’t work.'
    if (answer.ok) QF.toast(`Key saved. ${name || 'Your AI'} is ready.`)
    panel.draw()
    await panel.refresh()
  }

  function form({ providers, saved }: OwnKeyOption) {
    const hint = h('small.dim')
    function show(id = '') {
      company = providers.find(offered => offered.id === id) ?? providers[0]
      field.placeholder = company.prefix ? `Paste your API key (${company.prefix}…)` : 'Paste your API key'
      QF.add(QF.clear(hint), hintFor(company))
      return company.id
    }
    const list: HTMLSelectElement = listBox(
      providers.map(({ id, name }) => [id, name]),
      { 'aria-label': 'AI company', value: show(company?.id ?? saved?.provider), onchange: () => show(list.value) },
    )
    const words = isChecking
      ? [icon('loader-circle', 'spin'), 'Checking…']
      : saved
        ? 'Replace the key'
        : 'Check and save'
    const button = h(
      'button.btn',
      { type: 'button', class: !saved && 'primary', disabled: isChecking, onclick: save },
      words,
    )
    return h('div.key-form', h('div.key-row', pick(list), field, button), message, hint)
  }

  return {
    body: (way: OwnKeyOption, inUse: boolean): Child => [
      way.saved && savedKey(panel, way.saved, inUse),
      way.providers.length ? form(way) : !way.saved && note('', way.why || 'Sign in again to add a key.'),
    ],
    clearMessage: () => message.replaceChildren(),
  }
}

export type KeyForm = ReturnType<typeof keyForm>
