// A joined chapter on the page's one player. That player forgets its place with every address it is given, and any
// other sound may take it over, so the track keeps its own.

import { clamp } from '../../../common/values.ts'
import { mediaAddress } from '../../../shell/kit/own-page.ts'
import type { AudioAnswer } from '../../host/table.ts'
import { A } from '../kit/lib.ts'

export type Recording = AudioAnswer<'render.chapter'>

/** The track that gave the player its address last. */
let holder: { takeMetadata(): void } | null = null

A.player.addEventListener('loadedmetadata', () => holder?.takeMetadata())

export function trackOf({ url, secs, map }: Recording, key: string) {
  const { player } = A
  const address = new URL(mediaAddress(url), location.href).href
  let known = 0
  /** The player has the address, and can't be moved before it knows the length. */
  let loading = false

  const holds = () => holder === hold && player.src === address

  const hold = {
    takeMetadata() {
      if (!holds()) return
      loading = false
      if (known) player.currentTime = known
    },
  }

  function place() {
    if (holds() && !loading) known = player.currentTime
    return known
  }

  function takePlayer() {
    place()
    holder = hold
    loading = true
  }

  return {
    secs,
    map,
    place,
    playing: () => holds() && A.playing(key),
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
      if (A.playing(key)) A.stop()
      takePlayer()
      A.play(url, key, () => {
        place()
        ended()
      })
    },
    pause() {
      if (holds()) player.pause()
    },
  }
}

export type Track = ReturnType<typeof trackOf>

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
