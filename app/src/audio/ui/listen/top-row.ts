// Listen's top row: the chapter, how its text is set, and the bookmarks.

import { btn, h } from '../../../shell/kit/elements.ts'
import { pick } from '../kit/controls.ts'
import { numbered } from '../studio-tool/tool-words.ts'
import { showBookmarks } from './bookmarks.ts'
import type { Playing } from './playing.ts'
import { setWords } from './prose.ts'
import { isRecorded, type ListenRecord, textSize } from './record.ts'
import { bookOf, save, type Visit } from './visit.ts'

/**
 * The chooser stays empty until `draw` is called. `draw` can be repeated at will, as it changes
 * the same elements in place.
 */
export function topRow(visit: Visit, playing: Playing, pane: HTMLElement) {
  const { opts } = visit.record

  /** The lines break anew, and the sentence being read stays where the eye is. */
  function set(change: Partial<ListenRecord['opts']>) {
    // With several sentences lit this is the first of them in the text. With none, both
    // measurements are 0 and the pane stays put.
    const read = pane.querySelector('.lit')
    const topOf = () => read?.getBoundingClientRect().top ?? 0
    const before = topOf()
    Object.assign(opts, change)
    draw()
    // If the sentence stood at 300 and the new setting pushes it to 340, scrolling 40 further
    // brings it back to 300.
    const moved = topOf() - before
    pane.scrollTop += moved
    // `opts` is the record's own object, so the change goes out with it; while no chapter is open,
    // `save` returns without sending.
    save(visit)
  }

  const sizeButton = (label: string, title: string, by: number) =>
    btn('quiet', null, label, () => set({ size: textSize(opts.size + by) }), { title, 'aria-label': title })

  const chooser = h('select', { title: 'Chapter', 'aria-label': 'Chapter' })
  // Fires for a person's choice only: setting `value` from code, as `drawChapters` does, sends no
  // change event and so can't switch the chapter.
  chooser.addEventListener('change', () => playing.changeTo(chooser.value))
  const easy = btn('quiet', null, 'Easier reading', () => set({ easy: !opts.easy }), {
    title: 'A plainer letter shape, more space between letters, words and lines',
  })
  const bookmarks = btn('quiet', 'list', 'Bookmarks', () => showBookmarks(visit, playing))

  /** In place, for the list may be open while a chapter gets recorded. */
  function drawChapters() {
    const { chapters } = bookOf(visit)
    const names = numbered(chapters.map(({ title }) => title))
    // Adds empty options or cuts surplus ones from the end; those that remain are reused and
    // filled in below.
    chooser.length = chapters.length
    chapters.forEach((chapter, place) => {
      const option = chooser.options[place]
      option.value = chapter.id
      option.disabled = !isRecorded(chapter)
      setWords(option, `${names[place]}${option.disabled ? ' (not recorded)' : ''}`)
    })
    // Without an open chapter the empty value matches no chapter's id, so the chooser shows none
    // as selected.
    const open = visit.chapter?.id ?? ''
    if (chooser.value !== open) chooser.value = open
  }

  function draw() {
    const count = visit.record.bookmarks.length
    drawChapters()
    pane.style.setProperty('--size', `${opts.size}px`)
    pane.classList.toggle('easy', opts.easy)
    easy.ariaPressed = String(opts.easy)
    setWords(bookmarks.lastElementChild!, count ? `Bookmarks (${count})` : 'Bookmarks')
  }

  const sizes = [sizeButton('A−', 'Smaller text', -2), sizeButton('A+', 'Larger text', 2)]
  return { element: h('div.listen-top', pick(chooser), sizes, easy, bookmarks), draw }
}
