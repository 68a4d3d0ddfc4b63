// `npm test` has built the suite already: workers start from there, as a person's do, and not by way of their sources,
// which takes each of them half a second.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { vi } from 'vitest'

vi.mock('../src/common/places.ts', async original => {
  const places = await original<typeof import('../src/common/places.ts')>()
  return {
    ...places,
    workerScript(name: string) {
      const file = join(process.env.QF_TESTS_BUILD!, name.replaceAll('/', '-').replace(/\.ts$/, '.js'))
      // What only tests run is never built.
      return existsSync(file) ? { file, execArgv: [] } : places.workerScript(name)
    },
  }
})
