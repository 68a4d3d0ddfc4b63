// What the Studio plays: a sentence, a list of them, a take, or the joined chapter with the text following it.

import { plural } from '../../../common/text.ts'
import { clamp } from '../../../common/values.ts'
import { takeTurns } from '../../../shell/kit/turns.ts'
import { recordedOf } from '../book/standing.ts'
import { A } from '../kit/lib.ts'
import { isWellInside } from '../listen/prose.ts'
import { isSentence, playedOn, sentencesAt, startOf } from '../listen/timeline.ts'
import { type Track, ticker, trackOf } from '../listen/track.ts'
import { heard } from './heard.ts'
import { centreLine, select } from './selection.ts'
import { lineOf, type Open, opened, selectedLine, stillOpen, tool } from './tool-state.ts'
import { isSpeakable } from './tool-words.ts'

/** Quick enough for the light to come with the voice, also at double speed. */
const TICK_MS = 50
const EDGE = 40
/** Paused nearer to the end than this, the chapter is over. */
const AT_THE_END = 0.2

export const NOT_RECORDED = 'That sentence isn’t recorded yet.'

/** A chapter that changes while it plays goes on as it was joined, and is joined anew at the next start. */
interface Joined {
  track: Track
  edition: number
  /** By sentence, the take that is in it. */
  takes: Map<string, string | undefined>
}

let joined: Joined | null = null
let joining = false
/** The key of the sentence that plays by itself or in a list. */
let lineKey = ''
let playingLine: string | null = null
/** The place at the last tick. */
let last: number | null = null
/** The speed chosen here. The player would forget it with every new sound. */
let rate: number | null = null

const starts = takeTurns()
const ticks = ticker(tick, TICK_MS)

export const chapterTrack = () => joined?.track ?? null
export const chapterPlays = () => joined?.track.playing() ?? false
export const isJoining = () => joining
export const litLine = () => playingLine
export const speed = () => rate ?? A.player.playbackRate

export function setSpeed(chosen: number) {
  rate = chosen
  keepSpeed()
}

function keepSpeed() {
  if (rate) A.player.playbackRate = rate
}

function markPlaying(id: string | null) {
  if (id === playingLine) return
  playingLine = id
  const { screen } = opened() ?? {}
  screen?.text.wear('lit', id ? [id] : [])
  const span = id && screen?.text.spanOf(id)
  if (screen && id && span && !isWellInside(screen.pane, span, EDGE)) centreLine(id)
}

export function stopPlay() {
  starts.end()
  joining = false
  if (chapterPlays() || A.playing(lineKey)) A.stop()
  ticks.stop()
  markPlaying(null)
  opened()?.screen.drawBar()
}

export function forgetJoined() {
  stopPlay()
  joined = null
}

/** A take that was made since the join is not the one that was heard. */
function countHeard({ pid, cid }: Open, id: string) {
  if (joined?.takes.get(id) === lineOf(id)?.take?.file) heard.add(pid, cid, id)
}

function tick() {
  const open = opened()
  if (!open || !joined) return ticks.stop()
  const place = joined.track.place()
  const [here = null] = sentencesAt(joined.track.map, place)
  if (playingLine && playingLine !== here && playedOn(last, place)) countHeard(open, playingLine)
  last = chapterPlays() ? place : null
  markPlaying(here)
  open.screen.drawTime()
}

// The sound may also be paused, carried on or replaced by others than the Studio.
A.onPlay(key => {
  const open = opened()
  if (!open) return
  if (!chapterPlays()) ticks.stop()
  else if (!ticks.running()) {
    last = null
    ticks.start()
  }
  if (lineKey ? key !== lineKey : key && !chapterPlays()) markPlaying(null)
  open.screen.drawBar()
})

// A joined file that is gone is made again at the next start.
A.player.addEventListener('error', () => tool.edition++)

// Single sentences

function sound(id: string, key: string, ended?: () => void) {
  lineKey = key
  A.play(lineOf(id)?.take?.url, key, ended)
  keepSpeed()
  markPlaying(id)
}

export function playLine(id: string) {
  if (!lineOf(id)?.take) return A.toast(NOT_RECORDED)
  stopPlay()
  sound(id, `line:${id}`)
}

