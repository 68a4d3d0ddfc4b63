// The look that all of a title's pictures are drawn in, and the model that draws them.

import { btn, h, icon } from '../../kit/elements.ts'
import { listBox, pick } from '../../kit/rows.ts'
import { group } from '../kit/fields.ts'
import { goToSetUp, type Screen } from './screen.ts'
import { setLabel, setText, type View } from './views.ts'

const NOTE =
  'Every picture of this title is drawn in the same hand, so they sit together. Black and white prints cheapest; colour pictures need a colour interior.'
const SET_UP = 'Set up the AI that draws'

export function look(screen: Screen): View {
  const { desk } = screen
  const list = listBox([], {
    'aria-label': 'The look of the pictures',
    onchange: () => desk.set({ picture: { style: list.value } }),
  })
  const name = h('span')
  const model = h('div.art-model', icon('brush', 'sm'), name)
  const setUp = btn(null, 'download', SET_UP, () => goToSetUp(desk))
  const line = h('div.art-line', h('label.art-field', h('span', 'Drawn as'), pick(list)), model, setUp)

  function update() {
    const { styles = [], art, downloading } = screen.art ?? {}
    if (!list.length) list.append(...styles.map(({ id, name }) => h('option', { value: id }, name)))
    const { style } = desk.rec.picture
    const chosen = styles.some(({ id }) => id === style) ? style : 'ink'
    if (list.value !== chosen) list.value = chosen
    model.hidden = !art
    setText(name, art?.name ?? '')
    setUp.hidden = !!art
    setLabel(setUp, downloading ? 'The art model is downloading…' : SET_UP)
  }
  return { element: group('The look', NOTE, line), update }
}
