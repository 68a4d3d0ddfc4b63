// What the suite costs when it is left alone after a day's work: the five roads, a rest, the five roads again, a rest.
// All of it counts: the main process, its programs, and the browser that shows the window.

import { goHome } from '../../test/whole/arrive.ts'
import { ROADS, readySuite } from '../../test/whole/roads.ts'
import { walkOn } from '../../test/whole/walk.ts'
import { sleep } from '../common/time.ts'
import { withChildren } from '../desktop/chromium/app.ts'
import { coreSeconds, megabytes, say } from '../desktop/chromium/processes.fixture.ts'

const SETTLE_MS = 40_000
const WATCH_MS = 30_000

const suite = await readySuite()
const everything = () => withChildren([process.pid]).slice(1)

async function dayAndRest(turn: number) {
  for (const road of Object.values(ROADS)) await road(walkOn(suite, { turn }))
  await goHome(suite, 'Write')
  await sleep(SETTLE_MS)
  const processes = everything()
  const before = coreSeconds(processes)
  await sleep(WATCH_MS)
  const share = ((coreSeconds(processes) - before) / (WATCH_MS / 1000)) * 100
  const memory = megabytes(everything())
  say(`At rest after turn ${turn} (under 1)`, share, '% of a core')
  say(`Memory after turn ${turn}`, memory, 'MB')
  say('  of which the main process', megabytes([suite.program().pid]), 'MB')
  return memory
}

try {
  const first = await dayAndRest(1)
  say('Memory after the second turn to the first (at most 1.1)', (await dayAndRest(2)) / first, 'times')
} finally {
  await suite.end()
}
