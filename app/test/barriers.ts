// What axe finds on a page and in its frames. Its own driver for the browser opens one more page for every look, and puts
// all of axe into every frame anew, which takes four times as long.

import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { ElementContext, PartialResult, RunOptions } from 'axe-core'
import type { Frame, Page } from 'playwright-core'

declare const axe: typeof import('axe-core')

const SOURCE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')
const OPTIONS = { resultTypes: ['violations' as const] }

/** One for each frame, in the order in which axe counts them. */
async function partsOf(frame: Frame, context: unknown): Promise<(PartialResult | null)[]> {
  if (!(await frame.evaluate(() => 'axe' in globalThis))) await frame.evaluate(SOURCE)
  const { inside, part } = await frame.evaluate(
    async ([context, options]) => ({
      inside: axe.utils.getFrameContexts(context as ElementContext, options as RunOptions),
      part: await axe.runPartial(context as ElementContext, options as RunOptions),
    }),
    [context, OPTIONS],
  )
  const parts: (PartialResult | null)[] = [part]
  for (const { frameSelector, frameContext } of inside) {
    const element = await frame.evaluateHandle(selector => axe.utils.shadowSelect(selector), frameSelector)
    const child = await element.asElement()?.contentFrame()
    parts.push(...(child ? await partsOf(child, frameContext) : [null]))
  }
  return parts
}

export async function violationsOn(page: Page) {
  const parts: unknown[] = await partsOf(page.mainFrame(), { include: [], exclude: [] })
  const { violations } = await page.evaluate(
    ([parts, options]) => axe.finishRun(parts as PartialResult[], options as RunOptions),
    [parts, OPTIONS],
  )
  return violations
}

/** The serious ones, as "color-contrast: <p>…". */
export const barriersOn = async (page: Page) =>
  (await violationsOn(page))
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))
