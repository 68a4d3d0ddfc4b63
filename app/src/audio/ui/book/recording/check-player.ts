// A joined chapter in the check's window: its player, and its sentences with the one being read lit.

import { h, icon, iconBtn } from '../../../../shell/kit/elements.ts'
import { slider } from '../../../../shell/kit/slider.ts'
import type { AudioAnswer } from '../../../host/table.ts'
import { note } from '../../kit/controls.ts'
import { A } from '../../kit/lib.ts'
import { chapterSound } from '../../listen/chapter-sound.ts'
import { setWords } from '../../listen/prose.ts'
import { begunLast } from '../../listen/timeline.ts'

type Chapter = AudioAnswer<'project.chapter'>
type Joined = AudioAnswer<'render.chapter'>

/** Paused nearer to the end than this, the chapter is over. */
const AT_THE_END = 0.2

const hasWords = ({ spoken, text }: Chapter['lines'][number]) => /[\p{L}\p{N}]/u.test(spoken ?? text)

function scrollToMiddle(list: HTMLElement, row: HTMLElement) {
  const top = row.offsetTop - list.scrollTop
  if (top >= 0 && top + row.offsetHeight <= list.clientHeight) return
  const behavior = matchMedia('(prefers-reduced-motion: reduce)').matches ? 'auto' : 'smooth'
  list.scrollTo({ top: row.offsetTop - (list.clientHeight - row.offsetHeight) / 2, behavior })
}

/** Tab stops at one sentence only, however long the chapter is: up and down lead to the others. */
function walkByArrows(list: HTMLElement) {
  let stop: Element | null = null
  function stopAt(row: Element | null) {
    for (const control of stop?.children ?? []) control.setAttribute('tabindex', '-1')
    for (const control of row?.children ?? []) control.setAttribute('tabindex', '0')
    stop = row
  }
  stopAt(list.firstElementChild)
  list.addEventListener('focusin', ({ target }) => stopAt((target as Element).closest('li') ?? stop))
  list.addEventListener('keydown', event => {
    const next = { ArrowDown: stop?.nextElementSibling, ArrowUp: stop?.previousElementSibling }[event.key]
    if (!next) return
    event.preventDefault()
    next.querySelector<HTMLElement>((event.target as Element).localName)?.focus()
  })
}

/** `onPick` is told how many sentences are picked. */
export function checkPlayer(key: string, chapter: Chapter, joined: Joined, onPick: (count: number) => void) {
  const places = new Map(joined.map.map(place => [place.lineId, place]))
  /** In the order they were picked. */
  const picked = new Set<string>()
  let lit: HTMLElement | undefined
  /** The slider is under the person's hand, and shows where it would go. */
  let dragging = false

  const sound = chapterSound(joined, key, {
    lights: begunLast,
    speed: () => 1,
    light: ids => dragging || light(ids),
    drawTimes: () => dragging || showPlace(),
    turned: showPlace,
    ended: showPlace,
  })
  const time = h('span.check-time')
  const position = slider('Where in the chapter', { min: 0, max: joined.secs, step: 0.1 }, 0, seconds => {
    dragging = true
    showTime(seconds)
    light(begunLast(joined.map, seconds))
  })
  const range = position.querySelector('input')!
  const button = iconBtn('play-solid', 'Play', () => (sound.playing() ? sound.pause() : playFrom(sound.place())), {
    class: 'check-play',
    'data-playkey': key,
  })

  function showTime(seconds: number) {
    const words = `${A.fmtTime(seconds)} / ${A.fmtTime(joined.secs)}`
    setWords(time, words)
    range.ariaValueText = words
  }

  function showPlace() {
    position.show(sound.place())
    showTime(sound.place())
  }

  function light([id]: readonly string[]) {
    lit?.removeAttribute('aria-current')
    lit = rows.get(id)
    lit?.setAttribute('aria-current', 'true')
    if (lit) scrollToMiddle(list, lit)
  }

  function playFrom(seconds: number) {
    // Played to its end, it starts again.
    sound.moveTo(seconds < joined.secs - AT_THE_END ? seconds : 0)
    sound.play()
  }

  function sentenceRow({ id, text, take }: Chapter['lines'][number]) {
    const place = places.get(id)
    const heard = take?.flag.length && `The check heard: ${take.flag.map(flag => flag.text).join('; ')}`
    const pick = () => {
      if (!picked.delete(id)) picked.add(id)
      onPick(picked.size)
    }
    return h(
      'li.check-row',
      { class: place?.missing && 'missing' },
      h('input', {
        type: 'checkbox',
        tabindex: -1,
        title: 'This sentence is wrong (the note is about it)',
        'aria-label': `Pick this sentence: ${text}`,
        onchange: pick,
      }),
      h(
        'button.check-sentence',
        { type: 'button', tabindex: -1, onclick: () => place && playFrom(place.t0) },
        h('small.dim', place && !place.missing ? A.fmtTime(place.t0) : '—'),
        ' ',
        h('span', text),
        heard ? h('span.to-check', { role: 'img', title: heard, 'aria-label': heard }, icon('flag', 'sm')) : null,
      ),
    )
  }

  const rows = new Map(chapter.lines.filter(hasWords).map(line => [line.id, sentenceRow(line)]))
  const list = h('ol.check-rows', { 'aria-label': 'Sentences' }, [...rows.values()])
  walkByArrows(list)
  showTime(0)
  position.addEventListener('change', () => {
    dragging = false
    sound.moveTo(range.valueAsNumber)
  })
  // A drag that ends where it began is no change.
  position.addEventListener('pointerup', () =>
    setTimeout(() => {
      if (!dragging) return
      dragging = false
      showPlace()
      light(sound.lit())
    }),
  )
  // Read ahead, so that it begins with the press; but what is being heard plays on.
  if (A.player.paused) sound.load()

  const skipped =
    joined.missing === 1
      ? '1 sentence isn’t recorded yet, so it is skipped here.'
      : `${joined.missing} sentences aren’t recorded yet, so they are skipped here.`
  return {
    shown: [h('div.check-player', button, time, position), joined.missing > 0 && note('warn', skipped), list],
    button,
    picked,
    end: () => A.stop(),
  }
}
