// Find in the book: a word or phrase in every chapter, and its replacement everywhere.

import { plural } from '../../../common/text.ts'
import { add, btn, type Child, clear, h } from '../../../shell/kit/elements.ts'
import { takeTurns } from '../../../shell/kit/turns.ts'
import type { Match } from '../../studio/types.ts'
import { tick, working } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import { onEnter } from '../kit/windows.ts'
import { takeBook } from './book.ts'
import { openChapter } from './open-chapter.ts'
import { select } from './selection.ts'
import { lineOf, showsStudioOf, tool } from './tool-state.ts'

/** So many at a time: a common word stands in thousands of sentences. */
const MOST_ROWS = 300

function rowsOf(matches: readonly Match[], choose: (match: Match) => void): Child {
  const row = (match: Match) =>
    h(
      'li',
      h(
        'button.passage',
        { type: 'button', onclick: () => choose(match) },
        h('small.dim', match.chapter),
        ' ',
        h('span', match.text),
      ),
    )
  const list = h('ul.passages')
  const showMore = () => {
    const shown = list.childElementCount
    const rows = matches.slice(shown, shown + MOST_ROWS).map(row)
    list.append(...rows)
    if (shown) rows[0]?.querySelector('button')?.focus()
    more.hidden = list.childElementCount >= matches.length
  }
  const more = btn('quiet sm', 'chevron-down', 'Show more', showMore)
  showMore()
  return matches.length > 0 && [list, more]
}

async function showMatch({ cid, lineId }: Match) {
  if (tool.chapter?.id !== cid && !(await openChapter(cid))) return
  if (lineOf(lineId)) select(lineId, { centre: true })
  tool.screen?.pane.focus({ preventScroll: true })
}

const textField = (name: string, type: string, value = '') =>
  h('input', { type, placeholder: name, 'aria-label': name, value })

/** Answered when the window has closed. */
export async function findInBook(start?: unknown) {
  const pid = tool.book?.id
  if (!pid || !showsStudioOf(pid)) return
  const sought = textField('A word or phrase', 'search', typeof start === 'string' ? start : '')
  const replacement = textField('Replace with (optional)', 'text')
  const matchCase = h('input', { type: 'checkbox' })
  const count = h('small.dim', { role: 'status' })
  const results = h('div.find-results')
  const searches = takeTurns()
  let close = (_match?: Match) => {}

  const find = async () => {
    const words = sought.value.trim()
    if (!words) return
    const current = searches.take()
    const matches = await A.try('project.find', pid, words, { caseSensitive: matchCase.checked })
    if (!matches || !current()) return
    count.textContent = matches.length ? plural(matches.length, 'sentence') : 'Not found.'
    add(clear(results), rowsOf(matches, close)).scrollTop = 0
  }

  const replaceAll = async () => {
    const [words, instead] = [sought.value.trim(), replacement.value]
    if (!words) return
    const warning =
      'The changed sentences need recording again where they sound different. Save a snapshot first if you may want to undo this.'
    if (!(await A.confirm(`Replace “${words}” with “${instead}” everywhere?`, warning, 'Replace all'))) return
    const options = { caseSensitive: matchCase.checked }
    const book = await working(replace, () => A.try('project.replace', pid, words, instead, options))
    if (!book) return
    A.toast(`${plural(book.changed, 'paragraph')} changed.`)
    close()
    takeBook(book)
    if (showsStudioOf(pid) && tool.chapter) await openChapter(tool.chapter.id, { keepSelection: true })
  }

  const replace = btn('', null, 'Replace all', replaceAll)
  const chosen = await A.modal<Match>({
    title: 'Find in the book',
    icon: 'search',
    wide: true,
    class: 'find-window',
    body: [
      h('div.find-fields', sought, btn('primary', null, 'Find', find), replacement, replace),
      h('div.find-facts', tick(matchCase, 'Match case'), count),
      results,
    ],
    onMount(_root, closeWindow) {
      close = closeWindow
      onEnter(sought, find)
      find()
    },
  })
  if (chosen && showsStudioOf(pid)) await showMatch(chosen)
}
