// Prepare's list of chapters. A row belongs to its place and is changed in place, so a tick in a book of a thousand
// chapters touches one row, and neither the keyboard nor the scroll place moves.

import { directionOf } from '../../../common/language/every-script.ts'
import { plural } from '../../../common/text.ts'
import { h, iconBtn } from '../../../shell/kit/elements.ts'
import { saveOnClose } from '../../../shell/kit/own-page.ts'
import { speak } from '../../../shell/kit/spoken.ts'
import { takeTurns } from '../../../shell/kit/turns.ts'
import { badge } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import { setWords } from '../listen/prose.ts'
import type { Draft, DraftChapter } from './draft.ts'

const PREVIEW = 140
/** More than a window shows; the rest follow between frames. */
const ROWS_AT_ONCE = 25
const BREATH_MS = 16

async function rename(draft: Draft, i: number) {
  const title = await A.prompt('Chapter title', 'Title', draft.view.chapters[i].title)
  if (title?.trim()) draft.edit({ type: 'rename', i, title })
}

/** A second press so soon was meant for the chapter that is gone, and not for the one that came into its place. */
const SECOND_PRESS_MS = 500
let removedAt = Number.NEGATIVE_INFINITY

async function remove(draft: Draft, i: number) {
  const chapter = draft.view.chapters[i]
  if (!chapter || performance.now() - removedAt < SECOND_PRESS_MS) return
  if (!(await draft.edit({ type: 'remove', i }))) return
  removedAt = performance.now()
  // The keyboard is on the next chapter's button, which is called the same.
  speak(`“${chapter.title}” is deleted.`)
}

async function openChapter(draft: Draft, i: number, button: Element) {
  const { draftId, chapters } = draft.view
  const text = await A.call('import.chapterText', draftId, i).catch(() => '')
  const movedOn = !button.isConnected || A.windowsOpen() || draft.view.chapters.length !== chapters.length
  if (!text || movedOn) return
  const area = h('textarea', { 'aria-label': 'The chapter’s text', spellcheck: 'false', value: text })
  area.setSelectionRange(0, 0)
  const shown = area.value
  let taken = shown
  // The window stays until the studio has taken the change, so that a refusal costs no typed words.
  const split = () => draft.edit({ type: 'split', i, at: area.selectionStart, text: area.value })
  async function save() {
    const text = area.value
    if (text !== taken && !(await draft.edit({ type: 'text', i, text }))) return false
    taken = text
    return true
  }
  // A quit or a reload takes the window without its question.
  const endSaveOnClose = saveOnClose(save)
  const isDone = await A.modal({
    title: chapters[i].title,
    wide: true,
    sticky: true,
    class: 'chapter-window',
    body: area,
    buttons: [
      { label: 'Close' },
      { label: 'New chapter at the cursor', icon: 'scissors', check: split, value: true },
      { label: 'Save changes', kind: 'primary', check: save, value: true },
    ],
  })
  endSaveOnClose()
  if (isDone) return
  // A quit that was called off has saved what is given up now.
  area.value = shown
  await save()
}

function chapterRow(draft: Draft, i: number, onTick: (i: number, event: MouseEvent) => void) {
  const tool = (iconName: string, tooltip: string, run: () => unknown, more = '') =>
    iconBtn(iconName, tooltip, run, { class: `sm ${more}`, 'aria-describedby': `chapter-${i}` })

  const box = h('input', { type: 'checkbox', onclick: (event: MouseEvent) => onTick(i, event) })
  const title = h('b', { id: `chapter-${i}` })
  const leftOut = badge('Left out')
  const opening = h('small')
  const words = h('div.draft-words', h('div', title, leftOut), opening)
  const before = i === 1 ? 'the chapter' : `the ${i} chapters`
  const start = `The story starts here: leave out ${before} before it`
  const read = tool('eye', 'Read it, edit it, or split it into two chapters', () => openChapter(draft, i, element))
  const join = tool('merge', 'Join with the next chapter', () => draft.edit({ type: 'merge', i }), 'join')
  const element: HTMLElement = h(
    'li.draft-chapter',
    box,
    h('span.place', i + 1),
    words,
    h(
      'div.draft-tools',
      i > 0 && tool('flag', start, () => draft.edit({ type: 'skipBefore', i })),
      read,
      tool('pencil', 'Rename', () => rename(draft, i)),
      join,
      tool('trash-2', 'Delete this chapter', () => remove(draft, i), 'danger'),
    ),
  )

  let drawn = ''
  function show(chapter: DraftChapter, count: number) {
    const { skip } = chapter
    box.checked = !skip
    const size = plural(chapter.words, 'word')
    const small = ` · ${chapter.preview.slice(0, PREVIEW)}`
    const [alone, isLast] = [count === 1, i === count - 1]
    const now = [chapter.title, size, small, skip, alone, isLast].join('\n')
    if (now === drawn) return
    drawn = now
    element.classList.toggle('left-out', skip)
    // The only chapter keeps its tick while it is left out: nothing else would bring it back.
    box.hidden = alone && !skip
    box.title = skip ? 'Left out: tick to record it' : 'Recorded: untick to leave it out'
    box.setAttribute('aria-label', `Record ${chapter.title}`)
    setWords(title, chapter.title)
    leftOut.hidden = !skip
    opening.replaceChildren(h('bdi', size), small)
    // What is cut off is the end, in Arabic on the left.
    words.dir = directionOf(chapter.preview)
    if (isLast && document.activeElement === join) read.focus()
    join.classList.toggle('absent', isLast)
  }
  return { element, show }
}

export function chapterList(draft: Draft) {
  const element = h('ol.rows.draft-chapters', { 'aria-label': 'Chapters' })
  const rows: ReturnType<typeof chapterRow>[] = []
  let lastTicked: number | null = null
  const growing = takeTurns()

  function onTick(i: number, { shiftKey, target }: MouseEvent) {
    const on = !(target as HTMLInputElement).checked
    const from = shiftKey && lastTicked !== i ? lastTicked : null
    lastTicked = i
    draft.edit(from === null ? { type: 'skip', i, on } : { type: 'skipRange', from, to: i, on })
  }

  function grow() {
    const current = growing.take()
    const { chapters } = draft.view
    for (const chapter of chapters.slice(rows.length, rows.length + ROWS_AT_ONCE)) {
      const row = chapterRow(draft, rows.length, onTick)
      row.show(chapter, chapters.length)
      rows.push(row)
      element.append(row.element)
    }
    if (rows.length === chapters.length || !element.isConnected) return
    // Only once these are on the screen: a timer alone would put more rows before the first picture.
    requestAnimationFrame(() => setTimeout(() => current() && grow(), BREATH_MS))
  }

  function draw() {
    const { chapters } = draft.view
    for (const gone of rows.splice(chapters.length)) {
      if (gone.element.contains(document.activeElement)) rows.at(-1)?.element.querySelector('input')?.focus()
      gone.element.remove()
    }
    if (lastTicked !== null && lastTicked >= chapters.length) lastTicked = null
    for (const [i, row] of rows.entries()) row.show(chapters[i], chapters.length)
    element.hidden = !chapters.length
    grow()
  }

  return { element, draw }
}
