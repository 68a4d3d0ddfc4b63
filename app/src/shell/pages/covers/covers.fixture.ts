// The cover screens in a browser, over the real cover maker of the main process; the test plays the two models.

import type { Locator } from 'playwright-core'
import type { Answers, ShellPage } from '../../../../test/shell-page.ts'
import { plainPicture, type TestCovers } from '../../../main/covers/covers.fixture.ts'
import { coverStore } from '../../../main/covers/store.ts'
import type { CoverDoc, CoverSeed } from '../../../main/covers/types.ts'
import type { AnyDesign } from '../../covers/classic/index.ts'
import { type Design, QFTitleArt } from '../../covers/title-art/index.ts'
import type { Forge } from '../../lib.ts'

declare const QF: Forge

export const WORDS = { title: 'Glass Tower Falls', author: 'Ada Vane', genre: 'thriller' }

/** A cover on disk with one artwork for each colour, the last in use. */
export async function storedCover(
  main: TestCovers,
  { design = QFTitleArt.newDesign({ look: 'clean' }), ...seed }: CoverSeed & { design?: AnyDesign | null } = {},
  colours = ['#27406e'],
) {
  const store = coverStore(main.root, () => {})
  const { id } = store.create({ ...WORDS, ...seed })
  const facts = { w: 300, h: 200, prompt: '', seed: -1, model: '', own: true }
  for (const colour of colours) store.addArtwork(id, await plainPicture(300, 200, colour).png().toBuffer(), facts)
  return store.write({ ...store.existing(id), design, designs: design ? [design] : [] })
}

/** Its requests, looked up at each call: a test may put a failing one in the place of any. */
export function answersOf({ ctx }: TestCovers): Answers {
  async function answer(name: string, ...args: unknown[]) {
    const made = await Reflect.get(ctx.api, name)(...args)
    // The suite's channel carries a buffer as bytes; the test's doesn't.
    return Buffer.isBuffer(made) ? new Uint8Array(made) : made
  }
  return Object.fromEntries(Object.keys(ctx.api).map(name => [name, answer.bind(null, name)]))
}

export function coverScreens(main: TestCovers, { page, send }: ShellPage) {
  main.listeners.push(event => void send('covers', event).catch(() => {}))
  const words = (name: string | RegExp) => page.getByRole('group', { name: 'The words on the cover' }).getByLabel(name)

  return {
    /** The button over one group of words. */
    words,
    go: (route: Parameters<Forge['go']>[0]) => page.evaluate(route => QF.go(route), route),
    async edit({ id, design }: Pick<CoverDoc, 'id' | 'design'>) {
      await page.evaluate(id => QF.go({ page: 'cover', id }), id)
      await (design ? words(/^Title/).first() : page.getByRole('img', { name: 'The cover' })).waitFor()
    },
    /** The project on disk, after the page has saved as it does when it is closed. */
    async saved(id: string) {
      await page.evaluate(() => {
        dispatchEvent(new Event('pagehide'))
        return QF.call('covers.state')
      })
      const doc = main.read(id)
      return { ...doc, vector: doc.design as Design }
    },
    /** From the middle of something, by so many pixels; `midway` runs before the pointer is let go. */
    async drag(from: Locator, dx: number, dy: number, midway?: () => Promise<unknown>) {
      const { x, y, width, height } = (await from.boundingBox())!
      await page.mouse.move(x + width / 2, y + height / 2)
      await page.mouse.down()
      await page.mouse.move(x + width / 2 + dx, y + height / 2 + dy, { steps: 4 })
      await midway?.()
      await page.mouse.up()
    },
    /** The colour of the cover on the screen at shares of its width and height, as "r,g,b". */
    colourAt: (x: number, y: number) =>
      page.locator('.cover-sheet > canvas').evaluate(
        (canvas: HTMLCanvasElement, [x, y]) =>
          canvas
            .getContext('2d')!
            .getImageData(x * canvas.width, y * canvas.height, 1, 1)
            .data.slice(0, 3)
            .join(),
        [x, y],
      ),
  }
}
