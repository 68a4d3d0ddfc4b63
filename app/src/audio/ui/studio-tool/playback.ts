// What the Studio plays: a sentence, a list of them, a take, or the joined chapter with the text following it.

import { plural } from '../../../common/text.ts'
import { clamp } from '../../../common/values.ts'
import { speak } from '../../../shell/kit/spoken.ts'
import { takeTurns } from '../../../shell/kit/turns.ts'
import { recordedOf } from '../book/standing.ts'
import { A } from '../kit/lib.ts'
import { type ChapterSound, chapterSound, type Rules } from '../listen/chapter-sound.ts'
import { isWellInside } from '../listen/prose.ts'
import { begunLast, sentencesIn, startOf } from '../listen/timeline.ts'
import { heard } from './heard.ts'
import { centreLine, select } from './selection.ts'
import { lineOf, type Open, opened, selectedLine, stillOpen, tool } from './tool-state.ts'
import { isSpeakable, STATUS_BADGES } from './tool-words.ts'

const EDGE = 40
/** Paused nearer to the end than this, the chapter is over. */
const AT_THE_END = 0.2

export const NOT_RECORDED = 'That sentence isn’t recorded yet.'

/** A chapter that changes while it plays goes on as it was joined, and is joined anew at the next start. */
let joined: { sound: ChapterSound; edition: number } | null = null
let joining = false
/** The key of the sentence that plays by itself or in a list. */
let aloneKey = ''
let litLine: string | null = null
/** For all that the Studio plays. */
let rate = 1

const starts = takeTurns()

export const chapterNow = () => joined?.sound ?? null
export const chapterPlays = () => joined?.sound.playing() ?? false
export const isJoining = () => joining
export const speed = () => rate

const plays = () => chapterPlays() || A.playing(aloneKey)

/** The sentence that sounds, then the selected one, then the one at which the chapter was paused. */
export const lineMeant = () => (plays() && lineOf(litLine)) || (selectedLine() ?? lineOf(litLine))

export function setSpeed(chosen: number) {
  rate = chosen
  A.player.playbackRate = chosen
}

function light(id: string | null) {
  if (id === litLine) return
  litLine = id
  const { screen } = opened() ?? {}
  screen?.text.wear('lit', id ? [id] : [])
  const span = id && screen?.text.spanOf(id)
  if (screen && id && span && !isWellInside(screen.pane, span, EDGE)) centreLine(id)
}

export function stopPlay() {
  starts.end()
  joining = false
  if (plays()) A.stop()
  light(null)
  opened()?.screen.drawBar()
}

export function forgetJoined() {
  stopPlay()
  joined = null
}

// A joined file that is gone is made again at the next start.
A.player.addEventListener('error', () => tool.edition++)

// Single sentences

A.onPlay(key => {
  if (!aloneKey || key === aloneKey) return
  aloneKey = ''
  light(null)
})

function playAlone(id: string, key: string, ended?: () => void) {
  aloneKey = key
  A.play(lineOf(id)?.take?.url, key, ended)
  A.player.playbackRate = rate
  light(id)
}

export function playLine(id: string) {
  if (!lineOf(id)?.take) return A.toast(NOT_RECORDED)
  stopPlay()
  playAlone(id, `line:${id}`)
}

export function playMany(ids: readonly string[]) {
  const open = opened()
  const recorded = ids.filter(id => lineOf(id)?.take)
  if (!open || !recorded.length) return A.toast('None of them are recorded yet.')

  const playFirst = ([id, ...rest]: string[]) => {
    if (!id || !stillOpen(open)) return
    if (!lineOf(id)?.take) return playFirst(rest)
    playAlone(id, `many:${id}`, () => {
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
  A.player.playbackRate = rate
}

// The chapter

function rulesFor(open: Open): Rules {
  const joinedTakes = new Map(open.chapter.lines.map(({ id, take }) => [id, take?.file]))
  return {
    lights: begunLast,
    speed,
    light: ([id = null]) => light(id),
    drawTimes: () => opened()?.screen.drawTime(),
    turned: () => opened()?.screen.drawBar(),
    ended() {
      joined?.sound.moveTo(0)
      light(null)
      opened()?.screen.drawBar()
    },
    heard(id) {
      // A take that was made since the join is not the one that was heard.
      if (stillOpen(open) && joinedTakes.get(id) === lineOf(id)?.take?.file) heard.add(open.pid, open.cid, id)
    },
  }
}

async function join(open: Open) {
  stopPlay()
  const current = starts.take()
  const { edition } = tool
  const rules = rulesFor(open)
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
  joined = { sound: chapterSound(recording, `chapter:${open.cid}`, rules), edition }
  return joined.sound
}

async function startChapter(from: (sound: ChapterSound) => number | undefined) {
  const open = opened()
  if (!open || joining) return
  const sound = joined?.edition === tool.edition ? joined.sound : await join(open)
  if (!sound) return opened()?.screen.drawBar()
  aloneKey = ''
  sound.moveTo(from(sound) ?? 0)
  sound.play()
}

export const playFromSelection = () => startChapter(({ map }) => startOf(map, selectedLine()?.id))

export const canPlay = ({ chapter }: Open) => recordedOf(chapter.stats) > 0 || !!joined

/** The same moment in a newer join: the start of the sentence that it lay in, or was about to. */
function carriedOver(before: ChapterSound, now: ChapterSound) {
  const place = before.place()
  if (before === now) return place
  const ahead = before.map.filter(({ t1 }) => t1 > place)
  const starts = new Map(now.map.map(({ lineId, t0 }) => [lineId, t0]))
  return starts.get(ahead.find(({ lineId }) => starts.has(lineId))?.lineId ?? '')
}

export function togglePlay() {
  const open = opened()
  const before = chapterNow()
  if (!open) return
  if (before?.playing()) return before.pause()
  if (!canPlay(open)) return A.toast('Nothing in this chapter is recorded yet.')
  const resumes = before && !selectedLine() && before.place() > 0 && before.place() < before.secs - AT_THE_END
  return resumes ? startChapter(now => carriedOver(before, now)) : playFromSelection()
}

/** `share` is of the chapter's length. */
export function seek(share: number) {
  const sound = chapterNow()
  if (sound?.playing()) sound.moveTo(share * sound.secs)
  else startChapter(({ secs }) => share * secs)
}

const neighbour = (ids: readonly string[], id: string | null, direction: -1 | 1) =>
  ids[clamp(ids.indexOf(id ?? '') + direction, 0, ids.length - 1)]

export function step(direction: -1 | 1) {
  const sound = chapterNow()
  if (sound?.playing()) {
    // One that isn't recorded takes no time: stepping onto it would get nowhere.
    const start = startOf(sound.map, neighbour(sentencesIn(sound.map), litLine, direction))
    return start === undefined ? undefined : sound.moveTo(start)
  }
  const speakable = opened()?.chapter.lines.filter(isSpeakable) ?? []
  const ids = speakable.map(({ id }) => id)
  const target = neighbour(ids, tool.selection.ids[0] ?? null, direction)
  const line = lineOf(target)
  if (!line) return
  select(line.id, { centre: true })
  speak(line.status === 'ok' ? line.text : `${STATUS_BADGES[line.status][0]}: ${line.text}`)
}
