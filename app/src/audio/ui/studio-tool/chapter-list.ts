// The Studio's left-hand column: every chapter, and how far it is.

import { h } from '../../../shell/kit/elements.ts'
import type { ChapterRow } from '../../studio/types.ts'
import { isWellInside } from '../listen/prose.ts'
import { openChapter } from './open-chapter.ts'
import { keepChildren, part } from './part.ts'
import { tool } from './tool-state.ts'
import { numbered, progressWords } from './tool-words.ts'

interface Facts {
  name: string
  ok: number
  flagged: number
  words: string
}

const share = (count: number, of: number) => (of ? (100 * count) / of : 0)

function rowOf(cid: string) {
  function open({ detail: clicks }: MouseEvent) {
    openChapter(cid)
    // After a click, Space should play the chapter, not press its row again.
    if (clicks) tool.screen?.pane.focus({ preventScroll: true })
  }
  const button = h('button.tool-chapter', { type: 'button', onclick: open })
  return part(button, ({ name, ok, flagged, words }: Facts) => {
    button.title = name
    const parts = [h('i', { style: { width: `${ok}%` } }), h('i.flagged', { style: { width: `${flagged}%` } })]
    return [h('b.one-line', name), ' ', h('span.bar', parts), h('small.one-line', words)]
  })
}

/** The list is one stop for Tab, however long the book; the arrows walk it. */
function onKey(event: KeyboardEvent) {
  if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
  const row = event.target as HTMLElement
  const next = event.key === 'ArrowDown' ? row.nextElementSibling : row.previousElementSibling
  event.preventDefault()
  event.stopPropagation()
  if (next instanceof HTMLElement) next.focus()
}

export function chapterList() {
  const element = h('nav.tool-chapters', { 'aria-label': 'Chapters', onkeydown: onKey })
  const rows = new Map<string, ReturnType<typeof rowOf>>()
  let scrolledTo: HTMLElement | undefined

  function drawRow(chapter: ChapterRow, place: number, name: string) {
    const { id, stats } = chapter
    const row = rows.get(id) ?? rowOf(id)
    const isOpen = id === tool.chapter?.id
    const { ok, flagged, lines } = stats
    rows.set(id, row)
    row.show({
      name,
      ok: share(ok, lines),
      flagged: share(flagged, lines),
      words: progressWords(chapter),
    })
    row.ariaCurrent = isOpen ? 'true' : null
    row.tabIndex = isOpen || (!tool.chapter && !place) ? 0 : -1
    return row
  }

  function draw() {
    const chapters = tool.book?.chapters ?? []
    const names = numbered(chapters.map(({ title }) => title))
    keepChildren(
      element,
      chapters.map((chapter, place) => drawRow(chapter, place, names[place])),
    )
    const open = rows.get(tool.chapter?.id ?? '')
    if (!open || open === scrolledTo) return
    scrolledTo = open
    if (!isWellInside(element, open, 0))
      element.scrollTop = open.offsetTop - (element.clientHeight - open.offsetHeight) / 2
  }

  return { element, draw }
}
