// The pages of the Manga workspace: the two studios, the list of comics, the gallery, a shared comic, and support.

import { done, pageCalls } from './callers.ts'
import { studioPage } from './frame.ts'
import { escapeHtml, page, type Routes } from './http.ts'
import { type Comic, comicPath, comics, thumbPath } from './manga-projects.ts'
import { MANGA_SHEET, studio } from './manga-studio.ts'
import { forVisitors } from './pages.ts'
import type { Services } from './services.ts'

/**
 * Already escaped, so callers put it straight into markup; escaping it again would show `&amp;` to
 * the reader. A comic starts with an empty title, hence the fallback.
 */
const titleOf = (comic: Comic) => escapeHtml(comic.title || 'Untitled')

/**
 * `thumbPath` answers an empty string until the comic has a picture, and `&&` then leaves the
 * whole `img` out. Its address holds an `&`, which is why it is escaped for the attribute.
 */
const card = (comic: Comic) => `<a class="v3-card book__card xmd-card" href="${comicPath(comic)}">
${thumbPath(comic) && `<img src="${escapeHtml(thumbPath(comic))}" alt="">`}
<strong>${titleOf(comic)}</strong><span>${comic.isComic ? 'Comic' : 'Manga'}</span></a>`

/**
 * Shows the comics in the order they come in; `of` has put the latest change first. The cards are
 * joined by hand, because an array set into a template would bring commas between them.
 */
const shelf = (all: Comic[]) => `<section><header class="row"><h1 class="xmd-title">Your manga</h1>
<a class="btn btn-xt-primary" href="/tools/ai-manga-generator?new=1">New manga</a></header>
<h2 id="xmd-shelf-h">Library <small>${all.length}</small></h2>
<div class="cards xmd-shelf">${all.map(card).join('')}</div>${all.length ? '' : '<p>Your manga and comics will be here.</p>'}</section>`

const GALLERY =
  '<section><h1 class="xmd-title">Gallery</h1><p>Nobody has shown a comic on Xandrel Manga yet.</p></section>'

const SUPPORT = `<section class="narrow"><h1 class="xmd-title">Support</h1>
<p>This local copy of the site takes a message, and sends it to nobody.</p>
<form id="support"><input id="subject" aria-label="Subject" placeholder="Subject" required>
<textarea id="message" rows="12" aria-label="Message" placeholder="What happened?"></textarea>
<button class="btn btn-xt-primary">Send</button></form><p id="sent" role="status"></p></section>`

export function mangaPages(services: Services): Routes {
  // One set of comics serves both the dashboard and the shared page, so a link that was just
  // switched on or off in the same store is judged by the same records.
  const own = comics(services)
  return {
    'GET /tools/ai-manga-generator': forVisitors(services, (_person, _ask, session) => studio(false, session)),
    'GET /tools/ai-comic-studio': forVisitors(services, (_person, _ask, session) => studio(true, session)),
    'GET /manga-dashboard.php': forVisitors(services, (person, _ask, session) =>
      studioPage('My comics', shelf(own.of(person)), session, MANGA_SHEET),
    ),
    'GET /manga-gallery.php': forVisitors(services, (_person, _ask, session) =>
      studioPage('Gallery', GALLERY, session, MANGA_SHEET),
    ),
    'GET /manga-share.php'({ url }) {
      // The token alone opens this page: no `forVisitors`, so no sign-in. Without a token in the
      // address `get` gives null, and `sharedAs` matches nothing for null or an empty string;
      // otherwise a comic that has no link could be found by having no token either.
      const comic = own.sharedAs(url.searchParams.get('token'))
      if (!comic) return { ...page('Not shared', '<h1>This comic is not shared.</h1>'), status: 404 }
      // A comic that was added but never drawn has no `sheets`, so the page shows its title and no
      // pictures. `n` counts from 0, and the first sheet is called Page 1.
      const sheets = own.drawn(comic).sheets?.map((sheet, n) => `<img src="${sheet}" alt="Page ${n + 1}">`) ?? []
      return page(comic.title, `<main class="xm-reader"><h1>${titleOf(comic)}</h1>${sheets.join('')}</main>`, {
        head: MANGA_SHEET,
      })
    },
    'GET /support.php': forVisitors(services, (_person, _ask, session) =>
      studioPage(
        'Support',
        SUPPORT,
        session,
        `${MANGA_SHEET}<script defer src="/assets/js/manga-support.js"></script>`,
      ),
    ),
    // Like every call, it stays in `asked`.
    'POST /api/support-contact.php': pageCalls(services, { send: () => done() }),
  }
}
