// The five roads through the whole suite are plain functions of a walk, so that one text serves the tests, the README's
// pictures, the bench of memory, and the command that kills the suite on the way.

import { inspect } from 'node:util'
import type { FrameLocator } from 'playwright-core'
import { sleep } from '../../src/common/time.ts'
import type { WholeSuite } from '../person.ts'

/** Throws unless the suite, as it runs now, still has the thing. */
export type Proof = (suite: WholeSuite) => Promise<unknown>

export interface Walk {
  suite: WholeSuite
  /** 1 the first time on this profile: what is made gets a name of its own each time. */
  turn: number
  /** The road stands on a screen that is worth a look. */
  look(name: string): Promise<void>
  /** The suite has said that this is saved. */
  saved(what: string, proof: Proof): void
}

export const walkOn = (suite: WholeSuite, given: Partial<Walk> = {}): Walk => ({
  suite,
  turn: 1,
  look: async () => {},
  saved() {},
  ...given,
})

export const titled = ({ turn }: Walk, title: string) => (turn === 1 ? title : `${title} ${turn}`)

/** For what is recorded, drawn or typeset on a busy machine. */
export const LONG = { timeout: 120_000 }

export function handsOn(page: FrameLocator) {
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const box = (name: string | RegExp) => page.getByRole('textbox', { name, exact: true })
  return {
    button,
    box,
    press: (name: string | RegExp) => button(name).first().click(),
    sees: (words: string | RegExp, options?: typeof LONG) =>
      page.getByText(words).filter({ visible: true }).first().waitFor(options),
  }
}

/** Answers the first value that is there; fails with what was seen last. */
export async function until<Value>(what: string, look: () => Value | Promise<Value>, patience = 30_000) {
  let seen: unknown
  for (const end = Date.now() + patience; Date.now() < end; await sleep(100)) {
    const found = await look()
    if (found) return found
    seen = found
  }
  throw new Error(`Never came: ${what} (last seen: ${inspect(seen)})`)
}
