import { parsePage, selectFirst } from '../import/html/dom.ts'
import { contentsLinks, contentsNext } from './contents.ts'
import type { ChapterLink } from './record.ts'
import { LOADED_LIST } from './site-table.ts'

/** A page looked at as a book's chapter list. */
export interface ListPage {
  /** In reading order; none when there are fewer than were asked for. */
  links: ChapterLink[]
  next: string | null
  /** The book's number where the site loads the rest of its list by script, else ''. */
  loadId: string
}

export const noList = (): ListPage => ({ links: [], next: null, loadId: '' })

export function readList(html: string, url: string, least = 3): ListPage {
  const document = parsePage(html, url)
  const holder = selectFirst(document, LOADED_LIST.rating) ?? selectFirst(document, LOADED_LIST.any)
  const loads = holder && selectFirst(document, LOADED_LIST.box)
  return {
    links: contentsLinks(document, url, least),
    next: contentsNext(document, url),
    loadId: (loads && holder.getAttribute('data-novel-id')) || '',
  }
}
