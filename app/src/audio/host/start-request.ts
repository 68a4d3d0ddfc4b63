import { statSync } from 'node:fs'
import { isAbsolute, resolve } from 'node:path'
import { recordOf, stringOf } from '../../common/values.ts'
import type { Context } from '../../main/context.ts'
import { BOOK_FILES } from './config.ts'
import type { StartRequest } from './page-link.ts'

const LONGEST_LINK = 4_000
const LONGEST_TEXT = 20 * 1024 * 1024

function isFile(path: string) {
  try {
    return isAbsolute(path) && statSync(path).isFile()
  } catch {
    return false
  }
}

/** What the shell handed over, checked; null when there is nothing to start. */
export async function startRequest(ctx: Context, what: unknown): Promise<StartRequest | null> {
  const asked = recordOf(what)
  if (asked.pick === true) {
    const [file] = (await ctx.desktop.dialogs.open(ctx.win, { kind: 'file', filters: BOOK_FILES })) ?? []
    return file ? { file } : null
  }
  const [file, link, text] = [stringOf(asked.file), stringOf(asked.link).trim(), stringOf(asked.text)]
  if (file) return isFile(file) ? { file: resolve(file) } : null
  if (/^https?:\/\/\S+$/i.test(link)) return { link: link.slice(0, LONGEST_LINK) }
  if (text.trim()) return { text: text.slice(0, LONGEST_TEXT) }
  if (asked.fromBooks !== true) return null
  const bookId = typeof asked.bookId === 'number' ? String(asked.bookId) : stringOf(asked.bookId)
  return { fromBooks: true, bookId: /^\d{1,12}$/.test(bookId) ? bookId : '' }
}
