// What the Studio tool holds: one set for the page, whichever book is open.

import type { AudioAnswer } from '../../host/table.ts'
import type { Book } from '../frame/page-state.ts'
import type { Chapter, Line } from '../listen/prose.ts'
import type { ChapterText } from './text.ts'

export type FixAnswer = AudioAnswer<'line.fix'>

/** The Studio as it is drawn. Each `draw` changes only what differs, and leaves alone what the person has in hand. */
export interface Screen {
  root: HTMLElement
  /** Scrolls the text, and takes the keyboard. */
  pane: HTMLElement
  text: ChapterText
  drawList(): void
  /** With the heading, the legend and the search's hits. */
  drawText(): void
  drawHeading(): void
  drawPanel(): void
  drawBar(): void
  drawTime(): void
  focusFixBox(): void
  focusSearch(): void
  showFailure(error: unknown): void
}

export interface Selection {
  /** The first is the one that counts where only one can. */
  ids: readonly string[]
  /** Dragged over or searched for; they go with a fix's note. */
  words: string
  range: Range | null
}

export const NO_SELECTION: Selection = { ids: [], words: '', range: null }

interface Tool {
  screen: Screen | null
  book: Book | null
  chapter: Chapter | null
  /** Goes up whenever the chapter may sound different from its last join. */
  edition: number
  selection: Selection
  /** The chapter search's words. */
  sought: string
  /** Null until the host has said. */
  textAi: { route: string; label: string } | null
  fixing: boolean
  /** Shown until the selection changes. */
  fixed: Omit<FixAnswer, 'chapter'> | null
}

export const tool: Tool = {
  screen: null,
  book: null,
  chapter: null,
  edition: 0,
  selection: NO_SELECTION,
  sought: '',
  textAi: null,
  fixing: false,
  fixed: null,
}

export interface Open {
  pid: string
  cid: string
  book: Book
  chapter: Chapter
  screen: Screen
}

/** Null unless the Studio is on the page with a chapter. */
export function opened(): Open | null {
  const { screen, book, chapter } = tool
  return screen?.root.isConnected && book && chapter ? { pid: book.id, cid: chapter.id, book, chapter, screen } : null
}

/** After waiting: the Studio as it is now, if it still shows that chapter. */
export function stillOpen({ pid, cid }: Pick<Open, 'pid' | 'cid'>) {
  const now = opened()
  return now?.pid === pid && now.cid === cid ? now : null
}

export const showsStudioOf = (pid: string) => !!tool.screen?.root.isConnected && tool.book?.id === pid

export const lineOf = (id: string | null | undefined) => tool.chapter?.lines.find(line => line.id === id)

export const selectedLine = () => lineOf(tool.selection.ids[0])

/** Those still in the chapter, in the order of the selection. */
export const selectedLines = (): Line[] => tool.selection.ids.flatMap(id => lineOf(id) ?? [])
