import { h, icon } from './elements.ts'
import { sheet } from './overlays.ts'

export interface Choice {
  icon: string
  title: string
  sub?: string
}

/** A sheet of rows; answers the one that was pressed, or nothing when the person turned away. */
export function chooseOne<One extends Choice>(words: { title: string; text?: string }, choices: readonly One[]) {
  const row = (one: One, choose: (one: One) => void) =>
    h(
      'button.sheet-choice',
      { type: 'button', onclick: () => choose(one) },
      icon(one.icon),
      h('span', h('b', one.title), one.sub && h('small', one.sub)),
    )
  return sheet<One>({
    ...words,
    body: close =>
      h(
        'div.sheet-choices',
        choices.map(one => row(one, close)),
      ),
    buttons: [{ label: 'Cancel' }],
  })
}
