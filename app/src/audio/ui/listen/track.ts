// A joined chapter on the page's one player. That player forgets its place with every address it is given, and any
// other sound may take it over, so the track keeps its own.

import { clamp } from '../../../common/values.ts'
import { mediaAddress } from '../../../shell/kit/own-page.ts'
import type { AudioAnswer } from '../../host/table.ts'
import { A } from '../kit/lib.ts'

export type Recording = AudioAnswer<'render.chapter'>

/** By their files, which every join of a chapter writes anew: what was joined last. */
const joined = new Map<string, Recording>()

const fileOf = ({ url }: Recording) => url.split('?')[0]

/** What the file of a recording holds by now: the chapter may have been joined again, as for its check. */
export const newestOf = (recording: Recording) => joined.get(fileOf(recording)) ?? recording

/** The track that gave the player its address last. */
let holder: { takeMetadata(): void; hear(): void; lose(): void } | null = null

A.player.addEventListener('loadedmetadata', () => holder?.takeMetadata())
A.player.addEventListener('error', () => holder?.lose())
A.onPlay(() => holder?.hear())

/** `hear` is told whenever it may have begun or stopped, whoever did that: the person, the system, another sound. */
export function trackOf(recording: Recording, key: string, hear: () => void) {
  const { player } = A
  const { url, secs } = recording
  joined.set(fileOf(recording), recording)
  const address = new URL(mediaAddress(url), location.href).href
  let known = 0
  /** The player has the address, and can't be moved before it knows the length. */
  let loading = false
  let lost = false

  const holds = () => holder === hold && player.src === address

  const hold = {
    hear,
    takeMetadata() {
      if (!holds()) return
      loading = false
      if (known) player.currentTime = known
    },
    lose() {
      lost ||= holds()
    },
  }

  function place() {
    // At its end the player may stand a hair short of the length.
    if (holds() && !loading) known = player.ended ? secs : player.currentTime
    return known
  }

  function takePlayer() {
    place()
    // Whatever plays hears of its stop while the player is still its own.
    if (!player.paused) A.stop()
    holder = hold
    loading = true
  }

  return {
    place,
    playing: () => holds() && A.playing(key),
    /** Its file is gone or damaged: only a new join can be played. */
    isLost: () => lost,
    moveTo(to: number) {
      known = clamp(to, 0, secs)
      if (holds() && !loading) player.currentTime = known
    },
    /** Has the player read it ahead, in silence. */
    load() {
      A.stop()
      takePlayer()
      player.src = address
    },
    play(ended: () => unknown) {
      takePlayer()
      A.play(url, key, ended)
    },
    pause() {
      if (holds()) player.pause()
    },
  }
}

/** A timer that runs at most once at a time. */
export function ticker(work: () => void, ms: number) {
  let timer: ReturnType<typeof setInterval> | undefined
  return {
    running: () => timer !== undefined,
    start() {
      timer ??= setInterval(work, ms)
    },
    stop() {
      clearInterval(timer)
      timer = undefined
    },
  }
}
