// When each panel, starburst and balloon comes in, in per cent of the loop. Keyframes can't take their times from a
// variable, so each kind of entrance is written once here; the style sheets call the animations by name.

type Frame = readonly [at: readonly number[], look: string]

const keyframes = (name: string, ...frames: Frame[]) =>
  `@keyframes xg-${name} { ${frames.map(([at, look]) => `${at.join('%, ')}% { ${look} }`).join(' ')} }`

/** One look until `start`, the other from `end` on. */
const change = (name: string, [start, end]: [number, number], before: string, after: string) =>
  keyframes(name, [[0, start], before], [[end, 100], after])

type Bounce = [start: number, furthest: number, rests: number, fades: number]

/** Comes in too far, settles, and fades at the end of the loop. */
const bounce = (name: string, [start, furthest, rests, fades]: Bounce, from: string, beyond: string) =>
  keyframes(
    name,
    [[0, start], `opacity: 0; transform: ${from}`],
    [[furthest], `opacity: 1; transform: ${beyond}`],
    [[rests, fades], 'opacity: 1; transform: none'],
    [[100], 'opacity: 0'],
  )

const slam = (panel: string, start: number, from: string) =>
  bounce(`slam-${panel}`, [start, start + 5, start + 8, 93], from, 'scale(0.96)')

const pop = (name: string, times: Bounce) =>
  bounce(`pop-${name}`, times, 'scale(0) rotate(-16deg)', 'scale(1.18) rotate(3deg)')

/** From the panel's right edge, with the brush ahead of the ink. */
const inking = (panel: string, start: number, end: number) => [
  change(`ink-${panel}`, [start, end], 'clip-path: inset(0 0 0 100%)', 'clip-path: inset(0)'),
  keyframes(
    `brush-${panel}`,
    [[0, start], 'translate: 100% 0; opacity: 0'],
    [[start + 0.5, end - 1], 'opacity: 1'],
    [[end, 100], 'translate: 0 0; opacity: 0'],
  ),
]

/** Pops in with its typing dots, which then give way to its lines. */
const balloon = (name: string, start: number) => [
  pop(name, [start, start + 4, start + 8, 92]),
  change(`dots-${name}`, [start + 20, start + 21], 'opacity: 1', 'opacity: 0'),
  change(`lines-${name}`, [start + 21, start + 28], 'clip-path: var(--unwritten)', 'clip-path: inset(0)'),
]

export const ENTRANCES = [
  ...inking('eyes', 0, 7),
  ...inking('impact', 15, 23),
  ...inking('leap', 38, 48),
  slam('fly', 0, 'translate(14%, -30%) scale(1.6) rotate(5deg)'),
  slam('robot', 10, 'translateX(-50%) scale(1.6) rotate(-6deg)'),
  slam('face', 20, 'translateY(40%) scale(1.8) rotate(4deg)'),
  slam('burst', 30, 'translateX(40%) scale(1.8) rotate(-8deg)'),
  pop('blank', [40, 46, 52, 93]),
  pop('krak', [58, 62, 67, 93]),
  ...balloon('first', 14),
  ...balloon('second', 46),
]
