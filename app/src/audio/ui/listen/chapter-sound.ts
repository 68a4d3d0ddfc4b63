// A chapter that plays, with its text following. Listen, the Studio and the check of a chapter all play this one, each by
// its own rules.

import { A } from '../kit/lib.ts'
import { heardBetween, type Light } from './timeline.ts'
import { type Recording, ticker, trackOf } from './track.ts'

/** Quick enough for the light to come with the voice, also at double speed. */
const FOLLOW_MS = 40
const TIMES_MS = 120

export interface Rules {
  lights: Light
  /** Asked at every start: the player forgets it with each sound, so that no other sound is heard at this one's speed. */
  speed(): number
  /** The last one is being read; one before it has only just ended. */
  light(ids: readonly string[]): void
  /** Also after every move. */
  drawTimes(): void
  /** It plays, or has stopped before its end, whoever did that. */
  turned(): void
  ended(): void
  /** A sentence was played to its end. */
  heard?(id: string): void
}

export function chapterSound(recording: Recording, key: string, rules: Rules) {
  const { secs, map } = recording
  const track = trackOf(recording, key, hear)
  const following = ticker(follow, FOLLOW_MS)
  const times = ticker(rules.drawTimes, TIMES_MS)
  let lit: readonly string[] = []
  /** The place at the last look; null after a pause or a move, over which no sentence counts as heard. */
  let last: number | null = null

  function light(ids: readonly string[]) {
    if (ids.join() === lit.join()) return
    lit = ids
    rules.light(ids)
  }

  function follow() {
    const place = track.place()
    for (const id of heardBetween(map, last, place)) rules.heard?.(id)
    last = place
    light(rules.lights(map, place, lit))
  }

  function hear() {
    const plays = track.playing()
    if (plays === following.running()) return
    if (plays) {
      last = null
      following.start()
      times.start()
    } else {
      following.stop()
      times.stop()
      follow()
      last = null
      if (A.player.ended) return
    }
    rules.turned()
  }

  function moveTo(place: number) {
    track.moveTo(place)
    last = null
    light(rules.lights(map, track.place(), []))
    rules.drawTimes()
  }

  return {
    recording,
    secs,
    map,
    place: track.place,
    playing: track.playing,
    isLost: track.isLost,
    load: track.load,
    moveTo,
    /** The sentences that are lit. */
    lit: () => lit,
    play() {
      if (track.playing()) return
      track.play(rules.ended)
      A.player.playbackRate = rules.speed()
    },
    pause() {
      track.pause()
      hear()
    },
  }
}

export type ChapterSound = ReturnType<typeof chapterSound>
