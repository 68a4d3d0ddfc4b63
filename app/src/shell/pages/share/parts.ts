// What both sheets are made of.

import { inTime } from '../../../common/time.ts'
import { type Attrs, btn, type Child, h } from '../../kit/elements.ts'
import { QF } from '../../lib.ts'

let ids = 0

export const accountsHost = () => QF.S.app?.accountsHost ?? ''
/** In a sentence. A copy of the service on this computer has only digits for a name, and they tell an author nothing. */
export const siteName = () => accountsHost().replace(/^[\d.:]+$/, '') || 'Quillane Forge'

/** Ties a note to its control, for a screen reader. */
function noteOf(control: HTMLElement, note: Child) {
  if (!note) return null
  const id = `share-note-${++ids}`
  control.setAttribute('aria-describedby', id)
  return h('small.share-note', { id }, note)
}

export function field(label: string, control: HTMLElement, note?: Child, shown: HTMLElement = control) {
  control.id = `share-field-${++ids}`
  return h('div.field', h('label', { for: control.id }, label), shown, noteOf(control, note))
}

export function tick(label: string, note: Child, attrs: Attrs) {
  const box = h('input', { type: 'checkbox', 'aria-label': label, ...attrs })
  return { box, row: h('label.tick', box, h('span.share-tick', label, noteOf(box, note))) }
}

export const errorLine = () => h('p.form-error', { role: 'alert' })

export async function copy(address: string) {
  return !!(await QF.call('share.copy', address).catch(() => null))?.ok
}

export async function copyLink(address: string) {
  QF.toast((await copy(address)) ? 'Link copied.' : 'The link couldn’t be copied.')
}

const NOUNS = new Set(['book', 'manga', 'comic', 'audiobook', 'cover'])

/** Advance readers open the page through links of their own, and what they wrote is kept beside it. */
async function leansOn(item: number) {
  const readers = await QF.call('readers.state', true).catch(() => null)
  if (!readers?.ok) return ''
  const isOfIt = (one: { item: number }) => one.item === item
  if (readers.notes.some(isOfIt))
    return 'Its advance copies stop too, and what readers wrote there may go with it: copy their notes first.'
  const isOpen = readers.passes.some(pass => isOfIt(pass) && !pass.revoked && !pass.ended)
  return isOpen ? 'Its advance copies stop too.' : ''
}

/** A slow line must not make a button that seems dead: the question then comes first, and this after it. */
const SOON_MS = 600

function laterLine(words: Promise<string>) {
  const line = h('p.sheet-text', { role: 'status' }, 'Looking whether readers have advance copies…')
  words.then(found => (line.textContent = found))
  return line
}

/** Who takes a page down may believe that the whole audiobook or comic, which it led to, is out of reach too. */
function whatStaysOpen(kind: string, link: string) {
  if (!URL.canParse(link)) return ''
  // The page may name a shop, or a listening link that has ended since.
  return kind === 'audiobook'
    ? ' A listening link to all of it goes on working until you end it on the audiobook’s Export page.'
    : ` The link to all of it, at ${new URL(link).host}, goes on working.`
}

interface Stopped {
  title: string
  kind: string
  /** The shelf's. */
  id: number
  /** Where all of it can be read or heard. */
  link: string
}

let isAsking = false

export async function askToStop({ title, kind, id, link }: Stopped) {
  if (isAsking) return false
  isAsking = true
  try {
    const noun = NOUNS.has(kind) ? kind : 'work'
    const words = leansOn(id)
    const known = await inTime(words, SOON_MS)
    const down = `Its page comes down at once and the link stops working. The ${noun} itself is not touched.`
    const text = down + whatStaysOpen(kind, link)
    return await QF.sheet<boolean>({
      title: `Stop sharing “${title}”?`,
      text: known ? `${text} ${known}` : text,
      body: known === undefined ? laterLine(words) : undefined,
      buttons: [{ label: 'Keep sharing' }, { label: 'Stop sharing', kind: 'danger', value: true }],
    })
  } finally {
    isAsking = false
  }
}

export const seeButton = (label: string, address: string) =>
  btn('sm', 'external-link', label, () => QF.call('share.open', address).catch(() => {}))

export function reloadLibrary() {
  if (QF.S.route.page === 'library') QF.pages.library?.reload?.()
}
