// Choosing one of the cover typefaces, each shown in its own letters.

import { type CoverFont, QF_COVER_FONTS } from '../../covers/cover-fonts.ts'
import { h, icon } from '../../kit/elements.ts'
import { QF } from '../../lib.ts'

const KINDS = { display: 'Display', serif: 'Serif', sans: 'Sans-serif', script: 'Script' }

export interface Showcase {
  order: readonly CoverFont['kind'][]
  /** Of a typeface that has no 700: where among its weights the one to show stands. */
  otherwiseAt: 0 | -1
}

export const FOR_TITLE_ART: Showcase = { order: ['display', 'serif', 'sans', 'script'], otherwiseAt: -1 }
export const FOR_CLASSIC: Showcase = { order: ['serif', 'sans', 'display', 'script'], otherwiseAt: 0 }

function inItsFace(family: string, { otherwiseAt }: Showcase) {
  const weights = QF_COVER_FONTS.find(font => font.family === family)?.weights ?? []
  const weight = weights.includes(700) ? 700 : (weights.at(otherwiseAt) ?? 400)
  return h('span', { style: { fontFamily: `"${family}", var(--sans)`, fontWeight: weight } }, family)
}

function askTypeface(title: string, current: string, showcase: Showcase) {
  const face = ({ family, look }: CoverFont, choose: (family: string) => void) =>
    h(
      'button',
      { type: 'button', title: look, 'aria-pressed': String(family === current), onclick: () => choose(family) },
      inItsFace(family, showcase),
    )
  const faces = (kind: CoverFont['kind'], choose: (family: string) => void) => [
    h('h3', KINDS[kind]),
    QF_COVER_FONTS.filter(font => font.kind === kind).map(font => face(font, choose)),
  ]
  const asked = QF.sheet<string>({
    title,
    wide: true,
    body: close =>
      h(
        'div.cover-faces',
        showcase.order.map(kind => faces(kind, close)),
      ),
    buttons: [{ label: 'Close' }],
  })
  document.querySelector<HTMLElement>('.cover-faces > [aria-pressed="true"]')?.focus()
  return asked
}

/** Shows the typeface in use, and opens a sheet of that title with all of them. */
export function typefaceButton(title: string, current: string, showcase: Showcase, choose: (family: string) => void) {
  async function onclick() {
    const family = await askTypeface(title, current, showcase)
    if (family) choose(family)
  }
  return h(
    'button.cover-face',
    { type: 'button', 'aria-haspopup': 'dialog', 'aria-label': `${title}: ${current}`, onclick },
    inItsFace(current, showcase),
    icon('chevrons-up-down', 'sm'),
  )
}
