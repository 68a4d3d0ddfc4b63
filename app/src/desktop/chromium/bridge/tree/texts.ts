// What text boxes hold and where their text cursor stands, counted in letters from the start; the same for a field and
// for a text that is edited in place.

import { isTextInput } from '../selection.ts'

export interface Held {
  text: string
  start: number
  end: number
  top: number
}

/** A longer text, of several novels, keeps to itself: each change of it would hold up the window. */
const MOST = 4_000_000

interface Piece {
  node: Text | HTMLBRElement
  at: number
}

/** A text edited in place, line by line, and where each piece of it stands on the page. */
function spell(host: HTMLElement) {
  const pieces: Piece[] = []
  let text = ''
  let isLineDue = false

  function add(node: Piece['node'], more: string) {
    if (isLineDue) text += '\n'
    isLineDue = false
    pieces.push({ node, at: text.length })
    text += more
  }
  function visit(node: Node) {
    if (node instanceof Text) {
      // Blanks between two paragraphs are the page's own.
      if (node.data && !/^\s*\n\s*$/.test(node.data)) add(node, node.data.replace(/[\n\r\t\u00a0]/g, ' '))
      return
    }
    if (!(node instanceof HTMLElement)) return
    // At the end of its paragraph it only keeps that open.
    if (node instanceof HTMLBRElement) return add(node, node.nextSibling ? '\n' : '')
    const { display } = getComputedStyle(node)
    if (display === 'none') return
    const isBlock = !/^(?:inline|contents)/.test(display)
    if (isBlock && pieces.length) isLineDue = true
    for (const child of node.childNodes) visit(child)
    if (isBlock) isLineDue = true
  }
  for (const child of host.childNodes) visit(child)
  return { text, pieces }
}

function indexOf({ text, pieces }: ReturnType<typeof spell>, node: Node, offset: number) {
  const own = node instanceof Text && pieces.find(piece => piece.node === node)
  if (own) return own.at + offset
  const point = document.createRange()
  point.setStart(node, offset)
  return pieces.find(piece => point.comparePoint(piece.node, 0) >= 0)?.at ?? text.length
}

export function held(box: HTMLElement): Held {
  const top = Math.round(box.scrollTop)
  if (isTextInput(box)) {
    const { value, selectionStart, selectionEnd } = box
    if (value.length > MOST) return { text: '', start: 0, end: 0, top }
    return { text: value, start: selectionStart ?? value.length, end: selectionEnd ?? value.length, top }
  }
  const spelt = spell(box)
  if (spelt.text.length > MOST) return { text: '', start: 0, end: 0, top }
  const selection = getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  if (!range || !box.contains(range.commonAncestorContainer)) return { text: spelt.text, start: 0, end: 0, top }
  return {
    text: spelt.text,
    start: indexOf(spelt, range.startContainer, range.startOffset),
    end: indexOf(spelt, range.endContainer, range.endOffset),
    top,
  }
}

export function select(box: HTMLElement, start: number, end: number) {
  if (isTextInput(box)) {
    // Some kinds, such as a number, have no place for a text cursor.
    if (box.selectionStart === null) box.select()
    else box.setSelectionRange(start, end)
    return
  }
  const { pieces } = spell(box)
  const point = (index: number): [Node, number] => {
    const piece = pieces.findLast(({ at }) => at <= index)
    if (!piece) return [box, 0]
    const { node, at } = piece
    if (node instanceof Text) return [node, Math.min(index - at, node.length)]
    const parent = node.parentNode!
    return [parent, [...parent.childNodes].indexOf(node)]
  }
  getSelection()?.setBaseAndExtent(...point(start), ...point(end))
}
