// Takes the README's pictures into `docs/`, on the roads that the tests walk. `npm run pictures`.

import { mkdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'
import { sleep } from '../app/src/common/time.ts'
import { audiobookRoad } from '../app/test/whole/audiobook.ts'
import { bookRoad } from '../app/test/whole/book.ts'
import { publishRoad } from '../app/test/whole/publish.ts'
import { readySuite } from '../app/test/whole/roads.ts'
import { walkOn } from '../app/test/whole/walk.ts'

const out = fileURLToPath(new URL('../docs/', import.meta.url))
const WANTED: Record<string, 'light' | 'dark'> = {
  home: 'light',
  listen: 'dark',
  cover: 'dark',
  'publish-files': 'light',
}
/** Small pictures come a moment after their screen. */
const DRAWN_AFTER_MS = 2000

const suite = await readySuite()

async function look(name: string) {
  if (!WANTED[name]) return
  await suite.setDark(WANTED[name] === 'dark')
  await suite.window.mouse.move(0, 0)
  await suite.shell.locator('#toasts:empty').waitFor({ state: 'attached' })
  await sleep(DRAWN_AFTER_MS)
  const { size } = await sharp(await suite.screenshot())
    .webp({ quality: 80, effort: 6 })
    .toFile(`${out}${name}.webp`)
  console.log(`docs/${name}.webp: ${Math.round(size / 1000)} kB`)
}

try {
  mkdirSync(out, { recursive: true })
  const walk = walkOn(suite, { look })
  await audiobookRoad(walk)
  await publishRoad(walk, await bookRoad(walk))
} finally {
  await suite.end()
}
