// What the clean-up rules took out of the draft, each with its tick.

import { directionOf } from '../../../common/language/every-script.ts'
import { h, icon } from '../../../shell/kit/elements.ts'
import { redraw } from '../../../shell/kit/redraw.ts'
import { fold, tick } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import type { Draft } from './draft.ts'

const SAMPLE = 60

export function tidyCard(draft: Draft) {
  const list = h('div.stack.close.tidy-list')
  const changeOf = (id: string) => draft.view.changes.find(({ rule }) => rule === id)
  const apply = () => draft.clean([...list.querySelectorAll<HTMLInputElement>('input:checked')].map(box => box.value))

  function ruleRow({ id, label }: { id: string; label: string }) {
    const { count = 0, samples = [], fixed = false } = changeOf(id) ?? {}
    const box = h('input', {
      type: 'checkbox',
      value: id,
      checked: draft.rules().includes(id),
      'aria-label': label,
      onchange: apply,
    })
    return h(
      'div.tidy-rule',
      fixed
        ? h(
            'div.tick',
            icon('check', 'sm'),
            h('span', label, ' ', h('span.count', `(${A.fmtNum(count)}, always removed)`)),
          )
        : tick(box, label, ' ', h('span.count', A.fmtNum(count))),
      samples.length > 0 &&
        h(
          'small.dim',
          { title: `e.g. ${samples.join(' · ')}`, dir: directionOf(samples[0]) },
          h('bdi', 'e.g.'),
          ` ${samples[0].slice(0, SAMPLE)}`,
        ),
    )
  }

  function rules() {
    const { allRules } = draft.view
    const telling = allRules.filter(({ id }) => changeOf(id) || !draft.rules().includes(id))
    const others = allRules.filter(rule => !telling.includes(rule))
    const open = list.querySelector('details')?.open
    return [
      telling.length ? telling.map(ruleRow) : h('small', 'Nothing needed tidying.'),
      others.length > 0 && fold(`Other checks (${others.length}, nothing found)`, others.map(ruleRow), { open }),
    ]
  }

  const element = h(
    'aside.panel.tidy',
    { 'aria-labelledby': 'tidy-title' },
    h('h2#tidy-title', 'Tidied for listening'),
    h('small.dim', 'Things a narrator shouldn’t read aloud. Untick any you want kept.'),
    list,
  )
  return { element, draw: () => redraw(list, rules) }
}
