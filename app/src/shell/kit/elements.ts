import { latinDigits } from '../../common/language/amount.ts'
import { directionOf } from '../../common/language/every-script.ts'
import { QF_ICONS } from './icons.ts'
import { MARK, SMALL_DOT, SMALL_RINGS } from './mark-drawing.ts'

export type Child = Node | string | number | boolean | null | undefined | readonly Child[]
export type Attrs = Record<string, unknown>

type TagOf<Spec extends string> = Spec extends `${infer Tag}#${string}`
  ? Tag
  : Spec extends `${infer Tag}.${string}`
    ? Tag
    : Spec
type ElementOf<Spec extends string> =
  TagOf<Spec> extends keyof HTMLElementTagNameMap
    ? HTMLElementTagNameMap[TagOf<Spec>]
    : TagOf<Spec> extends ''
      ? HTMLDivElement
      : HTMLElement

const SWITCHES = new Set(['checked', 'disabled', 'hidden', 'autofocus', 'required'])

const isAttrs = (value: unknown): value is Attrs =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Node)

function setAttr(element: HTMLElement, name: string, value: unknown) {
  if (name.startsWith('on') && typeof value === 'function')
    element.addEventListener(name.slice(2), value as EventListener)
  else if (name === 'class') element.classList.add(...String(value).split(/\s+/).filter(Boolean))
  else if (name === 'text') element.textContent = String(value)
  else if (SWITCHES.has(name)) Object.assign(element, { [name]: !!value })
  else if (name === 'style' && typeof value === 'object') Object.assign(element.style, value)
  else element.setAttribute(name, value === true ? '' : String(value))
}

/** Appends children; text stays text, whatever it holds. Null, missing and false are passed over. */
export function add<Parent extends Element>(parent: Parent, children: Child): Parent {
  if (Array.isArray(children)) for (const child of children) add(parent, child)
  else if (children instanceof Node) parent.append(children)
  else if (children !== null && children !== undefined && children !== false) parent.append(String(children))
  return parent
}

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/g
const TYPED_INTO = 'textarea, input:is(:not([type]), [type="text"], [type="search"])'

/**
 * Arabic and Hebrew run right to left; a sentence of the suite's own that begins with such a title does not. For words
 * that are changed after `h`.
 */
export function setDirection(element: HTMLElement) {
  const isText = element.firstChild instanceof Text || /^(?:P|H\d|BLOCKQUOTE)$/.test(element.tagName)
  const text = isText ? (element.textContent ?? '') : ''
  const letters = text.match(RIGHT_TO_LEFT)?.length ?? 0
  const direction = letters > text.length / 3 && directionOf(text) === 'rtl' ? 'rtl' : ''
  if (direction || element.dir === 'rtl') element.dir = direction
}

/** A box for numbers drops the digits of Arabic and Persian keyboards without a word, and in English the comma of 0,5. */
function takeDigits(event: InputEvent, step: unknown) {
  const typed = event.data ?? ''
  const latin = latinDigits(typed)
  const isWhole = Number(step ?? 1) % 1 === 0
  const digits = isWhole ? latin : latin.replace(',', '.')
  if (digits === typed) return
  event.preventDefault()
  document.execCommand('insertText', false, digits)
}

/**
 * One element: `h('button.btn.primary', { onclick }, 'Save')`. The second argument may be the first child
 * instead. Attributes that are null, missing or false are not set.
 */
export function h<Spec extends string>(spec: Spec, attrs?: Attrs | Child, ...children: Child[]): ElementOf<Spec> {
  const [head, ...classes] = spec.split('.')
  const [tag, id] = head.split('#')
  const element = document.createElement(tag || 'div')
  if (id) element.id = id
  element.classList.add(...classes)
  const given = isAttrs(attrs) ? attrs : {}
  for (const [name, value] of Object.entries(given))
    if (value !== null && value !== undefined && value !== false && name !== 'value') setAttr(element, name, value)
  if (attrs && !isAttrs(attrs)) add(element, attrs)
  add(element, children)
  // After the children: a list box takes only a value that it offers.
  if (given.value !== null && given.value !== undefined && given.value !== false)
    Object.assign(element, { value: given.value })
  if (!given.dir) setDirection(element)
  if (!given.dir && element.matches(TYPED_INTO)) element.dir = 'auto'
  if (given.type === 'number') element.addEventListener('beforeinput', event => takeDigits(event, given.step))
  return element as ElementOf<Spec>
}

