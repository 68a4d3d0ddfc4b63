import { focused, isTextInput } from '../selection.ts'
import { labelOf, nameOf } from './names.ts'
import { isEditingHost, roleOf, WHOLE } from './roles.ts'
import { statesOf } from './states.ts'
import type { BoxLook, Field, TreeNode } from './types.ts'

/**
 * Of a page that is longer than any reader goes through at once, what is out of sight is left out from here on, and from
 * twice as much on everything: the window stays quick beside any page.
 */
const MOST = { nodes: 4000, letters: 500_000 }
/** Letters of one name. */
const NAME = 2000
/** Entries of a list to choose from, and letters of each. */
const OPTIONS = { entries: 2000, letters: 200 }

const SKIPPED = /^(?:SCRIPT|STYLE|TEMPLATE|NOSCRIPT|HEAD|LINK|META|SOURCE|TRACK)$/

type Corner = Pick<DOMRect, 'x' | 'y'>

export interface Reading {
  nodes: TreeNode[]
  /** Those whose text is told apart. */
  boxes: Map<number, HTMLElement>
}

export interface Reader {
  read(): Reading
  elementOf(id: number): HTMLElement | null
  /** Null for an element that no node stands for. */
  idOf(element: Element | null): number | null
  forget(id: number): void
}

const lettersIn = ({ name, states, field }: TreeNode) =>
  [name, ...Object.values(states), ...(field?.kind === 'choice' ? field.options : [])].join('').length

const isFrame = (element: Element): element is HTMLIFrameElement =>
  element instanceof HTMLIFrameElement || element.tagName === 'FRAME'

const takesKeys = (element: Element) =>
  (element as HTMLElement).tabIndex >= 0 ||
  element.hasAttribute('tabindex') ||
  (element === document.activeElement && element !== document.body)

function kindOf(element: Element, role: string) {
  if (element instanceof HTMLInputElement && element.type === 'password') return 'secret'
  if (element instanceof HTMLTextAreaElement) return 'lines'
  if (isTextInput(element)) return 'line'
  if (isEditingHost(element)) return element.getAttribute('aria-multiline') === 'false' ? 'line' : 'lines'
  // It keeps what is in it to itself. That may well be a text, which an input method has to reach.
  const isClosed = element.tagName.includes('-') && !element.shadowRoot && element === document.activeElement
  return isClosed && !role ? 'lines' : null
}

function lookOf(element: HTMLElement): BoxLook {
  const { font, letterSpacing, paddingTop, paddingRight, paddingBottom, paddingLeft } = getComputedStyle(element)
  const { offsetWidth, offsetHeight, clientWidth, clientHeight, clientLeft, clientTop } = element
  // With its edges and scroll bars.
  const sides = [
    [paddingTop, clientTop],
    [paddingRight, offsetWidth - clientWidth - clientLeft],
    [paddingBottom, offsetHeight - clientHeight - clientTop],
    [paddingLeft, clientLeft],
  ] as const
  const padding = sides.map(([inner, edge]) => `${Number.parseFloat(inner) + edge}px`).join(' ')
  return { font, letterSpacing, padding }
}

function childrenOf(element: Element, { contentVisibility }: CSSStyleDeclaration): Iterable<Node> {
  if (contentVisibility === 'hidden') return []
  if (element.shadowRoot) return element.shadowRoot.childNodes
  if (element instanceof HTMLDetailsElement && !element.open)
    return element.querySelectorAll(':scope > summary:first-of-type')
  const given = element instanceof HTMLSlotElement ? element.assignedNodes() : []
  return given.length ? given : element.childNodes
}

/** Heard from anywhere. */
const NEWS = '[aria-live], [role="alert"], [role="log"], [role="status"], output'

/**
 * Where a person gets to: not around an open dialog. One that only says so of itself holds while the focus is in it, and
 * its lists may lie beside it.
 */
function inReach(): Element[] {
  const { body, activeElement } = document
  const real = [...document.querySelectorAll('dialog:modal')].at(-1)
  const own = activeElement?.closest('[aria-modal="true"]')
  if (real || !own) return real ? [real] : body ? [body] : []
  const lists = ['aria-controls', 'aria-owns'].flatMap(name => activeElement?.getAttribute(name)?.split(/\s+/) ?? [])
  const isHeard = (one: Element) =>
    one.checkVisibility() &&
    !one.contains(own) &&
    !own.contains(one) &&
    !one.closest('[aria-hidden="true"], [inert]') &&
    !one.parentElement?.closest(NEWS)
  const beside = [...lists.map(id => document.getElementById(id)), ...document.querySelectorAll(NEWS)]
  return [own, ...new Set(beside.filter(one => one !== null).filter(isHeard))]
}

/** Where a frame stands among all frames of its page, which both it and the page around it can tell. */
export function frameName(view: Window): string {
  const names: number[] = []
  for (let inner = view; inner !== inner.parent; inner = inner.parent) {
    const { parent } = inner
    let at = 0
    while (at < parent.length && parent[at] !== inner) at++
    names.unshift(at)
  }
  return names.join('.')
}

