import { defineConfig } from 'vitest/config'
import type { Reporter } from 'vitest/node'

/** Closes a run with the counts on a line of their own, for whoever reads the output by machine. */
const counts: Reporter = {
  onTestRunEnd(modules) {
    let passed = 0
    let failed = 0
    for (const module of modules) {
      for (const test of module.children.allTests()) {
        const state = test.result().state
        if (state === 'passed') passed++
        if (state === 'failed') failed++
      }
    }
    console.log(`\n${passed} passed, ${failed} failed`)
  },
}

export default defineConfig({
  test: {
    include: ['app/**/*.test.ts', 'tools/**/*.test.ts'],
    exclude: ['app/out/**', 'node_modules/**'],
    testTimeout: 30_000,
    hookTimeout: 60_000,
    // Pages, sound and engines run for real: on a machine that stalls, one may miss its moment.
    retry: process.env.CI ? 2 : 0,
    expect: { poll: { timeout: 20_000 } },
    reporters: ['default', counts],
  },
})
