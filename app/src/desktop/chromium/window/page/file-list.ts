import type { FilesAsk, FolderEntry } from '../protocol.ts'
import { h, type IconName, icon } from './dom.ts'

export type Order = 'name' | 'changed' | 'size'

export interface ListState {
  entries: FolderEntry[]
  mode: FilesAsk['mode']
  extensions: string[]
  find: string
  withHidden: boolean
  order: Order
  isDown: boolean
}

const KINDS: [RegExp, IconName][] = [
  [/\.(png|jpe?g|webp|gif|avif|svg|bmp|tiff?|psd)$/i, 'image'],
  [/\.(mp3|m4[ab]|wav|flac|ogg|opus|aac)$/i, 'sound'],
  [/\.(mp4|mov|mkv|webm|avi)$/i, 'video'],
  [/\.(csv|tsv|xlsx?|ods)$/i, 'table'],
  [/\.pdf$/i, 'pdf'],
  [/\.(zip|gz|tar|7z|rar|cbz)$/i, 'archive'],
  [/\.(txt|md|docx?|odt|rtf|epub|html?)$/i, 'text'],
]

const names = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })
const ORDERS: Record<Order, (a: FolderEntry, b: FolderEntry) => number> = {
  name: (a, b) => names.compare(a.name, b.name),
  changed: (a, b) => b.changed - a.changed,
  size: (a, b) => b.size - a.size,
}

const fits = (entry: FolderEntry, extensions: string[]) =>
  !extensions.length ||
  extensions.some(ending => ending === '*' || entry.name.toLowerCase().endsWith(`.${ending.toLowerCase()}`))

/** A Mac takes the ü of a file's name apart. */
const folded = (text: string) => text.normalize().toLocaleLowerCase()

/** What the list shows, folders first. */
export function shownEntries({ entries, mode, extensions, find, withHidden, order, isDown }: ListState) {
  const wanted = folded(find.trim())
  return entries
    .filter(entry => withHidden || find.startsWith('.') || !entry.name.startsWith('.'))
    .filter(entry => entry.folder || mode === 'open-folder' || fits(entry, extensions))
    .filter(entry => folded(entry.name).includes(wanted))
    .sort(
      (a, b) =>
        Number(b.folder) - Number(a.folder) || ORDERS[order](a, b) * (isDown ? -1 : 1) || names.compare(a.name, b.name),
    )
}

const UNITS = ['bytes', 'KB', 'MB', 'GB', 'TB']

export function sizeText(bytes: number) {
  const unit = Math.min(UNITS.length - 1, Math.floor(Math.log10(Math.max(1, bytes)) / 3))
  const value = bytes / 1000 ** unit
  return `${value.toLocaleString(undefined, { maximumFractionDigits: unit && value < 10 ? 1 : 0 })} ${UNITS[unit]}`
}

const time = new Intl.DateTimeFormat(undefined, { hour: 'numeric', minute: '2-digit' })
const day = new Intl.DateTimeFormat(undefined, { day: 'numeric', month: 'short' })
const longAgo = new Intl.DateTimeFormat(undefined, { day: 'numeric', month: 'short', year: 'numeric' })

export function dateText(ms: number, now = new Date()) {
  const date = new Date(ms)
  if (date.toDateString() === now.toDateString()) return `Today, ${time.format(date)}`
  return (date.getFullYear() === now.getFullYear() ? day : longAgo).format(date)
}

/** Each has an id of its own, by which the list names the row that the keys have reached. */
let rows = 0

export function entryRow(entry: FolderEntry, isChosen: boolean, isOff: boolean) {
  const kind = entry.folder ? 'folder' : (KINDS.find(([pattern]) => pattern.test(entry.name))?.[1] ?? 'file')
  const row = h(
    'div',
    { class: `file-row${entry.folder ? ' folder' : ''}`, data: { name: entry.name }, id: `file-row-${++rows}` },
    icon(kind, 18),
    h('span', { class: 'file-name', title: entry.name }, entry.name),
    h('span', { class: 'file-changed' }, dateText(entry.changed)),
    h('span', { class: 'file-size' }, entry.folder ? '' : sizeText(entry.size)),
  )
  row.setAttribute('role', 'option')
  row.setAttribute('aria-selected', String(isChosen))
  if (entry.folder) row.setAttribute('aria-description', 'Folder')
  if (isOff) row.setAttribute('aria-disabled', 'true')
  return row
}
