// What lists of settings and choices are made of. Their looks, and the classes that need no builder (`rows`, `dim`,
// `problem`, `to-check`), are in rows.css.

import { clamp } from '../../common/values.ts'
import { type Attrs, type Child, h, icon } from './elements.ts'

/** 'warn' is for what waits for the person. */
export type Tone = '' | 'good' | 'warn' | 'bad'

const TONE_ICONS: Record<Tone, string> = { '': 'info', good: 'check', warn: 'triangle-alert', bad: 'circle-alert' }

/** Words in a box. `action` stands at its end: a button, as a rule. */
export const note = (tone: Tone, words: Child, more: { icon?: string; action?: Child } = {}) =>
  h('div.note', { class: tone }, icon(more.icon ?? TONE_ICONS[tone]), h('div.note-words', words), more.action)

export const waiting = (text: string) => h('div.waiting', { role: 'status' }, icon('loader-circle', 'spin'), text)

export const badge = (text: string, tone: Tone = '', iconName?: string) =>
  h('span.badge', { class: tone }, iconName ? icon(iconName) : null, text)

/** `pct` is 0 to 100. */
export function setBar(progress: HTMLElement, pct: number) {
  const share = clamp(pct || 0, 0, 100)
  progress.setAttribute('aria-valuenow', String(Math.round(share)))
  progress.querySelector('i')!.style.width = `${share}%`
}

export function bar(pct: number, name: string) {
  const progress = h('div.bar', { role: 'progressbar', 'aria-label': name }, h('i'))
  setBar(progress, pct)
  return progress
}

/** A list box of [value, label]; show it with `pick`. */
export const listBox = (entries: readonly (readonly [string, string])[], attrs: Attrs = {}) =>
  h(
    'select',
    attrs,
    entries.map(([value, label]) => h('option', { value }, label)),
  )

export const pick = (list: HTMLSelectElement) => h('div.pick', list, icon('chevron-down', 'sm'))

/** On or off, taking effect at once. */
export function toggle(name: string, on: boolean, change: (on: boolean) => unknown) {
  const onclick = () => {
    on = !on
    button.setAttribute('aria-checked', String(on))
    change(on)
  }
  const attrs = { type: 'button', role: 'switch', 'aria-label': name, 'aria-checked': String(on), onclick }
  const button = h('button.toggle', attrs)
  return button
}

/** One of a `div.rows`: a name, what stands under it, and its buttons. */
export const row = (title: Child, under: Child, ...actions: Child[]) =>
  h('div.item', h('div.item-words', h('div.item-title', title), under), h('div.item-actions', actions))
