import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, expect } from 'vitest'
import { type SuiteOptions, wholeSuite } from '../person.ts'
import { barriers, quitAndReckon } from './faults.ts'
import { type Proof, walkOn } from './walk.ts'

/** Only how long a very busy machine may take. */
export const ROAD = { timeout: 400_000 }

/** Every screen on the way is tried by axe. */
export async function testedWalk(options: SuiteOptions) {
  const suite = await wholeSuite(options)
  const proofs: Proof[] = []
  const walk = walkOn(suite, {
    look: async name => expect.soft(await barriers(suite), name).toEqual([]),
    saved: (_what, proof) => void proofs.push(proof),
  })
  return {
    ...walk,
    /** Nothing went wrong on the way, and all that was saved is there after a new start. */
    async finish() {
      expect(await quitAndReckon(suite)).toEqual([])
      await suite.restart()
      for (const proof of proofs) await proof(suite)
    },
  }
}

export async function walkForThisFile(options: SuiteOptions) {
  const walk = await testedWalk(options)
  afterEach(async ({ task }) => {
    if (task.result?.state !== 'fail') return
    const picture = join(tmpdir(), `road-${task.id}.png`)
    await walk.suite.screenshot(picture)
    console.log(`The window as the road left it: ${picture}\n${walk.suite.log()}`)
  })
  afterAll(() => walk.suite.end())
  return walk
}
