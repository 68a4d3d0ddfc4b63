// What Listen and the Studio tool share in showing a chapter's text.

import { h, setDirection } from '../../../shell/kit/elements.ts'
import type { AudioAnswer } from '../../host/table.ts'
import { blanksBefore } from './blanks.ts'

export type Chapter = AudioAnswer<'project.chapter'>
export type Line = Chapter['lines'][number]

export const paragraphOf = (line: Line) => line.refs[0]?.para ?? 0

/** Every paragraph, with the sentences that begin in it. */
export function paragraphsOf(chapter: Chapter) {
  const scenes = new Set(chapter.scenes)
  const paragraphs = chapter.paragraphs.map((text, place) => ({
    text,
    opensScene: scenes.has(place),
    lines: [] as Line[],
  }))
  for (const line of chapter.lines) paragraphs[paragraphOf(line)]?.lines.push(line)
  return paragraphs.map(({ text, opensScene, lines }) => ({
    opensScene,
    lines,
    blanks: blanksBefore(
      text,
      lines.map(line => line.text),
    ),
  }))
}

/** Of several lines in a title's own size: it is set smaller, and leaves room for the text. */
export const isLongTitle = (title: string) => title.length > 90

export const sceneBreak = () => h('div.scene-break', { role: 'separator' }, '* * *')

/** The id of the sentence under a click. */
export const sentenceUnder = ({ target }: Event) =>
  target instanceof Element ? target.closest<HTMLElement>('[data-line]')?.dataset.line : undefined

/** Whether an element keeps `margin` pixels from the pane's top and bottom. */
export function isWellInside(pane: HTMLElement, element: HTMLElement, margin: number) {
  const [outer, inner] = [pane.getBoundingClientRect(), element.getBoundingClientRect()]
  return inner.top >= outer.top + margin && inner.bottom <= outer.bottom - margin
}

const calm = matchMedia('(prefers-reduced-motion: reduce)')

/** Scrolls only the pane, until the element's top is `below` pixels under its own. Gliding over many pages is a blur. */
export function scrollPane(pane: HTMLElement, element: HTMLElement, below: number) {
  const by = element.getBoundingClientRect().top - pane.getBoundingClientRect().top - below
  const glides = !calm.matches && Math.abs(by) < 3 * pane.clientHeight
  pane.scrollTo({ top: pane.scrollTop + by, behavior: glides ? 'smooth' : 'instant' })
}

/** For what a tick writes: words that are the same touch nothing. */
export function setWords(element: Element, words: string) {
  if (element.textContent === words) return
  element.textContent = words
  if (element instanceof HTMLElement) setDirection(element)
}

/** A key that belongs to a field or a menu, and so to no player. */
export const isTaken = ({ target, isComposing }: KeyboardEvent) =>
  isComposing ||
  (target instanceof HTMLElement &&
    (target.isContentEditable || !!target.closest('input, textarea, select, [role="menu"]')))
