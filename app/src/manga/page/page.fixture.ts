// The bridge in a real browser, over the pages of the local site. The page writes down what goes to the main process,
// and the test gives the answers.

import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { ADA } from '../../../stand-ins/site/people.ts'
import { startServices } from '../../../stand-ins/site/services.ts'
import { launchBrowser } from '../../../test/browser.ts'
import type { Boot } from '../host/channels.ts'
import { ownSheet, shipped } from '../host/shipped.ts'

const here = (name: string) => fileURLToPath(new URL(name, import.meta.url))

export const STUDIO = '/tools/ai-manga-generator'

export async function bundled(name: string) {
  const { outputFiles } = await build({
    entryPoints: [here(name)],
    bundle: true,
    write: false,
    loader: { '.jpg': 'dataurl' },
  })
  return outputFiles[0].text
}

interface Outside {
  sent: { channel: string; args: unknown[]; answer?: (value: unknown) => void }[]
  listeners: Set<[channel: string, listener: (payload: unknown) => void]>
}
declare const outside: Outside

function pretendDesktop({ args, start, bridge }: { args: string[]; start: object; bridge: string }) {
  const { sent, listeners }: Outside = { sent: [], listeners: new Set() }
  Object.assign(window, { outside: { sent, listeners } })
  new Function('desktop', bridge)({
    args,
    start,
    expose: (name: string, members: object) => Object.assign(window, { [name]: members }),
    send: (channel: string, ...args: unknown[]) => sent.push({ channel, args }),
    request: (channel: string, ...args: unknown[]) =>
      new Promise(answer =>
        channel === 'xm:lai-state' ? answer({ route: 'local' }) : sent.push({ channel, args, answer }),
      ),
    on(...entry: [string, (payload: unknown) => void]) {
      listeners.add(entry)
      return () => listeners.delete(entry)
    },
  })
}

export async function mangaPages() {
  const [services, browser, bridge] = await Promise.all([startServices(), launchBrowser(), bundled('bridge.ts')])

  /** `before` runs ahead of the bridge. The page's clock is the test's to wind on. */
  async function open(
    path: string,
    boot: Partial<Boot> = {},
    { before = '', site = services.site, system = 'linux' } = {},
  ) {
    const context = await browser.newContext({ ignoreHTTPSErrors: true, viewport: { width: 1040, height: 750 } })
    const start = { css: shipped('shell.css'), own: ownSheet(), ...boot }
    const args = [`--xt-site=${site}`, '--xt-version=1.1.28', `--xt-platform=${system}`]
    const [name, value] = services.people.openSession(ADA).split(';')[0].split('=')
    await context.addCookies([
      { name, value, url: services.site },
      { name: 'xt_theme', value: boot.dark === false ? 'light' : 'dark', url: services.site },
    ])
    await context.clock.install()
    await context.addInitScript(`globalThis.__name = made => made; ${before};
      (${pretendDesktop})(${JSON.stringify({ args, start, bridge })})`)
    const page = await context.newPage()
    await page.goto(services.site + path)
    if (path === STUDIO) await page.waitForFunction('window.DUZavovUrorezBooted')
    return {
      page,
      button: (name: string) => page.getByRole('button', { name, exact: true }),
      /** The arguments of each message on a channel. */
      sent: (channel: string) =>
        page.evaluate(name => outside.sent.filter(({ channel }) => channel === name).map(({ args }) => args), channel),
      /** Answers a channel's request by its place among them; the newest when left out. */
      answer: (channel: string, value: unknown, at = -1) =>
        page.evaluate(
          ([name, value, at]) => outside.sent.filter(({ channel }) => channel === name).at(at)!.answer!(value),
          [channel, value, at] as const,
        ),
      tell: (channel: string, payload?: unknown) =>
        page.evaluate(
          ([name, payload]) => {
            for (const [channel, listener] of outside.listeners) if (channel === name) listener(payload)
          },
          [channel, payload] as const,
        ),
      /** Markup that the site's own scripts might add. */
      add: (markup: string, into = 'body') =>
        page.locator(into).evaluate((element, markup) => element.insertAdjacentHTML('beforeend', markup), markup),
      /** From here on, time passes only by `page.clock.runFor`. */
      stopClock: async () => page.clock.pauseAt((await page.evaluate(() => Date.now())) + 60_000),
    }
  }

  async function closePages() {
    await Promise.all(browser.contexts().map(context => context.close()))
  }

  async function close() {
    await browser.close()
    await services.close()
  }

  return { services, open, closePages, close }
}
