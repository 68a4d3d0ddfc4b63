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
  project?: Project
  /** The finished pages, as the studio last drew them: JPEG data addresses. */
  sheets?: string[]
  /** Of its public link, while it has one. */
  token?: string
}

export function comics({ store }: Pick<Services, 'store'>) {
  const held = store('comics', () => ({ next: 500, comics: [] as Comic[] }))
  const own = (person: Person) => held.comics.filter(comic => comic.owner === person.id)
  return {
    of: (person: Person) => own(person).sort((a, b) => b.updated - a.updated),
    /** By its number, or by the name that the page gave it before it had one. */
    find: (person: Person, id: unknown) =>
      own(person).find(comic => comic.id === Number(id) || comic.project?.id === id) ?? null,
    sharedAs: (token: string | null) => held.comics.find(comic => token && comic.token === token) ?? null,
    add(person: Person, isComic: boolean) {
      const comic: Comic = { id: ++held.next, owner: person.id, isComic, title: '', updated: 0 }
      held.comics.push(comic)
      return comic
    },
  }
}

export const comicPath = ({ id, isComic }: Comic) =>
  `${isComic ? '/tools/ai-comic-studio' : '/tools/ai-manga-generator'}?manga_project_id=${id}`

export const thumbPath = ({ id, sheets, updated }: Comic) =>
  sheets?.length ? `/api/manga-file.php?id=${id}&v=${updated}` : ''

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
    Object.assign(comic, { project, sheets, isComic, title: project.title, updated: Date.now() })
    return done({ project_id: comic.id })
  }

  return {
    'GET /api/manga-project.php': known(services, (person, { url }) => {
      const comic = own.find(person, url.searchParams.get('id'))
      if (!comic) return refuse(NOT_FOUND, 404)
      const { id, title, project, token = '' } = comic
      return done({
        project: { id, title, data: { title, ...project }, share_enabled: Boolean(token), share_token: token },
      })
    }),

    'POST /api/manga-project.php': ask =>
      pageCalls(services, {
        save,
        enable_share: withComic(comic => {
          comic.token ??= randomBytes(12).toString('hex')
          return done({ share_url: `${ask.url.origin}/manga-share.php?token=${comic.token}` })
        }),
        disable_share: withComic(comic => {
          comic.token = undefined
          return done()
        }),
      })(ask),

    'GET /api/manga-file.php': known(services, (person, { url }) => {
      const first = own.find(person, url.searchParams.get('id'))?.sheets?.[0]
      if (!first) return refuse(NOT_FOUND, 404)
      return { headers: { 'Content-Type': 'image/jpeg' }, body: Buffer.from(first.split(',')[1], 'base64') }
    }),
  }
}