/** @param marked the option that an open list would choose; undefined while it is closed */
export function createReader(marked: (list: HTMLSelectElement) => number | undefined): Reader {
  const ids = new WeakMap<Element, number>()
  const elements = new Map<number, WeakRef<HTMLElement>>()
  let last = 0

  function idFor(element: Element) {
    const known = ids.get(element)
    if (known) return known
    ids.set(element, ++last)
    elements.set(last, new WeakRef(element as HTMLElement))
    return last
  }

  function fieldOf(element: Element, role: string): Field | null {
    if (element instanceof HTMLSelectElement && role === 'combobox') {
      const options = [...element.options].slice(0, OPTIONS.entries).map(({ label }) => label.slice(0, OPTIONS.letters))
      return { kind: 'choice', options, chosen: marked(element) ?? element.selectedIndex }
    }
    const kind = kindOf(element, role)
    return kind && { kind, look: lookOf(element as HTMLElement) }
  }

  function read(): Reading {
    const nodes: TreeNode[] = []
    const boxes: Reading['boxes'] = new Map()
    let letters = 0
    const isOver = (times: number) => nodes.length >= times * MOST.nodes || letters >= times * MOST.letters

    const isInSight = ({ top, bottom, left, right }: DOMRect) =>
      bottom > 0 && top < innerHeight && right > 0 && left < innerWidth

    /** Text that only flows on is one with what stands before it. */
    function say(parts: TreeNode['parts'], text: string) {
      const flat = text.slice(0, Math.max(0, 2 * MOST.letters - letters)).replace(/\s+/g, ' ')
      letters += flat.length
      const before = parts.at(-1)
      if (typeof before === 'string')
        parts[parts.length - 1] = before.endsWith(' ') ? before + flat.trimStart() : before + flat
      else if (flat.trim()) parts.push(flat)
    }

    function visit(node: Node, parts: TreeNode['parts'], corner: Corner) {
      if (isOver(2)) return
      if (node instanceof Text) return say(parts, node.data)
      if (!(node instanceof Element) || SKIPPED.test(node.tagName)) return
      if (node.tagName === 'BR') return say(parts, ' ')
      const style = getComputedStyle(node)
      if (style.display === 'none' || node.getAttribute('aria-hidden') === 'true') return
      if (node instanceof HTMLElement && node.inert) return
      // Its parts may still be seen.
      const isSeen = style.visibility === 'visible'
      let label: string | null = null
      const role = isSeen ? roleOf(node, () => (label ??= labelOf(node)) !== '') : ''
      const children = childrenOf(node, style)
      const isLive = node.hasAttribute('aria-live')
      const isStretch = !role && isSeen && !style.display.startsWith('inline') && Array.from(children).some(isWord)
      if (!role && !isFrame(node) && !isStretch && !isLive && !(isSeen && takesKeys(node))) {
        for (const child of children) visit(child, parts, corner)
        return
      }
      const box = node.getBoundingClientRect()
      if (isOver(1) && !isInSight(box)) return
      parts.push(add(node, role, box, children, corner))
    }

    const isWord = (node: Node) => node instanceof Text && /\S/.test(node.data)

    function add(element: Element, role: string, box: DOMRect, children: Iterable<Node>, corner: Corner) {
      const id = idFor(element)
      const field = fieldOf(element, role)
      const isWhole = WHOLE.has(role) || field !== null
      const { name: whole, isSaid } = role ? nameOf(element, role) : { name: '', isSaid: false }
      const name = whole.slice(0, NAME)
      // Nothing types into these as into a text.
      const value =
        role === 'textbox' && !field && element instanceof HTMLInputElement ? element.value.slice(0, NAME) : ''
      const made: TreeNode = {
        id,
        role,
        // Said by its parts, it can be read letter by letter, and its links can be followed.
        name: isSaid ? '' : name,
        place: [box.x - corner.x, box.y - corner.y, box.width, box.height].map(Math.round) as TreeNode['place'],
        states: statesOf(element, role, whole),
        parts: isWhole && isSaid ? [name] : value ? [value] : [],
        takesKeys: takesKeys(element),
        field,
        frame: null,
      }
      const active = element.getAttribute('aria-activedescendant')
      const target = active && (element.getRootNode() as Document).getElementById(active)
      if (target) made.states['aria-activedescendant'] = String(idFor(target))
      if (field && field.kind !== 'choice' && field.kind !== 'secret') boxes.set(id, element as HTMLElement)
      if (isFrame(element)) {
        const { contentWindow } = element
        if (contentWindow) made.frame = frameName(contentWindow)
      }
      nodes.push(made)
      letters += lettersIn(made)
      if (!isWhole) for (const child of children) visit(child, made.parts, box)
      return id
    }

    const root: TreeNode = {
      id: 0,
      role: 'document',
      name: document.title.slice(0, NAME),
      place: [0, 0, innerWidth, innerHeight],
      states: document.documentElement.lang ? { lang: document.documentElement.lang } : {},
      parts: [],
      takesKeys: false,
      field: null,
      frame: null,
    }
    nodes.push(root)
    for (const part of inReach()) visit(part, root.parts, { x: 0, y: 0 })
    return { nodes, boxes }
  }

  return {
    read,
    elementOf: id => elements.get(id)?.deref() ?? null,
    idOf: element => (element && ids.get(element)) ?? null,
    forget(id) {
      const element = elements.get(id)?.deref()
      if (element) ids.delete(element)
      elements.delete(id)
    },
  }
}

/** The element that the keys are in, as far as this frame holds it. */
export function keysIn(): Element | null {
  const element = focused()
  if (!element || !document.hasFocus() || isFrame(element) || element === document.documentElement) return null
  return element === document.body && !document.body.isContentEditable ? null : element
}
