// What the top bar calls the studio site's pages. Some carry search-engine titles or names of their own, so they
// are named as the sidebar and Home name them; any other page, a book's above all, keeps its title, less the
// site's and the suite's names.

const NAMES: Record<string, readonly (readonly [RegExp, string])[]> = {
  manga: [
    [/^\/tools\/ai-(manga-generator|comic-studio)\/?$/i, 'Studio'],
    [/^\/manga-dashboard(\.php)?\/?$/i, 'My comics'],
    [/^\/manga-gallery(\.php)?\/?$/i, 'Gallery'],
  ],
  write: [
    [/^\/dashboard\/projects\.php$/i, 'My books'],
    [/^\/dashboard\/import\.php$/i, 'Import a manuscript'],
    [/^\/dashboard\/import-translate\.php$/i, 'Translate a book'],
    [/^\/dashboard\/story-wizard\.php$/i, 'Guided set-up'],
    [/^\/dashboard\/(start|new-book)\.php$/i, 'New book'],
    [/^\/dashboard\/exports\.php$/i, 'Exports'],
    [/^\/dashboard\/account\.php$/i, 'Account'],
  ],
}

const SITE_NAME = /[|·–—-]\s*(?:Xandrel ?Text|Xandrel Manga|Xandrel Audio|Quillane Forge)/i
const WORKSPACE_NAME = /\s[|·–—]\s+Write$/i

function own(ws: string, pathname: string) {
  const names = Object.hasOwn(NAMES, ws) ? NAMES[ws]! : []
  return names.find(([path]) => path.test(pathname))?.[1] ?? ''
}

function clean(title: unknown) {
  const text = String(title ?? '')
  const at = text.search(SITE_NAME)
  return (at < 0 ? text : text.slice(0, at)).trim().replace(WORKSPACE_NAME, '').trim()
}

const name = (ws: string, pathname: string, title: unknown) => own(ws, pathname) || clean(title)

export const QFStudioTitles = { own, clean, name }
