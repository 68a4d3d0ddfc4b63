// A made-up story site that answers from a table, for whoever reads pages.

import type { PageFetch } from './fetch.ts'

export const SITE = 'https://www.lanternnovels.example'

/** Story paragraphs that differ from chapter to chapter; about 90 characters each. */
export const prose = (chapter: number | string, paragraphs = 8) =>
  Array.from(
    { length: paragraphs },
    (_, n) =>
      `<p>In chapter ${chapter} the lamp burned on, and line ${n + 1} of it was told to nobody but the sea.</p>`,
  ).join('\n')

export interface ChapterPage {
  title?: string
  next?: string
  body?: string
}

export const chapterPage = (
  n: number,
  { title = `The Iron Lantern - Chapter ${n} - The Crossing ${n}`, next, body }: ChapterPage = {},
) => `<!doctype html><html><head><title>${title}</title></head><body><nav><a href="/">Home</a></nav>
  <div class="chapter-content">${body ?? prose(n)}</div>
  ${next ? `<a href="${next}">Next Chapter</a>` : ''}</body></html>`

type Answer = string | Response | (() => string | Response)

/** Answers paths of `SITE`, or whole addresses; whatever is missing is not found. */
export function siteOf(pages: Record<string, Answer>) {
  const asked: string[] = []
  const fetch: PageFetch = async address => {
    const path = address.startsWith(SITE) ? address.slice(SITE.length) : address
    asked.push(path)
    const answer = pages[path]
    const given = typeof answer === 'function' ? answer() : answer
    if (given instanceof Response) return given.clone()
    return new Response(given ?? 'Nothing here', {
      status: given === undefined ? 404 : 200,
      headers: { 'content-type': 'text/html; charset=utf-8' },
    })
  }
  return { fetch, asked }
}
