// What stands on the stage for each medium and kind of work. All motion is in the style sheets and entrances.ts.

import { make } from '../../../write/page.ts'
import { PICTURES, type Picture } from './pictures.ts'
import type { Kind, Medium } from './types.ts'

/** `part('panel eyes')` has the classes `xg-panel` and `xg-eyes`. */
const part = (names: string, ...children: (Node | string)[]) =>
  make('div', { class: names.replace(/\S+/g, 'xg-$&') }, ...children)

const picture = (key: Picture) => make('img', { src: PICTURES[key], alt: '', draggable: 'false' })
const times = (count: number, name: string) => Array.from({ length: count }, () => part(name))

const inked = (name: string, key: Picture, ...over: Node[]) =>
  part(`frame ${name}`, part('ink', picture(key), ...over), part('brush'))

const manga = () => [
  part(
    'spread',
    part('leaf left', inked('leap', 'manga-leap', part('tone'))),
    part('leaf right', inked('eyes', 'manga-eyes'), inked('impact', 'manga-impact', part('speed'))),
  ),
]

const comic = () => [
  part(
    'grid',
    part('panel fly', picture('comic-fly'), part('streaks')),
    part('panel robot', picture('comic-robot')),
    part('panel face', picture('comic-face')),
    part('panel burst', part('rays')),
  ),
  part('star blank'),
  part('star krak', make('span', {}, 'KRAK!')),
]

/** Left and top in per cent of the stage, and the delay in seconds. */
type Place = readonly [left: number, top: number, delay: number]

const SPARKLES: readonly Place[] = [
  [9, 18, 0],
  [24, 40, 0.9],
  [14, 72, 1.7],
  [29, 12, 2.3],
  [73, 16, 0.5],
  [90, 32, 1.3],
  [81, 52, 2],
  [93, 84, 2.6],
]

/** The top counts only while the scene stands still. */
const PETALS: readonly Place[] = [
  [6, 44, 0],
  [19, 22, 3.1],
  [31, 66, 5.2],
  [52, 36, 1.4],
  [70, 34, 4.3],
  [84, 12, 2.2],
  [95, 60, 6],
]

const scattered = (name: string, places: readonly Place[]) =>
  places.map(([left, top, delay]) => {
    const one = part(name)
    // A delay that has passed already: the air is full from the first moment.
    Object.assign(one.style, { left: `${left}%`, top: `${top}%`, animationDelay: `${-delay}s` })
    return one
  })

const episode = () =>
  part(
    'episode',
    picture('toon-rooftop'),
    part('narration', 'The city was loud. She only heard the wind.'),
    picture('toon-umbrella'),
    picture('toon-rain'),
  )

const webtoon = () => [
  part('blur', picture('toon-rooftop')),
  part('phone', part('strip', episode(), episode()), part('top', 'Episode 12 · Golden Hour')),
  ...scattered('sparkle', SPARKLES),
  ...scattered('petal', PETALS),
  part('heart'),
  part('likes', '♥ 1.2K'),
]

const ART = { manga, comic, webtoon }
const LINES = { manga: 3, comic: 3, webtoon: 2 }

const balloon = (name: string, medium: Medium) =>
  part(`balloon ${name}`, part('dots', ...times(3, 'dot')), part('lines', ...times(LINES[medium], 'line')))

const PAGES: Record<Medium, readonly Picture[]> = {
  manga: ['manga-eyes', 'manga-impact', 'manga-leap'],
  comic: ['comic-robot', 'comic-fly', 'comic-face'],
  webtoon: ['toon-umbrella', 'toon-rooftop', 'toon-rain'],
}

function binding(medium: Medium) {
  const book = part('book', ...PAGES[medium].map(key => part('sheet', picture(key))), part('spine'))
  return medium === 'webtoon' ? [part('blur', picture('toon-rain')), book] : [book]
}

export function stageFor(medium: Medium, kind: Kind) {
  if (kind === 'export') return binding(medium)
  const balloons = kind === 'text' ? [balloon('first', medium), balloon('second', medium)] : []
  return [...ART[medium](), ...balloons]
}
