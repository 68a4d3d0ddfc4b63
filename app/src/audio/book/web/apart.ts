// Web pages are read in a thread of their own: one of several megabytes takes seconds, and a broken or hostile one
// may take for ever or all memory. Such a page counts as one without a story.

import { thread } from '../../../common/thread.ts'
import { noList } from './lists.ts'
import { emptyLook } from './look.ts'
import type { Jobs } from './pages.worker.ts'
import { emptyPage } from './record.ts'

const pages = thread<Jobs>('audio/book/web/pages.worker.ts', {
  restMs: 60_000,
  limits: { maxOldGenerationSizeMb: 1500, maxYoungGenerationSizeMb: 32 },
})
const EACH = { limitMs: 60_000 }

/** The readers of one page, as in their own files; none of them ever fails. */
export const apart = {
  page: (html: string, url: string) => pages.run('page', [html, url], EACH).catch(() => emptyPage(url)),
  list: (html: string, url: string, least?: number) => pages.run('list', [html, url, least], EACH).catch(noList),
  look: (html: string, url: string, selected = '') => pages.run('look', [html, url, selected], EACH).catch(emptyLook),
  text: (html: string) => pages.run('text', html, EACH).catch(() => ''),
  book: (text: string, name: string) => pages.run('book', [text, name], EACH).catch(() => null),
}
