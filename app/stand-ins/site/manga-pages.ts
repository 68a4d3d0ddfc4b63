// The pages of the Manga workspace, as far as a comic's script goes: the site's drawing studio is not part of this copy.

import { studioPage } from './frame.ts'
import { escapeHtml, type Routes, redirect } from './http.ts'
import { forVisitors } from './pages.ts'
import type { Person } from './people.ts'
import type { Services } from './services.ts'

export interface Comic {
  id: number
  owner: number
  isComic: boolean
  title: string
  script: string
  updated: number
}

const STUDIOS = { '/tools/ai-manga-generator': false, '/tools/ai-comic-studio': true }

export function comics({ store }: Pick<Services, 'store'>) {
  const held = store('comics', () => ({ next: 500, comics: [] as Comic[] }))
  const own = (person: Person) => held.comics.filter(comic => comic.owner === person.id)
  return {
    of: (person: Person) => own(person).sort((a, b) => b.updated - a.updated),
    find: (person: Person, id: unknown) => own(person).find(comic => comic.id === Number(id)) ?? null,
    add(person: Person, isComic: boolean) {
      const comic: Comic = { id: ++held.next, owner: person.id, isComic, title: '', script: '', updated: 0 }
      held.comics.push(comic)
      return comic
    },
  }
}

export const comicPath = ({ id, isComic }: Comic) =>
  `${isComic ? '/tools/ai-comic-studio' : '/tools/ai-manga-generator'}?manga_project_id=${id}`

const card = (comic: Comic) => `<a class="v3-card book__card" href="${comicPath(comic)}">
<strong>${escapeHtml(comic.title || 'Untitled')}</strong><span>${comic.isComic ? 'Comic' : 'Manga'}</span></a>`

const studio = (comic: Comic | null, path: string) => `<section class="narrow">
<h1>${path === '/tools/ai-comic-studio' ? 'Comic studio' : 'Manga studio'}</h1>
<p>Write what each panel shows. This local copy of the site keeps the script; it draws nothing.</p>
<form method="post" action="${path}">
<input type="hidden" name="id" value="${comic?.id ?? ''}">
<input name="title" aria-label="Title" placeholder="Title" value="${escapeHtml(comic?.title ?? '')}" required>
<textarea name="script" rows="12" aria-label="Script" placeholder="Panel 1: …">${escapeHtml(comic?.script ?? '')}</textarea>
<button class="btn">Save</button></form></section>`

export function mangaPages(services: Services): Routes {
  const own = comics(services)
  const studios = Object.entries(STUDIOS).flatMap(([path, isComic]): [string, Routes[string]][] => [
    [
      `GET ${path}`,
      forVisitors(services, (person, { url }, session) => {
        const comic = own.find(person, url.searchParams.get('manga_project_id'))
        return studioPage(comic?.title || 'Studio', studio(comic, path), session)
      }),
    ],
    [
      `POST ${path}`,
      forVisitors(services, (person, { fields }) => {
        const comic = own.find(person, fields.id) ?? own.add(person, isComic)
        const { title, script } = fields
        Object.assign(comic, { title: String(title).slice(0, 200), script: String(script), updated: Date.now() })
        return redirect(comicPath(comic))
      }),
    ],
  ])

  return {
    ...Object.fromEntries(studios),
    'GET /manga-dashboard.php': forVisitors(services, (person, _ask, session) => {
      const list = own.of(person).map(card).join('') || '<p>Your manga and comics will be here.</p>'
      const head =
        '<header class="row"><h1>My comics</h1><a class="btn" href="/tools/ai-manga-generator">New manga</a></header>'
      return studioPage('My comics', `<section>${head}<div class="cards">${list}</div></section>`, session)
    }),
    'GET /manga-gallery.php': forVisitors(services, (_person, _ask, session) =>
      studioPage('Gallery', '<section><h1>Gallery</h1><p>Nobody has shown a comic here yet.</p></section>', session),
    ),
  }
}
