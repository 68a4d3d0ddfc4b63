// In the built suite: what the hooks add to a request that they let pass (to stay under 2 ms), and how long the main
// thread stands while a manga file of 150 MB opens (under 100 ms).

import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { wholeSuite } from '../../../test/person.ts'
import { sleep } from '../../common/time.ts'

const suite = await wholeSuite({ signedIn: true, prefs: { routes: { manga: 'local' } } })
const inStudio = (script: string) => suite.inMain((ctx, text) => ctx.views.manga!.page.runScript(text), script)

try {
  await suite.ask('nav.open', 'manga', { page: 'studio' })
  while (await suite.inMain(ctx => ctx.views.manga!.page.isLoading())) await sleep(100)

  const field = (head: string) => `--b\r\nContent-Disposition: form-data; ${head}\r\n\r\n`
  const panels = Array.from({ length: 3_000 }, (_, id) => ({ id, action: 'running', words: 'A few "words" to say.' }))
  const DRAW = '/api/public-tool-manga.php'
  const REQUESTS: Record<string, [path: string, before: string, bytes: number, after: string]> = {
    'a panel’s prompt': [DRAW, JSON.stringify({ action: 'local_prompt', panel: panels[0] }), 0, ''],
    '200 KB of JSON, the action last': [DRAW, JSON.stringify({ panels, action: 'complete_project' }), 0, ''],
    'a picture of 10 MB, the action last': [
      DRAW,
      field('name="file"; filename="a.png"'),
      10e6,
      `\r\n${field('name="action"')}adopt_media\r\n--b--\r\n`,
    ],
    'a save of 10 MB': ['/api/manga-project.php', '', 10e6, ''],
  }
  for (const [name, request] of Object.entries(REQUESTS)) {
    const ms = await suite.inMain((ctx, [path, before, bytes, after]) => {
      const content = Buffer.alloc(bytes).map(() => Math.random() * 256)
      const body = Buffer.concat([Buffer.from(before), content, Buffer.from(after)])
      const pageId = ctx.views.manga!.page.id
      const details = { address: ctx.siteUrl(path), method: 'POST', isMainFrame: false, pageId, referrer: '', body }
      const times = Array.from({ length: 101 }, () => {
        const start = performance.now()
        if (ctx.manga.session.beforeRequest(details) !== true) throw new Error('The request was refused.')
        ctx.manga.session.beforeSendHeaders({ ...details, headers: {} })
        return performance.now() - start
      })
      return times.sort((a, b) => a - b)[50]
    }, request)
    console.log(`hooks on ${name}: ${ms.toFixed(2)} ms (limit 2)`)
  }

  const file = join(suite.folder, 'large.xmanga')
  writeFileSync(file, randomBytes(150 * 2 ** 20))
  await inStudio('window.arrived = new Promise(take => xtDesktop.onOpenFile(({ bytes }) => take(bytes.length))), 0')
  const { size, ms, longest } = await suite.inMain(async (ctx, path) => {
    const start = performance.now()
    let last = start
    let longest = 0
    const beat = setInterval(() => {
      longest = Math.max(longest, performance.now() - last)
      last = performance.now()
    }, 1)
    ctx.manga.openFile(path)
    const size = await ctx.views.manga!.page.runScript('window.arrived')
    clearInterval(beat)
    return { size, ms: performance.now() - start, longest }
  }, file)
  console.log(
    `a file of ${size} bytes: at the page in ${ms.toFixed(0)} ms, longest stand ${longest.toFixed(0)} ms (limit 100)`,
  )
} finally {
  await suite.end()
}
