import { createContext, runInContext } from 'node:vm'
import { parseHTML } from 'linkedom'
import type { FetchOptions } from '../../src/desktop/types.ts'
import type { TestDesktop } from '../desktop.ts'
import type { TestPage } from './pages.ts'

/**
 * Lets the pages of a recording desktop really load addresses of this computer and run the suite's scripts in them.
 * The pages' own scripts don't run and nothing is laid out.
 */
export function browse(desktop: TestDesktop) {
  const documents = new WeakMap<TestPage, Document>()

  desktop.answers.load = async (page, address, options) => {
    let url = address
    for (let hop = 0; hop < 10; hop++) {
      const post = hop === 0 && options?.post ? { method: 'POST', body: options.post } : {}
      const answer = await page.partition.fetch(url, { headers: options?.headers, ...post, redirect: 'manual' })
      const next = answer.headers.get('location')
      if (!next) {
        const { document } = parseHTML(await answer.text())
        documents.set(page, document)
        page.state.title = document.title
        return url
      }
      url = new URL(next, url).href
      if (page.ask('will-redirect', url)) throw new DOMException('The redirect was called off.', 'AbortError')
    }
    throw new Error('Too many redirects.')
  }

  desktop.answers.runScript = async (page, text) => {
    const address = page.address()
    const document = documents.get(page)
    const location = new URL(address)
    const fetch = (path: string, options?: FetchOptions) => page.partition.fetch(new URL(path, address).href, options)
    const value: unknown = await runInContext(text, createContext({ document, location, fetch, URL }))
    return value === undefined ? undefined : JSON.parse(JSON.stringify(value))
  }
}