export function clear<Parent extends Element>(parent: Parent): Parent {
  parent.replaceChildren()
  return parent
}

function drawing(viewBox: string, classes: string) {
  const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
  svg.setAttribute('viewBox', viewBox)
  svg.setAttribute('class', classes)
  svg.setAttribute('aria-hidden', 'true')
  return svg
}

function path(d: string) {
  const shape = document.createElementNS('http://www.w3.org/2000/svg', 'path')
  shape.setAttribute('d', d)
  return shape
}

/** Classes: `sm` 16, none 18, `lg` 22, `xl` 28 pixels, `spin`. A missing solid drawing falls back to the plain one. */
export function icon(name: string, classes = '') {
  const svg = drawing('0 0 256 256', `ico ${classes}`.trim())
  const outline = QF_ICONS.get(name) ?? QF_ICONS.get(name.split(':')[0])
  if (outline) svg.append(path(outline))
  return svg
}

/** The product's mark. Up to 32 pixels it is a drawing of its own, since the fine rings blur there. */
export function mark(size = 24) {
  const small = size <= 32
  const svg = drawing(small ? '0 0 24 24' : '0 0 128 128', small ? 'mark small' : 'mark')
  svg.setAttribute('width', String(size))
  svg.setAttribute('height', String(size))
  if (!small) {
    svg.append(path(MARK))
    return svg
  }
  const rings = path(SMALL_RINGS)
  rings.setAttribute('class', 'ring')
  svg.append(rings, path(SMALL_DOT))
  return svg
}

/** Classes: `primary`, `ghost`, `quiet`, `danger`, `sm`, `lg`, `block`. */
export const btn = (
  classes: string | null,
  iconName: string | null,
  label: string | null,
  onclick?: ((event: MouseEvent) => void) | null,
  extra: Attrs = {},
) =>
  h(
    'button',
    { type: 'button', onclick, ...extra, class: `btn ${classes ?? ''} ${extra.class ?? ''}` },
    iconName && icon(iconName),
    label && h('span', label),
  )

/** A double click on a button within presses it once, and never what took its place. */
export function dropSecondClicks(within: HTMLElement, except = '') {
  let pressed: EventTarget | null = null
  /** Whether a press, and the one before it, fell on a disabled control, which hears no click. */
  let deaf = [false, false]
  const drop = (event: MouseEvent) => {
    const { detail, target } = event
    if (detail < 2) pressed = target
    const isDouble = detail === 2 && !deaf[1]
    // Enabled in the middle of the press.
    deaf[0] = false
    const isGone = pressed instanceof Node && !pressed.isConnected
    const control = isDouble && target instanceof Element && target.closest(isGone ? 'button, label' : 'button')
    if (!control || (except && control.closest(except))) return
    event.stopPropagation()
    event.preventDefault()
  }
  const press = ({ target }: Event) => (deaf = [target instanceof Element && !!target.closest(':disabled'), deaf[0]])
  within.addEventListener('pointerdown', press, { capture: true })
  within.addEventListener('click', drop, { capture: true })
}

/** A button with only an icon; its tooltip is its name too. */
export const iconBtn = (
  iconName: string,
  title: string,
  onclick?: ((event: MouseEvent) => void) | null,
  extra: Attrs = {},
) =>
  h(
    'button',
    { type: 'button', title, 'aria-label': title, onclick, ...extra, class: `icon-btn ${extra.class ?? ''}` },
    icon(iconName),
  )
