import type { Rect } from '../../basic-types.ts'
import type { FolderQuestion, FromPage, Viewport, WireInput } from './protocol.ts'

// What the browser says comes from outside: every message is taken apart and put together anew.

type Reader<T> = (value: unknown) => T

function fail(what: string): never {
  throw new TypeError(`Not ${what}`)
}

const number: Reader<number> = value => (Number.isFinite(value) ? (value as number) : fail('a number'))
const text: Reader<string> = value => (typeof value === 'string' ? value : fail('a text'))
const flag: Reader<boolean> = value => (typeof value === 'boolean' ? value : fail('yes or no'))
const any: Reader<unknown> = value => value
const only =
  <const T extends string>(...words: T[]): Reader<T> =>
  value =>
    words.find(word => word === value) ?? fail(words.join(' or '))
const orNull =
  <T>(reader: Reader<T>): Reader<T | null> =>
  value =>
    value === null ? null : reader(value)
const list =
  <T>(reader: Reader<T>): Reader<T[]> =>
  value =>
    Array.isArray(value) ? value.map(reader) : fail('a list')
const record =
  <T>(fields: { [Key in keyof T]-?: Reader<T[Key]> }): Reader<T> =>
  value => {
    if (typeof value !== 'object' || value === null) fail('a record')
    const source = value as Record<string, unknown>
    const result: Partial<T> = {}
    for (const key in fields) result[key] = fields[key](source[key])
    return result as T
  }

/** Records told apart by one field. */
const variants =
  <Key extends string, T extends Record<Key, string>>(
    key: Key,
    readers: { [Kind in T[Key]]: Reader<Extract<T, Record<Key, Kind>>> },
  ): Reader<T> =>
  value => {
    const kind = (value as Record<string, unknown> | null)?.[key]
    if (typeof kind !== 'string' || !Object.hasOwn(readers, kind)) fail(`known: ${String(kind)}`)
    return readers[kind as T[Key]](value)
  }

export const readRect = record<Rect>({ x: number, y: number, width: number, height: number })
const point = { x: number, y: number }

const viewport = record<Viewport>({
  width: number,
  height: number,
  scale: number,
  outer: readRect,
  screen: readRect,
  focused: flag,
  visible: flag,
  fullscreen: flag,
  dark: flag,
})

const input = variants<'type', WireInput>('type', {
  mouse: record({
    type: only('mouse'),
    action: only('move', 'down', 'up'),
    ...point,
    button: number,
    buttons: number,
    clicks: number,
    modifiers: number,
  }),
  leave: record({ type: only('leave') }),
  wheel: record({ type: only('wheel'), ...point, deltaX: number, deltaY: number, modifiers: number }),
  key: record({
    type: only('key'),
    action: only('down', 'up'),
    key: text,
    code: text,
    keyCode: number,
    location: number,
    repeat: flag,
    modifiers: number,
  }),
  compose: record({ type: only('compose'), text, start: number, end: number }),
  text: record({ type: only('text'), text }),
  paste: record({ type: only('paste'), text, html: text, png: text }),
  drop: record({ type: only('drop'), action: only('over', 'leave', 'drop'), ...point, files: text, text }),
})

const question = variants<'ask', FolderQuestion>('ask', {
  places: record({ ask: only('places') }),
  list: record({ ask: only('list'), path: text }),
  create: record({ ask: only('create'), path: text, name: text }),
  resolve: record({ ask: only('resolve'), folder: text, text, endings: list(text) }),
})

const message = variants<'type', FromPage>('type', {
  viewport: record({ type: only('viewport'), viewport }),
  taken: record({ type: only('taken'), view: number }),
  input: record({ type: only('input'), view: number, input }),
  focus: record({ type: only('focus'), window: number, view: orNull(number) }),
  move: record({ type: only('move'), window: number, outer: readRect, maximized: flag }),
  close: record({ type: only('close'), window: number }),
  menu: record({ type: only('menu'), item: number }),
  'message-answer': record({ type: only('message-answer'), dialog: number, button: number }),
  'files-answer': record({ type: only('files-answer'), dialog: number, paths: orNull(list(text)) }),
  notice: record({ type: only('notice'), notice: number, open: flag }),
  question: record({ type: only('question'), question: number, about: question }),
  done: record({ type: only('done'), request: number, value: any, error: orNull(text) }),
})

/** Throws on anything that is no message. */
export const readMessage = (json: string) => message(JSON.parse(json))

/** What the page says of the person's clipboard. */
export const readClip = record({ text, html: text, png: text })
