// The sleep timer. It lasts across chapters, visits and books, and counts real time through pauses.

import { A } from '../kit/lib.ts'
import { ticker } from './track.ts'

export const SLEEP_CHOICES = [
  ['', 'Sleep'],
  ['15', '15 min'],
  ['30', '30 min'],
  ['45', '45 min'],
  ['60', '1 hour'],
  ['end', 'End of chapter'],
] as const

const MINUTE = 60_000
const FADE_STEPS = 25
const FADE_STEP_MS = 200

/** A time in ms, or the end of the chapter that plays. */
let stopAt: number | 'end' | null = null
let fade: { volume: number; step: number; faded(): void } | null = null

const fading = ticker(() => {
  if (!fade) return
  const { volume, faded } = fade
  A.player.volume = volume * (1 - ++fade.step / FADE_STEPS)
  if (fade.step < FADE_STEPS) return
  stopAt = null
  faded()
  endFade()
}, FADE_STEP_MS)

/** The volume belongs to every sound of the page, and no control brings it back. */
export function endFade() {
  if (fade) A.player.volume = fade.volume
  fade = null
  fading.stop()
}

/** Once the stop time has come. `faded` runs in the silence. */
export function fadeWhenDue(faded: () => void) {
  if (fade || typeof stopAt !== 'number' || Date.now() < stopAt) return
  fade = { volume: A.player.volume, step: 0, faded }
  fading.start()
}

export function chooseSleep(choice: string) {
  const minutes = Number(choice)
  endFade()
  stopAt = choice === 'end' ? 'end' : minutes ? Date.now() + minutes * MINUTE : null
  if (stopAt) A.toast(minutes ? `Stops in ${minutes} minutes.` : 'Stops at the end of this chapter.')
}

export const sleepsAtChapterEnd = () => stopAt === 'end'

/** The choice nearest to the time that is left. */
export function sleepChoice() {
  if (typeof stopAt !== 'number') return stopAt ?? ''
  return String(Math.max(1, Math.round((stopAt - Date.now()) / MINUTE / 15)) * 15)
}

export function sleepWords() {
  if (typeof stopAt === 'number') return `${A.fmtTime((stopAt - Date.now()) / 1000)} left`
  return stopAt ? 'at chapter end' : ''
}
