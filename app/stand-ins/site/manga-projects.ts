// The comics that people keep in their accounts, and their public links.

import { randomBytes } from 'node:crypto'
import { listOf, stringOf } from '../../src/common/values.ts'
import { isPicture, type Project, projectOf } from './assets/manga-model.ts'
import { done, known, pageCalls, refuse } from './callers.ts'
import type { Answer, Json, Routes } from './http.ts'
import type { Person } from './people.ts'
import type { Services } from './services.ts'

export interface Comic {
  id: number
  owner: number
  isComic: boolean
  title: string
  updated: number
  /** The name that the page gave it before it had a number. */
  name?: string
  pages?: number
  hasPicture?: boolean
  /** Of its public link, while it has one. */
  token?: string
}

/** Tens of megabytes. */
interface Drawn {
  project?: Project
  /** The finished pages, as the studio last drew them: JPEG data addresses. */
  sheets?: string[]
}

const DRAWN = 'pages'
const FIRST_PAGE = 'jpg'

export function comics({ store, things }: Pick<Services, 'store' | 'things'>) {
  // Accounts from before held all comics in their one file.
  const held = store<{ next: number; comics?: (Comic & Drawn)[] }>('comics', () => ({ next: 500 }))
  const kept = things<Comic>('comic')

  function draw(comic: Comic, { project, sheets = [] }: Drawn) {
    // First: a save that a full disk refuses is sent again, and is to find the same comic.
    comic.name = project?.id
    kept.write(comic, DRAWN, JSON.stringify({ project, sheets }))
    if (sheets[0]) kept.write(comic, FIRST_PAGE, Buffer.from(sheets[0].split(',')[1], 'base64'))
    const hasPicture = sheets.length > 0
    kept.changed(Object.assign(comic, { pages: project?.pages.length, hasPicture }))
  }
  for (const { project, sheets, ...comic } of held.comics ?? [])
    if (project) draw(comic, { project, sheets })
    else kept.changed(comic)
  held.comics = undefined
  held.next = Math.max(held.next, kept.last())

  const own = (person: Person) => kept.all().filter(comic => comic.owner === person.id)
  const of = (person: Person) => own(person).sort((a, b) => b.updated - a.updated)
  const drawn = (comic: Comic): Drawn => JSON.parse(kept.read(comic, DRAWN)?.toString() ?? '{}')
  return {
    draw,
    drawn,
    changed: kept.changed,
    firstPage: (comic: Comic) => kept.read(comic, FIRST_PAGE),
    of,
    /** Each with its pages, for tests. */
    whole: (person: Person) => of(person).map(comic => ({ ...comic, ...drawn(comic) })),
    /** By its number, or by the name that the page gave it before it had one. */
    find: (person: Person, id: unknown) =>
      own(person).find(comic => comic.id === Number(id) || comic.name === id) ?? null,
    sharedAs: (token: string | null) => kept.all().find(comic => token && comic.token === token) ?? null,
    add(person: Person, isComic: boolean) {
      const comic: Comic = { id: ++held.next, owner: person.id, isComic, title: '', updated: 0 }
      kept.changed(comic)
      return comic
    },
  }
}

export const comicPath = ({ id, isComic }: Comic) =>
  `${isComic ? '/tools/ai-comic-studio' : '/tools/ai-manga-generator'}?manga_project_id=${id}`

export const thumbPath = ({ id, hasPicture, updated }: Comic) =>
  hasPicture ? `/api/manga-file.php?id=${id}&v=${updated}` : ''

const NOT_FOUND = 'This comic was not found.'

export function mangaProjects(services: Services): Routes {
  const own = comics(services)
  const withComic = (work: (comic: Comic) => Answer) => (person: Person, fields: Json) => {
    const comic = own.find(person, fields.project_id)
    return comic ? work(comic) : refuse(NOT_FOUND)
  }

  function save(person: Person, fields: Json) {
    const project = projectOf(fields.project)
    const comic = own.find(person, project.cloudProjectId || project.id) ?? own.add(person, false)
    const sheets = listOf(fields.sheets).map(stringOf).filter(isPicture)
    const isComic = project.format === 'comic'
    own.draw(Object.assign(comic, { isComic, title: project.title, updated: Date.now() }), { project, sheets })
    return done({ project_id: comic.id })
  }

  return {
    'GET /api/manga-project.php': known(services, (person, { url }) => {
      const comic = own.find(person, url.searchParams.get('id'))
      if (!comic) return refuse(NOT_FOUND, 404)
      const { id, title, token = '' } = comic
      return done({
        project: {
          id,
          title,
          data: { title, ...own.drawn(comic).project },
          share_enabled: Boolean(token),
          share_token: token,
        },
      })
    }),

    'POST /api/manga-project.php': ask =>
      pageCalls(services, {
        save,
        enable_share: withComic(comic => {
          comic.token ??= randomBytes(12).toString('hex')
          own.changed(comic)
          return done({ share_url: `${ask.url.origin}/manga-share.php?token=${comic.token}` })
        }),
        disable_share: withComic(comic => {
          comic.token = undefined
          own.changed(comic)
          return done()
        }),
      })(ask),

    'GET /api/manga-file.php': known(services, (person, { url }) => {
      const comic = own.find(person, url.searchParams.get('id'))
      const first = comic?.hasPicture && own.firstPage(comic)
      if (!first) return refuse(NOT_FOUND, 404)
      return { headers: { 'Content-Type': 'image/jpeg' }, body: first }
    }),
  }
}
