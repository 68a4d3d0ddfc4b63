// Blocks, boxes tied to the record, and lines of fact.

import { cutText } from '../../../common/given.ts'
import { KEPT } from '../../../common/records/record-lengths.ts'
import { btn, type Child, h } from '../../kit/elements.ts'
import { listBox, pick } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import type { BookRecord, Desk } from '../desk.ts'

const NEARLY_FULL = 0.9

let ids = 0
const newId = () => `pub-field-${++ids}`

export const group = (title: string | null, note: Child, ...children: Child[]) =>
  h(
    'section.pub-group',
    { 'aria-label': title || null },
    title ? h('header.pub-group-head', h('h2', title), note ? h('p.pub-note', note) : null) : null,
    children,
  )

/** Side by side in two equal columns. */
export const row = (...children: Child[]) => h('div.pub-row', children)

function labelled(label: string, control: HTMLElement, shown: HTMLElement, note: Child, ...beside: Child[]) {
  control.id = newId()
  const under = note ? h('small.pub-note', { id: newId() }, note) : null
  if (under) control.setAttribute('aria-describedby', under.id)
  return h('div.field.pub-field', h('div.pub-label', h('label', { for: control.id }, label), beside), shown, under)
}

/** Counts against what is advised; against what is kept once the box is full, or nearly so where nothing is advised. */
export function textCounter(advised: number | undefined, kept: number | undefined) {
  if (!advised && !kept) return null
  // It stays: when a node leaves the page, what was typed before is a step of its own to Undo.
  const words = new Text()
  const element = h('span.pub-count', words)
  function show(length: number) {
    const isFull = !!kept && length >= kept
    const isNear = !!kept && length >= kept * NEARLY_FULL
    const most = isFull || (isNear && !advised) ? kept : advised
    words.data = most ? `${length} / ${most}${isFull ? ' · full' : ''}` : ''
    element.classList.toggle('over', isFull || (!!advised && length > advised))
  }
  return { element, show }
}

export interface FieldOptions<Value> {
  area?: boolean
  rows?: number
  /** Shown as a counter; typing does not stop at it. */
  max?: number
  /** What the record keeps, where there is no `key` to know it by. Typing stops at it. */
  keeps?: number
  placeholder?: string
  note?: Child
  get?(): string | number | null | undefined
  put?(value: Value): unknown
  wide?: boolean
  type?: string
  spell?: boolean
  /** Shows 0 as "0", not as an empty box. */
  zero?: boolean
  /** Stands in the label's line. */
  tool?: Child
  onchange?(text: string): void
}

export type Field = HTMLDivElement & {
  input: HTMLInputElement | HTMLTextAreaElement
  /** Puts it into the box and saves it. */
  setValue(value: string | number): void
}

/** `key` is the record's field; '' where `get` and `put` say what is shown and changed. */
export function field(
  desk: Desk,
  label: string,
  key: keyof BookRecord | '',
  options: FieldOptions<number> & { type: 'number' },
): Field
export function field(desk: Desk, label: string, key: keyof BookRecord | '', options?: FieldOptions<string>): Field
export function field(desk: Desk, label: string, key: keyof BookRecord | '', options: FieldOptions<never> = {}): Field {
  const { area, rows = 4, placeholder, type = 'text' } = options
  const keeps = options.keeps ?? Object.entries(KEPT).find(([name]) => name === key)?.[1]
  const put: (value: never) => unknown = options.put ?? (value => desk.set({ [key]: value }))
  const first = options.get ? options.get() : key && desk.rec[key]
  const value = first === 0 && !options.zero ? '' : String(first ?? '')
  const shared = { placeholder, value, maxlength: keeps }
  const input = area
    ? h('textarea', { ...shared, rows, spellcheck: 'true' })
    : h('input', { ...shared, type, step: type === 'number' && 'any', spellcheck: String(options.spell !== false) })
  const counter = textCounter(options.max, keeps)
  const count = () => counter?.show(input.value.length)

  function take() {
    put((type === 'number' ? Number(input.value) || 0 : input.value) as never)
    count()
  }
  input.addEventListener('input', () => {
    take()
    options.onchange?.(input.value)
  })
  count()

  const element = labelled(label, input, input, options.note, options.tool, counter?.element)
  element.classList.toggle('wide', !!options.wide)
  function setValue(value: string | number) {
    input.value = keeps ? cutText(value, keeps) : String(value)
    take()
  }
  return Object.assign(element, { input, setValue })
}

export function select<Value extends string>(
  _desk: Desk,
  label: string,
  choices: readonly (readonly [Value, string])[],
  value: string,
  onchange: (value: Value) => unknown,
  note?: Child,
) {
  const list = listBox(choices, { value, onchange: () => onchange(choices[list.selectedIndex][0]) })
  return labelled(label, list, pick(list), note)
}

export function toggle(label: string, note: Child, on: boolean, onchange: (on: boolean) => unknown) {
  const under = note ? h('small.pub-note', { id: newId() }, note) : null
  const named = { 'aria-label': label, 'aria-describedby': under?.id }
  const box = h('input', { type: 'checkbox', ...named, checked: on, onchange: () => onchange(box.checked) })
  return h('label.tick.pub-toggle', box, h('span', h('b', label), under))
}

export async function copy(text: string, done = 'Copied.', isMarkup = false) {
  const answer = await QF.call('pub.copy', text, isMarkup).catch(() => null)
  QF.toast(answer?.ok ? done : 'That couldn’t be copied.')
}

export interface CopyOptions {
  max?: number
  /** Markup: shown in a fixed-width face, and pasted with its formatting where a box takes that. */
  pre?: boolean
  empty?: string
  /** Shown where there is no `max`. */
  note?: Child
  under?: Child
}

export function copyRow(label: string, text: string, { max, pre, empty, note, under }: CopyOptions = {}) {
  const over = !!max && text.length > max
  const counted = `${text.length} / ${max}${over ? ' · too long for this store' : ''}`
  return h(
    'div.pub-copy',
    { class: over && 'over', role: 'group', 'aria-label': label },
    h(
      'div.pub-copy-head',
      h('b', label),
      max ? h('span.pub-count', { class: over && 'over' }, counted) : h('small.pub-note', note ?? ''),
      text && btn('sm quiet', 'copy', 'Copy', () => copy(text, undefined, pre)),
    ),
    text ? h('div.pub-copy-text', { class: pre && 'pre' }, text) : h('div.pub-copy-text.none', empty ?? 'Nothing yet'),
    under,
  )
}

/** A section's headline and the line under it. */
export const head = (title: string, lead: string) => h('header.pub-head', h('h1', title), h('p.pub-lead', lead))
