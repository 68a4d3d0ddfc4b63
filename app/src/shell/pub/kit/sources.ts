// What is told from a table of rules says when it was checked, and where it can be looked up.

import { type Child, h, icon } from '../../kit/elements.ts'
import { QF } from '../../lib.ts'
import { noonOf } from './figures.ts'

export const openOutside = (address: string) => QF.call('app.external', address).catch(() => {})

export const sourceLink = (label: string, address: string) =>
  h('button.link', { type: 'button', title: address, onclick: () => openOutside(address) }, label)

/** " on 8 December 2026"; '' when it is no day. */
export function onDay(day: string) {
  const written = noonOf(day)?.toLocaleDateString(undefined, { day: 'numeric', month: 'long', year: 'numeric' })
  return written ? ` on ${written}` : ''
}

export const footNote = (iconName: string, ...words: Child[]) =>
  h('div.pub-foot-note', icon(iconName, 'sm'), h('p.pub-note', words))
