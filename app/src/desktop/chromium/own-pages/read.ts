import type { ContextMenuInfo } from '../../page-types.ts'
import { anything, flag, list, number, only, orNull, record, text, variants } from '../readers.ts'
import type { FromOwn } from './messages.ts'

const menuInfo = record<ContextMenuInfo>({
  x: number,
  y: number,
  misspelt: text,
  suggestions: list(text),
  editable: flag,
  canCut: flag,
  canCopy: flag,
  canPaste: flag,
  selection: text,
  link: text,
})

/** Throws on anything that is no message of an own page. */
export const readFromOwn = variants<'kind', FromOwn>('kind', {
  request: record({ kind: only('request'), id: number, channel: text, args: list(anything) }),
  send: record({ kind: only('send'), channel: text, args: list(anything) }),
  reached: record({ kind: only('reached'), step: only('document', 'load', 'picture') }),
  title: record({ kind: only('title'), title: text }),
  store: record({ kind: only('store'), key: orNull(text), value: orNull(text) }),
  focus: record({ kind: only('focus'), at: number }),
  link: record({ kind: only('link'), address: text, inNewWindow: flag }),
  menu: record({ kind: only('menu'), info: menuInfo }),
  copy: record({ kind: only('copy'), text, html: text }),
  saved: record({ kind: only('saved') }),
  error: record({ kind: only('error'), message: text }),
})
