// Changes to one sentence. Each is one request, and a failure is told in the host's words.

import { h } from '../../../shell/kit/elements.ts'
import type { LineStyle } from '../../studio/types.ts'
import { A } from '../kit/lib.ts'
import { type Chapter, type Line, paragraphOf } from '../listen/prose.ts'
import { takeBook, takeChapter } from './book.ts'
import { holdSelection } from './selection.ts'
import { NO_SELECTION, type Open, opened, stillOpen, tool } from './tool-state.ts'

/** How much of a sentence tells it again after its paragraph was cut anew. */
const OPENING = 20
const SAMPLE_TEXT = 200

type StylePatch = { [Name in keyof LineStyle]?: LineStyle[Name] | null }

/** They keep their book and chapter: a field that is left by opening another chapter is saved to its own. */
export function editsOf({ pid, cid }: Pick<Open, 'pid' | 'cid'>, id: string) {
  async function apply(asked: Promise<Chapter | null>) {
    const chapter = await asked
    if (chapter) takeChapter(pid, chapter)
    else opened()?.screen.drawPanel()
    return !!chapter
  }

  /** For a change that gives the sentence another id: the selection goes to the one that `isHeir` finds. */
  async function applyAndFollow(asked: Promise<Chapter | null>, line: Line, isHeir: (other: Line) => boolean) {
    const chapter = await asked
    if (chapter && stillOpen({ pid, cid }) && tool.selection.ids[0] === id) {
      const heirs = chapter.lines.filter(other => paragraphOf(other) === paragraphOf(line) && isHeir(other))
      const heir = heirs.find(other => other.id === id) ?? heirs[0]
      if (heir?.id !== id) tool.fixed = null
      holdSelection(heir ? { ...NO_SELECTION, ids: [heir.id] } : NO_SELECTION)
    }
    return apply(asked)
  }

  /** Null for the narrator. */
  function assign(line: Line, key: string | null) {
    const opening = line.text.slice(0, OPENING)
    // A short quote is now a line of its own, or is one with its neighbours.
    const isHeir = ({ text }: Line) => text.includes(opening) || opening.startsWith(text)
    return applyAndFollow(A.try('cast.assignLine', pid, cid, id, key), line, isHeir)
  }

  async function assignToSomeoneNew(line: Line) {
    const name = (await A.prompt('Who says this?', 'Name'))?.trim()
    const book = name ? await A.try('cast.add', pid, { name }) : null
    if (!book) return false
    takeBook(book)
    return assign(line, book.key)
  }

  async function editText(line: Line) {
    const area = h('textarea', { rows: 4, 'aria-label': 'The sentence', value: line.text })
    const costs = 'This changes the book’s text. Only this sentence needs recording again, if it sounds different.'
    const typed = await A.modal<string>({
      title: 'Edit the sentence',
      body: [area, h('small.dim', costs)],
      buttons: [{ label: 'Cancel' }, { label: 'Save', kind: 'primary', value: () => area.value.trim() }],
    })
    if (typed === null || typed === line.text.trim()) return
    await applyAndFollow(A.try('project.editLine', pid, cid, id, typed), line, ({ text }) => text === typed)
  }

  function startsSample() {
    const { sample } = tool.book?.data ?? {}
    return sample?.cid === cid && sample.lineId === id
  }

  async function toggleSample(line: Line) {
    const sample = startsSample() ? null : { cid, lineId: id, text: line.text.slice(0, SAMPLE_TEXT) }
    const book = await A.try('project.update', pid, { sample })
    if (!book) return
    takeBook(book)
    A.toast(
      sample
        ? 'The retail sample starts here: up to 5 minutes, ending at a paragraph. It is made when you export Files for audiobook stores.'
        : 'The app picks the sample again (the start of the first chapter).',
    )
  }

  return {
    okay: () => apply(A.try('take.okay', pid, cid, id)),
    useTake: (index: number) => apply(A.try('take.choose', pid, cid, id, index)),
    style: (patch: StylePatch) => apply(A.try('line.style', pid, cid, id, patch)),
    lock: (locked: boolean) => apply(A.try('line.style', pid, cid, id, null, locked)),
    say: (text: string) => apply(A.try('line.say', pid, cid, id, text)),
    toggleScene: (line: Line) => apply(A.try('project.scene', pid, cid, paragraphOf(line))),
    assign,
    assignToSomeoneNew,
    editText,
    startsSample,
    toggleSample,
  }
}

export type Edits = ReturnType<typeof editsOf>
