// The window that takes the key for a company's online voices.

import { h } from '../../../shell/kit/elements.ts'
import type { ServiceCard } from '../../studio/types.ts'
import { failure, field, working } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import { mainButton, onEnter } from '../kit/windows.ts'

const USUAL_REGION = 'eastus'

/** The key, once the company has accepted it; false when the window was left. */
export async function connectService({ serviceId, name, priceNote, keyUrl, needsRegion }: ServiceCard) {
  const key = h('input', { type: 'password', placeholder: 'Paste your key', autocomplete: 'off', autofocus: true })
  const region = h('input', { type: 'text', value: USUAL_REGION, placeholder: USUAL_REGION })
  const problem = h('div.unless-empty')
  let sent = ''

  async function check(root: HTMLElement) {
    sent = key.value.trim()
    if (!sent) return false
    const extra = needsRegion ? { region: region.value.trim() || USUAL_REGION } : {}
    problem.replaceChildren()
    try {
      return await working(mainButton(root), () => A.call('services.connect', serviceId, sent, extra), 'Checking…')
    } catch (error) {
      problem.replaceChildren(failure(error))
      return false
    }
  }

  const saved = await A.modal<string>({
    title: `Your ${name} key`,
    body: [
      h(
        'p.dim',
        `${A.names.app} sends your book’s sentences to ${name} with your key, and ${name} bills you (${priceNote}). The key stays on this computer.`,
      ),
      field('API key', key),
      needsRegion && field('Region', region),
      h('p', h('button.link', { type: 'button', onclick: () => A.try('app.open', keyUrl) }, `Get a key from ${name}`)),
      problem,
    ],
    buttons: [{ label: 'Cancel' }, { label: 'Check and save', kind: 'primary', check, value: () => sent }],
    onMount(root) {
      for (const input of [key, region]) onEnter(input, () => mainButton(root).click())
    },
  })
  return saved ?? false
}
