import type { TreeAct, TreeNews, TreeNode } from '../../../bridge/tree/types.ts'
import type { ViewScene } from '../../protocol.ts'
import { h } from '../dom.ts'
import { followKeys } from '../focus.ts'
import type { Link } from '../link.ts'
import { describe, elementOf, fill, isBox } from './elements.ts'
import * as texts from './texts.ts'

/** A frame that says nothing for so long after the focus was moved into it is gone, or busy. */
const GONE_MS = 2000
/** So long a page that comes into sight may take to say where its focus is. */
const SETTLED_MS = 1000

interface Frame {
  readonly name: string
  /** Stands for its document, which has the number 0. */
  readonly root: HTMLElement
  readonly elements: Map<number, HTMLElement>
  focus: HTMLElement | null
}

/** Which element of the page one here stands for. */
interface Source {
  frame: Frame
  node: TreeNode
}

/** What a screen reader finds of a page from outside: it lies over the page's picture, unseen and out of the pointer's way. */
export interface PageTree {
  readonly element: HTMLElement
  /** Asks the page for its elements, or lets it rest. */
  follow(on: boolean): void
  /** The connection is a new one: what was asked for is asked again. */
  renew(): void
  /** Null: the page shows another document. */
  hear(news: TreeNews | null, zoom: number): void
  /** What has the page's focus, or the page as a whole; null while it rests, or is about to say it. */
  keys(): HTMLElement | null
  /** The focus was moved here: the page follows. */
  focused(element: Element): void
  /** So does its text cursor. */
  followSelection(box: EventTarget | null): void
  /** Tab leads into the page. */
  enter(back: boolean): void
}

export function createTree(view: ViewScene, link: Link): PageTree {
  const frames = new Map<string, Frame>()
  const sources = new WeakMap<EventTarget, Source>()
  const invitation = h('button', { tabIndex: -1 }, 'Read this page')
  const element = h('div', { class: 'page-tree', role: 'document', tabIndex: 0, translate: false }, invitation)
  let isOn = false
  let settling = 0
  /** It has the focus here, and soon on the page, which then says the number. */
  let wish: { target: HTMLElement; frame: Frame; number: number } | null = null
  let wishes = 0

  const ask = () => link.send({ type: 'tree', view: view.id, on: isOn })
  const act = (frame: string, what: TreeAct) =>
    link.send({ type: 'input', view: view.id, input: { type: 'act', frame, act: what } })

  function frameOf(name: string) {
    const known = frames.get(name)
    if (known) return known
    const root = h('div')
    const made: Frame = { name, root, elements: new Map([[0, root]]), focus: null }
    frames.set(name, made)
    return made
  }

  function update(frame: Frame, node: TreeNode) {
    const before = frame.elements.get(node.id)
    const isSame = before && (!node.id || sources.get(before)?.node.field?.kind === node.field?.kind)
    const made = isSame ? before : elementOf(node)
    if (!isSame) before?.replaceWith(made)
    frame.elements.set(node.id, made)
    sources.set(made, { frame, node })
    // The page as a whole is told of by what lies around it.
    const isTop = !node.id && !frame.name
    if (isTop) element.ariaLabel = node.name
    describe(made, isTop ? { ...node, role: '', name: '' } : node, `page-${view.id}-${frame.name}-`)
  }

  function partsOf(frame: Frame, { parts, frame: inner }: TreeNode) {
    if (inner !== null) return [frameOf(inner).root]
    return parts.flatMap(part => (typeof part === 'string' ? part : (frame.elements.get(part) ?? [])))
  }

  function take({ frame: name, isNew, nodes, gone, texts: changes, focus, heard }: TreeNews) {
    const frame = frameOf(name)
    if (isNew) for (const id of frame.elements.keys()) if (id) frame.elements.delete(id)
    for (const node of nodes) update(frame, node)
    for (const node of nodes) if (!node.field) fill(frame.elements.get(node.id)!, partsOf(frame, node))
    for (const id of gone) frame.elements.delete(id)
    for (const change of changes) {
      const box = frame.elements.get(change.id)
      if (!isBox(box)) continue
      // A selection that was made a moment ago and is still to be told of: what is heard now takes its place here.
      if (box === document.activeElement) followSelection(box)
      texts.hear(box, change)
    }
    frame.focus = (focus !== null && frame.elements.get(focus)) || null
    // Else it is still to hear of it.
    if (frame === wish?.frame && heard === wish.number) wish = null
  }

  function focus(target: HTMLElement, { frame, node }: Source) {
    const hoped = { target, frame, number: ++wishes }
    wish = hoped
    setTimeout(() => {
      if (wish !== hoped) return
      wish = null
      followKeys()
    }, GONE_MS)
    act(frame.name, { do: 'focus', id: node.id, wish: hoped.number })
  }

  // Only what comes neither from keys nor from an input method, as when a screen reader fills in a field.
  element.addEventListener('input', event => {
    const { target } = event
    const source = target && sources.get(target)
    if (!source || texts.isShowing() || /Composition/.test((event as InputEvent).inputType)) return
    const { frame, node } = source
    if (target instanceof HTMLSelectElement)
      return act(frame.name, { do: 'choose', id: node.id, option: target.selectedIndex })
    const change = isBox(target) && texts.written(target)
    if (change) act(frame.name, { do: 'write', id: node.id, ...change })
  })
  function followSelection(box: EventTarget | null) {
    const source = box && sources.get(box)
    if (!source || !isBox(box) || source.node.field?.kind === 'secret') return
    const change = texts.selected(box)
    if (change) act(source.frame.name, { do: 'select', id: source.node.id, ...change })
  }
  element.addEventListener('beforeinput', event => texts.isShowing() && event.stopPropagation())
  // Before what is then typed or composed there.
  for (const name of ['keydown', 'compositionstart', 'beforeinput'])
    element.addEventListener(name, ({ target }) => followSelection(target))
  for (const name of ['compositionstart', 'compositionend'] as const)
    element.addEventListener(name, ({ target }) => isBox(target) && texts.compose(target, name === 'compositionstart'))
  element.addEventListener('click', event => {
    const { target } = event
    const source = target && sources.get(target)
    if (source?.node.field) focus(target as HTMLElement, source)
    else if (source) act(source.frame.name, { do: 'press', id: source.node.id })
  })

  function settle() {
    settling = 0
    followKeys()
  }

  return {
    element,
    follow(on) {
      if (on === isOn) return
      isOn = on
      clearTimeout(settling)
      settling = on ? window.setTimeout(settle, SETTLED_MS) : 0
      ask()
    },
    renew: () => isOn && ask(),
    hear(news, zoom) {
      if (news) take(news)
      else frames.clear()
      const top = frames.get('')
      if (!top) return element.replaceChildren()
      if (element.firstChild !== top.root) element.replaceChildren(top.root)
      top.root.style.zoom = String(zoom)
    },
    keys() {
      if (!isOn) return null
      const all = [wish?.target, ...Array.from(frames.values(), ({ focus }) => focus)]
      // Once on the whole, a screen reader takes the box in it for the focus by itself, and is not ready for typing there.
      return all.find(one => one?.isConnected) ?? (settling ? null : element)
    },
    focused(target) {
      const source = sources.get(target)
      if (source && target instanceof HTMLElement) focus(target, source)
    },
    followSelection,
    enter: back => act('', { do: 'enter', back }),
  }
}
