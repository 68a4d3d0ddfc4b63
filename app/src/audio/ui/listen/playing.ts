// Listen's sound: opening chapters, playing them one after another, and following them in the text.

import { clamp } from '../../../common/values.ts'
import { takeTurns } from '../../../shell/kit/turns.ts'
import { A } from '../kit/lib.ts'
import { chapterSound, type Rules } from './chapter-sound.ts'
import { heardQueue } from './heard.ts'
import { neighbourOf } from './record.ts'
import { skipped } from './scrubber.ts'
import { chooseSleep, endFade, fadeWhenDue, sleepsAtChapterEnd } from './sleep.ts'
import { glowing, type Moment, momentAt, placeOf } from './timeline.ts'
import { newestOf, type Recording } from './track.ts'
import { bookOf, isPlaying, isShown, save, saveWhenDue, type Visit } from './visit.ts'

const HEARD_MS = 10_000

export const BACK = -15
export const FORWARD = 30
export const START: Moment = { t: 0 }

const heard = heardQueue(HEARD_MS)

export function playingOf(visit: Visit, left: () => void) {
  const openings = takeTurns()

  const rulesFor = (cid: string): Rules => ({
    lights: glowing,
    speed: () => visit.record.opts.rate,
    light: visit.screen.light,
    heard: id => heard.add(visit.book.id, cid, id),
    drawTimes() {
      if (!isShown(visit)) return leave()
      visit.screen.drawTimes()
      if (!isPlaying(visit)) return
      fadeWhenDue(fallAsleep)
      saveWhenDue(visit)
    },
    turned() {
      // Another sound has taken its place, and would begin in the middle of the fade.
      if (!isPlaying(visit) && !A.player.paused) endFade()
      if (!isPlaying(visit)) save(visit)
      visit.screen.drawBar()
    },
    ended: chapterEnded,
  })

  const soundOf = (recording: Recording, cid: string) => chapterSound(recording, `listen:${cid}`, rulesFor(cid))

  function fallAsleep() {
    if (visit.opening) visit.opening.plays = false
    pause()
    visit.screen.drawBar()
    if (isShown(visit)) A.toast('Sleep timer: stopped. Your place is kept.')
  }

  const stopHearing = A.onPlay(() => isShown(visit) || leave())
  let hasLeft = false

  function leave() {
    if (hasLeft) return
    hasLeft = true
    stopHearing()
    openings.end()
    if (isPlaying(visit)) A.stop()
    endFade()
    left()
  }

  /** Its chapter was checked meanwhile, and may have other takes: the same moment is elsewhere. */
  function followNewJoin() {
    const { track, chapter } = visit
    const newest = track && newestOf(track.recording)
    if (!newest || !chapter || newest === track.recording) return
    const moment = momentAt(track.map, track.place())
    visit.track = soundOf(newest, chapter.id)
    jumpTo(placeOf(newest.map, moment))
  }

  function play() {
    followNewJoin()
    const { track, chapter } = visit
    if (track?.isLost() && chapter) return void open(chapter.id, momentAt(track.map, track.place()), true)
    track?.play()
  }

  const pause = () => visit.track?.pause()

  function chapterEnded() {
    if (!isShown(visit)) return
    const next = neighbour(1)
    if (sleepsAtChapterEnd()) {
      chooseSleep('')
      A.toast('Stopped at the end of the chapter (sleep timer).')
    } else if (next) return void open(next, START, true)
    else A.toast('That’s the end of what is recorded.')
    visit.screen.drawBar()
    save(visit)
  }

  const jumpTo = (place: number) => visit.track?.moveTo(place)

  function moveTo(place: number) {
    if (!visit.track) return
    jumpTo(place)
    save(visit)
  }

  /** False when another chapter was asked for meanwhile, or Listen was left. */
  async function open(cid: string, from: Moment, plays: boolean) {
    const turn = openings.take()
    const current = () => turn() && isShown(visit)
    const { screen, book } = visit
    const opening = { cid, plays }
    visit.opening = opening
    if (isPlaying(visit)) A.stop()
    heard.flush()
    try {
      const chapter = await A.call('project.chapter', book.id, cid)
      if (!current()) return false
      if (isPlaying(visit)) A.stop()
      Object.assign(visit, { chapter, track: null, from })
      screen.drawTop()
      screen.drawText()
      screen.drawBar()

      const recording = await A.call('render.chapter', book.id, cid)
      if (!current()) return false
      // The next visit tells by this length whether the chapter was finished.
      const row = bookOf(visit).chapters.find(({ id }) => id === cid)
      if (row) row.renderedSecs = recording.secs
      visit.track = soundOf(recording, cid)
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
    jumpTo(clamp(placeOf(visit.track.map, from), 0, visit.track.secs - 1))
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
  const changeTo = (cid: string) => open(cid, START, isPlaying(visit) || !!visit.opening?.plays)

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
      if (isPlaying(visit)) A.player.playbackRate = rate
      save(visit)
    },
  }
}

export type Playing = ReturnType<typeof playingOf>
