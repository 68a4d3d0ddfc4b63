// The search in the open chapter, above its text.

import { plural } from '../../../common/text.ts'
import { btn, h, icon, iconBtn } from '../../../shell/kit/elements.ts'
import { A } from '../kit/lib.ts'
import { setWords } from '../listen/prose.ts'
import { findInBook } from './find.ts'
import { playMany } from './playback.ts'
import { select, selectMany } from './selection.ts'
import { type ChapterText, paintRanges } from './text.ts'
import { tool } from './tool-state.ts'
import { onThisComputer, patternOf } from './tool-words.ts'

/**
 * Finds the sought words in the open chapter, paints the matches and steps through the sentences
 * that hold them. The field's words go into `tool.sought`, `draw` works out the matching sentences
 * from them, and `paint` shows the result, so that a step from hit to hit only has to paint again.
 * A hit is a sentence: one with two matches counts once, though both are painted. The hits are ids
 * from the last `draw`, which has to run again when the chapter changes.
 */
const TYPING_MS = 120

function rangesIn(words: Text | undefined, pattern: RegExp) {
  if (!words) return []
  // `matchAll` throws on a pattern without the global flag, so `patternOf` has to set it.
  return [...words.data.matchAll(pattern)].map(({ index, 0: found }) => {
    const range = new Range()
    range.setStart(words, index)
    range.setEnd(words, index + found.length)
    return range
  })
}

function counterWords(hits: number, current: number | null) {
  if (!tool.sought) return ''
  if (!hits) return 'Not here'
  // Places count from 0 and the words from 1: place 2 among 7 hits begins with “3 of ”.
  return `${current === null ? '' : `${current + 1} of `}${plural(hits, 'sentence')}`
}

export function searchBar(text: ChapterText) {
  let hits: string[] = []
  /** Its place in `hits`. */
  let current: number | null = null

  const name = 'Search this chapter'
  const field = h('input', { type: 'search', placeholder: name, 'aria-label': name, value: tool.sought })
  const counter = h('small.dim.search-count', { role: 'status' })
  const all = btn('sm quiet', null, 'Select all', () => selectMany(hits, tool.sought, null), {
    title: 'Select every sentence it matches, to fix them together',
  })
  const play = btn('sm quiet', 'play', 'Play it', () => playMany(hits), {
    title: 'Hear every sentence it matches, one after another (to check how a name is said)',
  })
  const whole = btn('sm quiet search-whole', 'book-open', 'Search whole book…', () => findInBook(field.value.trim()), {
    title: `Search the whole book, or replace a word everywhere (${onThisComputer('⇧⌘F', 'Ctrl+Shift+F')})`,
    'aria-label': 'Search whole book…',
  })
  const element = h(
    'div.tool-search',
    { role: 'search', hidden: true },
    h('div.search-field', icon('search', 'sm'), field),
    h(
      'div.search-hits',
      counter,
      iconBtn('chevron-up', 'The match before (Shift+Enter)', () => goToHit(-1), { class: 'sm' }),
      iconBtn('chevron-down', 'The next match (Enter)', () => goToHit(1), { class: 'sm' }),
      all,
      play,
    ),
    whole,
  )

  function paint() {
    const pattern = patternOf(tool.sought)
    const ranges = hits.map(id => rangesIn(text.wordsOf(id), pattern))
    // There is one list of ranges per hit, so `place` and `current` mean the same index. Both
    // names are painted each time, and an empty list clears what was there.
    paintRanges('xa-hit', ranges.filter((_, place) => place !== current).flat())
    paintRanges('xa-hit-on', current === null ? [] : ranges[current])
    setWords(counter, counterWords(hits.length, current))
    setWords(all.lastElementChild!, `Select all ${hits.length}`)
    setWords(play.lastElementChild!, hits.length > 1 ? `Play all ${hits.length}` : 'Play it')
    all.hidden = hits.length < 2
    play.hidden = !hits.length
    element.classList.toggle('seeking', !!tool.sought)
  }

  function draw() {
    const pattern = patternOf(tool.sought)
    const lines = tool.sought ? (tool.chapter?.lines ?? []) : []
    // `search` ignores the `lastIndex` of a global pattern, so one pattern can serve all lines.
    // `test` would start part way into the line after a match.
    hits = lines.flatMap(line => (line.text.search(pattern) < 0 ? [] : line.id))
    // A redraw keeps the place where it can: place 4 becomes 2 when only 3 hits are left.
    if (current !== null) current = hits.length ? Math.min(current, hits.length - 1) : null
    element.hidden = !tool.chapter
    paint()
  }

  /** The typing's wait may end after Enter has gone to a hit: the same words change nothing. */
  function takeWords() {
    // The delayed call can also come after the field has left the page.
    if (!field.isConnected || field.value.trim() === tool.sought) return
    tool.sought = field.value.trim()
    current = null
    draw()
  }

  function goToHit(direction: -1 | 1) {
    // Enter may come before the typing's wait is over, so the hits are brought up to date first.
    takeWords()
    if (!hits.length) return
    // With no place yet, Enter counts from -1 and lands on 0. Shift+Enter counts from 0: with 5
    // hits, (0 - 1 + 5) % 5 gives 4, the last.
    const from = current ?? (direction > 0 ? -1 : 0)
    current = (from + direction + hits.length) % hits.length
    paint()
    select(hits[current], { centre: true, words: tool.sought })
  }

  field.addEventListener('input', A.debounce(takeWords, TYPING_MS))
  field.addEventListener('keydown', event => {
    // While an input method is composing, Enter and Escape belong to it.
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return
    event.preventDefault()
    event.stopPropagation()
    if (event.key === 'Enter') return goToHit(event.shiftKey ? -1 : 1)
    field.value = ''
    takeWords()
    tool.screen?.pane.focus({ preventScroll: true })
  })

  function focus() {
    field.focus()
    field.select()
  }

  return { element, draw, focus }
}