export function playMany(ids: readonly string[]) {
  const open = opened()
  const recorded = ids.filter(id => lineOf(id)?.take)
  if (!open || !recorded.length) return A.toast('None of them are recorded yet.')

  const playFirst = ([id, ...rest]: string[]) => {
    if (!id || !stillOpen(open)) return markPlaying(null)
    if (!lineOf(id)?.take) return playFirst(rest)
    sound(id, `many:${id}`, () => {
      heard.add(open.pid, open.cid, id)
      playFirst(rest)
    })
  }
  stopPlay()
  playFirst(recorded)
  A.toast(
    `Playing ${plural(recorded.length, 'sentence')} one after another. Press M at any that sound wrong.`,
    '',
    3000,
  )
}

export function playTake(url: string, key: string) {
  stopPlay()
  A.play(url, key)
  keepSpeed()
}

// The chapter

async function join(open: Open) {
  stopPlay()
  const current = starts.take()
  const { edition } = tool
  const takes = new Map(open.chapter.lines.map(({ id, take }) => [id, take?.file]))
  joining = true
  open.screen.drawBar()
  const wanted = () => current() && stillOpen(open)
  const recording = await A.call('render.chapter', open.pid, open.cid).catch(error => wanted() && A.showFailure(error))
  if (!current()) return null
  joining = false
  if (!recording || !wanted()) return null
  const { missing } = recording
  if (missing === 1) A.toast('1 sentence isn’t recorded yet; it is skipped.', '', 3500)
  else if (missing) A.toast(`${missing} sentences aren’t recorded yet; they are skipped.`, '', 3500)
  joined = { track: trackOf(recording, `chapter:${open.cid}`), edition, takes }
  return joined.track
}

function chapterEnded() {
  const open = opened()
  // With no closing pause, the last sentence is still lit.
  if (open && joined && playingLine && playedOn(last, joined.track.place())) countHeard(open, playingLine)
  markPlaying(null)
  joined?.track.moveTo(0)
  open?.screen.drawBar()
}

const freshTrack = () => (joined?.edition === tool.edition ? joined.track : null)

async function startChapter(from: (track: Track) => number | undefined) {
  const open = opened()
  if (!open || joining) return
  const track = freshTrack() ?? (await join(open))
  if (!track) return opened()?.screen.drawBar()
  track.moveTo(from(track) ?? 0)
  if (!track.playing()) {
    lineKey = ''
    track.play(chapterEnded)
    keepSpeed()
  }
  last = null
  tick()
}

export const playFromSelection = () => startChapter(({ map }) => startOf(map, selectedLine()?.id))

export const canPlay = ({ chapter }: Open) => recordedOf(chapter.stats) > 0 || !!joined

/** The same moment in a newer join: the start of the sentence that it lay in, or was about to. */
function carriedOver(before: Track, now: Track) {
  const place = before.place()
  if (before === now) return place
  const ahead = before.map.filter(({ t1 }) => t1 > place)
  const starts = new Map(now.map.map(({ lineId, t0 }) => [lineId, t0]))
  return starts.get(ahead.find(({ lineId }) => starts.has(lineId))?.lineId ?? '')
}

export function togglePlay() {
  const open = opened()
  const before = joined?.track
  if (!open) return
  if (before?.playing()) {
    before.pause()
    ticks.stop()
    return open.screen.drawBar()
  }
  if (!canPlay(open)) return A.toast('Nothing in this chapter is recorded yet.')
  const resumes = before && !selectedLine() && before.place() > 0 && before.place() < before.secs - AT_THE_END
  return resumes ? startChapter(now => carriedOver(before, now)) : playFromSelection()
}

/** `share` is of the chapter's length. */
export function seek(share: number) {
  if (!joined?.track.playing()) return void startChapter(({ secs }) => share * secs)
  joined.track.moveTo(share * joined.track.secs)
  tick()
}

export function step(direction: -1 | 1) {
  const speakable = opened()?.chapter.lines.filter(isSpeakable) ?? []
  const ids = speakable.map(({ id }) => id)
  const from = (all: string[], place: number) => all[clamp(place + direction, 0, all.length - 1)]
  if (joined?.track.playing()) {
    const { map, moveTo } = joined.track
    // One that isn't recorded takes no time: stepping onto it would get nowhere.
    const sounding = new Set(map.filter(isSentence).map(({ lineId }) => lineId))
    const stops = ids.filter(id => sounding.has(id))
    const start = startOf(map, from(stops, Math.max(0, stops.indexOf(playingLine ?? ''))))
    if (start !== undefined) moveTo(start)
    return void tick()
  }
  const place = ids.indexOf(tool.selection.ids[0])
  const target = place < 0 ? ids[0] : from(ids, place)
  if (target) select(target, { centre: true })
}
