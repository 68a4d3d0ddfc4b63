// Listen's sound: opening chapters, playing them one after another, and following them in the text.

import { clamp } from '../../../common/values.ts'
import { takeTurns } from '../../../shell/kit/turns.ts'
import { A } from '../kit/lib.ts'
import { heardQueue } from './heard.ts'
import { neighbourOf } from './record.ts'
import { skipped } from './scrubber.ts'
import { chooseSleep, endFade, fadeWhenDue, sleepsAtChapterEnd } from './sleep.ts'
import { AFTERGLOW, playedOn, sentencesAt } from './timeline.ts'
import { ticker, trackOf } from './track.ts'
import { bookOf, isPlaying, isShown, save, saveWhenDue, type Visit } from './visit.ts'

const TICK_MS = 200
/** The light has a quicker beat than the times, so that the eye finds it with the voice. */
const FOLLOW_MS = 40
const HEARD_MS = 10_000

export const BACK = -15
export const FORWARD = 30

const heard = heardQueue(HEARD_MS)

export function playingOf(visit: Visit, left: () => void) {
  const openings = takeTurns()
  const ticks = ticker(tick, TICK_MS)
  const following = ticker(() => follow(), FOLLOW_MS)
  let lit: string[] = []
  /** The place at the last look; null after a pause or a jump, which let no sentence count as heard. */
  let last: number | null = null

  function light(ids: string[]) {
    if (ids.join() === lit.join()) return
    lit = ids
    visit.screen.light(ids)
  }

  function countHeard(ids: readonly string[]) {
    for (const id of ids) if (visit.chapter) heard.add(visit.book.id, visit.chapter.id, id)
  }

  function follow() {
    if (!visit.track) return
    const place = visit.track.place()
    const here = sentencesAt(visit.track.map, place, AFTERGLOW)
    if (playedOn(last, place)) countHeard(lit.filter(id => !here.includes(id)))
    last = isPlaying(visit) ? place : null
    // Only a sentence that was lit glows on beside the next one.
    light(here.filter((id, at) => at === here.length - 1 || lit.includes(id)))
  }

  function stopTicks() {
    ticks.stop()
    following.stop()
  }

  function tick() {
    if (!isShown(visit)) return leave()
    visit.screen.drawTimes()
    fadeWhenDue(fallAsleep)
    saveWhenDue(visit)
  }

  function fallAsleep() {
    if (visit.opening) visit.opening.plays = false
    pause()
    if (isShown(visit)) A.toast('Sleep timer: stopped. Your place is kept.')
  }

  /** The sound may also be paused, carried on or replaced by others than Listen. */
  function onSound(key: string | null) {
    if (!isShown(visit)) return leave()
    if (isPlaying(visit) === ticks.running()) return
    if (key && !isPlaying(visit)) endFade()
    if (isPlaying(visit)) {
      last = null
      ticks.start()
      following.start()
    } else {
      stopTicks()
      if (!A.player.ended) save(visit)
    }
    visit.screen.drawBar()
  }

  const stopHearing = A.onPlay(onSound)
  let hasLeft = false

  function leave() {
    if (hasLeft) return
    hasLeft = true
    stopHearing()
    stopTicks()
    openings.end()
    if (isPlaying(visit)) {
      save(visit)
      A.stop()
    }
    endFade()
    left()
  }

  function setRate(rate: number) {
    A.player.defaultPlaybackRate = rate
    A.player.playbackRate = rate
  }

  function play() {
    if (!visit.track || isPlaying(visit)) return
    setRate(visit.record.opts.rate)
    visit.track.play(chapterEnded)
  }

  function pause() {
    stopTicks()
    visit.track?.pause()
    save(visit)
    visit.screen.drawBar()
  }

  function chapterEnded() {
    if (!isShown(visit) || !visit.track) return
    // With no closing pause, the last sentence is still lit.
    if (playedOn(last, visit.track.place())) countHeard(lit)
    const next = neighbour(1)
    if (sleepsAtChapterEnd()) {
      chooseSleep('')
      A.toast('Stopped at the end of the chapter (sleep timer).')
    } else if (next) return void open(next, 0, true)
    else A.toast('That’s the end of what is recorded.')
    visit.screen.drawBar()
    save(visit)
  }

  function jumpTo(place: number) {
    if (!visit.track) return
    visit.track.moveTo(place)
    last = null
    light(sentencesAt(visit.track.map, visit.track.place(), AFTERGLOW).slice(-1))
    visit.screen.drawTimes()
  }

  function moveTo(place: number) {
    if (!visit.track) return
    jumpTo(place)
    save(visit)
  }

  /** False when another chapter was asked for meanwhile, or Listen was left. */
  async function open(cid: string, place: number, plays: boolean) {
    const turn = openings.take()
    const current = () => turn() && isShown(visit)
    const { screen, book } = visit
    const opening = { cid, plays }
    visit.opening = opening
    stopTicks()
    heard.flush()
    if (isPlaying(visit)) A.stop()
    try {
      const chapter = await A.call('project.chapter', book.id, cid)
      if (!current()) return false
      if (isPlaying(visit)) A.stop()
      Object.assign(visit, { chapter, track: null, from: place })
      lit = []
      screen.drawTop()
      screen.drawText()
      screen.drawBar()

      const recording = await A.call('render.chapter', book.id, cid)
      if (!current()) return false
      // The next visit tells by this length whether the chapter was finished.
      const row = bookOf(visit).chapters.find(({ id }) => id === cid)
      if (row) row.renderedSecs = recording.secs
      visit.track = trackOf(recording, `listen:${cid}`)
    } catch (error) {
      if (!current()) return false
      visit.opening = null
      if (visit.chapter) A.showFailure(error)
      else screen.showFailure(error)
      screen.drawTop()
      screen.drawBar()
      return false
    }
    visit.opening = null
    jumpTo(clamp(place, 0, visit.track.secs - 1))
    if (opening.plays) play()
    else if (!A.windowsOpen()) visit.track.load()
    screen.drawBar()
    save(visit)
    return true
  }

  /** Counted from the chapter on its way, so that quick steps go as far as slow ones. */
  const neighbour = (direction: -1 | 1) =>
    neighbourOf(bookOf(visit).chapters, visit.opening?.cid || visit.chapter?.id || '', direction)

  /** A second step, taken before the first one's chapter is there, plays on too. */
  const changeTo = (cid: string) => open(cid, 0, isPlaying(visit) || !!visit.opening?.plays)

  return {
    open,
    changeTo,
    neighbour,
    play,
    pause,
    jumpTo,
    moveTo,
    leave,
    toggle: () => (isPlaying(visit) ? pause() : play()),
    skip: (by: number) => visit.track && moveTo(skipped(visit.track.place(), by, visit.track.secs)),
    step(direction: -1 | 1) {
      const cid = neighbour(direction)
      if (cid) changeTo(cid)
    },
    setSpeed(rate: number) {
      visit.record.opts.rate = rate
      setRate(rate)
      save(visit)
    },
  }
}

export type Playing = ReturnType<typeof playingOf>
