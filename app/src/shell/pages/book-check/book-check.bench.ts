// The book check in the built suite: a rule run over 150,000 words, and a verdict among 3,000 findings.

import { shelf } from '../../../../stand-ins/site/books.ts'
import { ADA } from '../../../../stand-ins/site/people.ts'
import { stopWatchingNetwork } from '../../../../test/browser.ts'
import { wholeSuite } from '../../../../test/person.ts'
import { sleep } from '../../../common/time.ts'
import { madeUpBook } from '../../../main/book-rules/made-up-book.fixture.ts'
import type { Forge } from '../../lib.ts'

declare const QF: Forge

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]
const tell = (what: string, ms: number, limit: number) => console.log(`${what}: ${Math.round(ms)} ms (limit ${limit})`)

const suite = await wholeSuite({ signedIn: true, models: true })
const own = shelf(suite.services)
const book = own.add(ADA.id, { title: 'A long book', summary: 'A river story.' })
for (const { title, text } of madeUpBook(50, 3000)) own.addChapter(book, title, text)
const id = String(book.id)

const shell = await suite.frame('shell')
await stopWatchingNetwork(suite.window)

/** In the main process: ends the watch and tells what it saw. */
type Watched = { endWatch(): { took: number; stood: number } }

/** From the last answer of the Write page to the state in the window, and the longest that the main thread stood. */
async function timedRun() {
  await suite.inMain(ctx => {
    const { page } = ctx.siteView('write')
    const { runScript } = page
    let read = 0
    let tick = 0
    let stood = 0
    page.runScript = async text => {
      const answer = await runScript(text)
      read = tick = performance.now()
      stood = 0
      return answer
    }
    const watch = setInterval(() => {
      stood = Math.max(stood, performance.now() - tick)
      tick = performance.now()
    }, 1)
    Object.assign(globalThis, {
      endWatch() {
        clearInterval(watch)
        page.runScript = runScript
        return { took: performance.now() - read, stood }
      },
    } satisfies Watched)
  })
  const sizes = await shell.evaluate(async bookId => {
    const state = await QF.call('bookcheck.run', bookId)
    if (!state.ok) throw new Error(state.error)
    return { words: state.words, findings: state.findings.length }
  }, id)
  return { ...sizes, ...(await suite.inMain(() => (globalThis as unknown as Watched).endWatch())) }
}

const first = await timedRun()
const again = [await timedRun(), await timedRun(), await timedRun()]
console.log(`words: ${first.words} words\nfindings: ${first.findings} findings`)
tell('first rule run, once the chapters are read', first.took, 2000)
tell('later rule runs', median(again.map(({ took }) => took)), 2000)
tell('longest that the main thread stood in a run', Math.max(...[first, ...again].map(({ stood }) => stood)), 50)

await shell.evaluate(bookId => QF.checkBook({ id: bookId, title: 'A long book' }), id)
await suite.shell.getByRole('button', { name: 'Leave it' }).first().waitFor()
const verdicts: number[] = []
for (let round = 0; round < 9; round++) {
  const took = await shell.evaluate(async () => {
    const row = document.querySelector('.finding')!
    const frame = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
    const from = performance.now()
    row.querySelector<HTMLElement>('.btn:last-child')!.click()
    do await frame()
    while (row.isConnected)
    return performance.now() - from
  })
  verdicts.push(took)
  await sleep(400)
}
tell('a verdict, from the press to its picture', median(verdicts), 100)
await suite.end()
