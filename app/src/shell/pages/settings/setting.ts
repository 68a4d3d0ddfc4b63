// The pieces that every group of Settings is made of.

import type { Api } from '../../../main/context.ts'
import { type Child, h } from '../../kit/elements.ts'
import { row } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'

/** Null when the request fails. */
export const ask = <Method extends keyof Api>(method: Method, ...args: Parameters<Api[Method]>) =>
  QF.call(method, ...args).catch(() => null)

/** A small line in amber: something waits for the person. */
export const needed = (words: string) => h('small.to-check', words)

/** Its title names it, so that the many buttons called "Change" can be told apart by ear. */
export function setting(title: string, line: string | HTMLElement, ...controls: Child[]) {
  const item = row(title, line && typeof line === 'string' ? h('small.dim', line) : line, controls)
  item.setAttribute('role', 'group')
  item.setAttribute('aria-label', title)
  return item
}

export const group = (heading: string, ...content: Child[]) =>
  h('section.setting-group', { 'aria-label': heading }, h('h2', heading), content)

export const rows = (...items: Child[]) => h('div.rows', items)
