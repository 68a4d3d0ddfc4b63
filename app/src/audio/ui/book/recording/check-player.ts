// A joined chapter in the check's window: its player, and its sentences with the one being read lit.

import { h, icon, iconBtn } from '../../../../shell/kit/elements.ts'
import { slider } from '../../../../shell/kit/slider.ts'
import type { AudioAnswer } from '../../../host/table.ts'
import { note } from '../../kit/controls.ts'
import { A } from '../../kit/lib.ts'

type Chapter = AudioAnswer<'project.chapter'>
type Joined = AudioAnswer<'render.chapter'>

/** A sentence is lit this many seconds before it is heard: a jump to its start lands a hair short. */
const EARLY = 0.05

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

/** `onPick` is told how many sentences are picked. `end` stops the sound and the following. */
export function checkPlayer(key: string, chapter: Chapter, joined: Joined, onPick: (count: number) => void) {
  const { player } = A
  const places = new Map(joined.map.map(place => [place.lineId, place]))
  /** In the order they were picked. */
  const picked = new Set<string>()
  const ended = new AbortController()
  let lit: HTMLElement | undefined
  let dragging = false
  let frame = 0

  const time = h('span.check-time')
  const position = slider('Where in the chapter', { min: 0, max: joined.secs, step: 0.1 }, 0, seconds => {
    dragging = true
    showTime(seconds)
  })
  const range = position.querySelector('input')!
  const button = iconBtn('play-solid', 'Play', () => (A.playing(key) ? A.stop() : playFrom(range.valueAsNumber)), {
    class: 'check-play',
    'data-playkey': key,
  })

  function showTime(seconds: number) {
    const words = `${A.fmtTime(seconds)} / ${A.fmtTime(joined.secs)}`
    if (time.textContent !== words) range.ariaValueText = time.textContent = words
    const now = rows.findLast(({ start }) => start !== undefined && start <= seconds + EARLY)?.row
    if (now === lit) return
    lit?.removeAttribute('aria-current')
    now?.setAttribute('aria-current', 'true')
    lit = now
    if (now) scrollToMiddle(list, now)
  }

  function playFrom(wanted: number) {
    // Played to its end, it starts again.
    const seconds = wanted < joined.secs - 0.2 ? wanted : 0
    if (!A.playing(key)) A.play(joined.url, key)
    // Before the length is known, the player keeps this as the place to start at.
    player.currentTime = seconds
    position.show(seconds)
    showTime(seconds)
  }

  /** On every frame: the player's own news comes only four times a second, and the lit sentence would lag. */
  function follow() {
    cancelAnimationFrame(frame)
    if (!A.playing(key)) return
    frame = requestAnimationFrame(follow)
    if (dragging) return
    position.show(player.currentTime)
    showTime(player.currentTime)
  }

  function sentenceRow({ id, text, take }: Chapter['lines'][number]) {
    const place = places.get(id)
    const heard = take?.flag.length && `The check heard: ${take.flag.map(flag => flag.text).join('; ')}`
    const pick = () => {
      if (!picked.delete(id)) picked.add(id)
      onPick(picked.size)
    }
    const row = h(
      'li.check-row',
      { class: place?.missing && 'missing' },
      h('input', {
        type: 'checkbox',
        tabindex: -1,
        title: 'This sentence is wrong (the note is about it)',
        'aria-label': 'Pick this sentence',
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
    return { row, start: place?.t0 }
  }

  const rows = chapter.lines.filter(hasWords).map(sentenceRow)
  const list = h(
    'ol.check-rows',
    { 'aria-label': 'Sentences' },
    rows.map(({ row }) => row),
  )
  walkByArrows(list)
  time.textContent = `0:00 / ${A.fmtTime(joined.secs)}`
  position.addEventListener('change', () => {
    dragging = false
    if (A.playing(key)) player.currentTime = range.valueAsNumber
  })
  // A drag that ends where it began is no change.
  position.addEventListener('pointerup', () => setTimeout(() => (dragging = false)))
  for (const news of ['playing', 'timeupdate']) player.addEventListener(news, follow, { signal: ended.signal })

  const skipped =
    joined.missing === 1
      ? '1 sentence isn’t recorded yet, so it is skipped here.'
      : `${joined.missing} sentences aren’t recorded yet, so they are skipped here.`
  return {
    shown: [h('div.check-player', button, time, position), joined.missing > 0 && note('warn', skipped), list],
    button,
    picked,
    end() {
      ended.abort()
      cancelAnimationFrame(frame)
      A.stop()
    },
  }
}
