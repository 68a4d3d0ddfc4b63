// The Studio's play bar. Its controls are made once and changed in place.

import { btn, h, iconBtn } from '../../../shell/kit/elements.ts'
import { toRecordOf } from '../book/standing.ts'
import { listBox, pick } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import { playButton } from '../listen/play-button.ts'
import { setWords } from '../listen/prose.ts'
import { scrubber } from '../listen/scrubber.ts'
import { part } from './part.ts'
import { canPlay, chapterNow, chapterPlays, isJoining, seek, setSpeed, speed, step, togglePlay } from './playback.ts'
import { markCurrent } from './proof.ts'
import { opened, tool } from './tool-state.ts'
import { openLength } from './tool-words.ts'

const SPEEDS = [0.75, 1, 1.25, 1.5, 2]

const length = () => chapterNow()?.secs ?? (tool.chapter ? openLength(tool.chapter) : 0)

/** Where the sentences to check begin, as shares of the joined chapter. */
function problemPlaces() {
  const sound = chapterNow()
  const flagged = new Set(tool.chapter?.lines.flatMap(({ id, status }) => (status === 'flagged' ? id : [])))
  return sound?.map.flatMap(({ lineId, t0 }) => (flagged.has(lineId) ? t0 / sound.secs : [])) ?? []
}

export function playBar() {
  const main = playButton(togglePlay)
  const mark = btn('quiet', 'flag', 'Mark', markCurrent, {
    title: 'Mark the sentence playing (or selected) as wrong; it goes in the “to check” list (M)',
  })
  const time = h('span.clock')
  const nothing = part(h('small.dim.tool-nothing'), (count: number) => [
    'Nothing recorded yet. Press ',
    h('b', `Record ${count}`),
    ' above the text.',
  ])
  const slider = scrubber(place => seek(place / length()))
  const list = listBox(
    SPEEDS.map(rate => [String(rate), `${rate}×`]),
    { title: 'Playback speed (doesn’t change the recording)', 'aria-label': 'Playback speed', value: String(speed()) },
  )
  list.addEventListener('change', () => setSpeed(Number(list.value)))

  const element = h(
    'div.play-bar.tool-bar',
    { role: 'group', 'aria-label': 'Player', hidden: true },
    main.element,
    iconBtn('skip-back', 'The sentence before', () => step(-1)),
    iconBtn('skip-forward', 'The next sentence', () => step(1)),
    mark,
    time,
    nothing,
    slider.element,
    pick(list),
  )

  function drawTime() {
    const open = opened()
    const place = chapterNow()?.place() ?? 0
    setWords(time, `${A.fmtTime(place)} / ${A.fmtTime(length())}`)
    slider.show(place, open && canPlay(open) ? length() : 0, chapterPlays())
  }

  function draw() {
    const open = opened()
    if (!open) return
    const recorded = canPlay(open)
    const look = isJoining() ? 'loading' : chapterPlays() ? 'playing' : 'paused'
    element.hidden = false
    const press = look === 'playing' ? 'Pause (Space)' : 'Play the chapter (Space)'
    main.show(look, recorded ? press : 'Nothing recorded in this chapter yet', recorded)
    mark.hidden = !recorded
    time.hidden = !recorded
    nothing.hidden = recorded
    nothing.show(toRecordOf(open.chapter.stats))
    slider.mark(problemPlaces())
    drawTime()
  }

  return { element, draw, drawTime }
}
