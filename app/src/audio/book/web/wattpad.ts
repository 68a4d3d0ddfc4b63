import { PersonError } from '../../../common/errors.ts'
import { parseJson } from '../../../common/files/json.ts'
import { isRecord, listOf, recordOf } from '../../../common/values.ts'
import { fold } from '../import/plain/text.ts'
import { abs } from './address.ts'
import type { FetchedPage } from './fetch.ts'
import { TABLE } from './site-table.ts'

/** A story as its site's interface lists it. */
export interface StoryParts {
  book: string
  author: string
  /** `fetchUrl` is where the text is asked for; `raw`: the answer is the text itself as HTML. */
  list: { title: string; url: string; fetchUrl: string; raw: true }[]
}

const text = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : '')

const QUOTED = String.raw`'([^'\\]*(?:\\.[^'\\]*)*)'`
const plain = (value = '') => value.replace(/\\(['\\])/g, '$1')
const value = (source: string, start: string) => plain(new RegExp(start + QUOTED, 'ms').exec(source)?.[1])

/** The site's answer about a story: JSON, or the same as a dump of a PHP array. */
export function storyData(answer: string) {
  const unreadable = () => new PersonError('Wattpad answered with something the app can’t read.', { code: 'page' })
  if (/^\s*[{[]/.test(answer)) {
    const data = parseJson(answer)
    if (data === undefined) throw unreadable()
    const { title, user, parts } = recordOf(data)
    return {
      title: text(title),
      user: { name: text(recordOf(user).name) },
      parts: listOf(parts)
        .filter(isRecord)
        .map(part => ({ id: text(part.id), title: text(part.title), url: text(part.url) })),
    }
  }
  const head = answer.split(/^[^\S\n]*'parts'\s*=>/m, 1)[0]
  const each = new RegExp(
    String.raw`'id'\s*=>\s*'?(\d+)'?\s*,\s*'title'\s*=>\s*${QUOTED}\s*,\s*'url'\s*=>\s*${QUOTED}`,
    'gs',
  )
  const parts = [...answer.matchAll(each)].map(([, id, title, url]) => ({
    id,
    title: plain(title),
    url: plain(url),
  }))
  const title = value(head, String.raw`^[^\S\n]*'title'\s*=>\s*`)
  if (!title && !parts.length) throw unreadable()
  return { title, user: { name: value(head, String.raw`'name'\s*=>\s*`) }, parts }
}

/** The story that an address belongs to, from the part it names on; null for other addresses. */
export async function loadWattpad(
  url: string,
  get: (address: string) => Promise<FetchedPage>,
): Promise<StoryParts | null> {
  const { api } = TABLE.wattpad
  const { pathname } = new URL(url)
  const part = /^\/(\d+)-/.exec(pathname)?.[1]
  let story = /^\/story\/(\d+)/.exec(pathname)?.[1]
  if (part && !story) {
    const { html } = await get(`${api}/api/v3/story_parts/${part}?fields=id,title,groupId,url`)
    story = /["']groupId["']\s*(?::|=>)\s*["']?(\d+)/.exec(html)?.[1]
  }
  if (!story) return null
  const answer = await get(`${api}/api/v3/stories/${story}?fields=title,user(name),parts(id,title,url)`)
  const { title, user, parts } = storyData(answer.html)
  const known = parts.filter(({ id }) => /^\d+$/.test(id))
  const from = known.findIndex(({ id }) => id === part)
  const list = known.slice(Math.max(0, from)).map(({ id, title: name, url: page }) => ({
    title: fold(name),
    url: abs(page, api) ?? `${api}/${id}`,
    fetchUrl: `${api}/apiv2/storytext?id=${id}`,
    raw: true as const,
  }))
  return { book: fold(title), author: fold(user.name), list }
}
