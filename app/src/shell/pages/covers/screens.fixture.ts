import { onTestFinished, vi } from 'vitest'
import type { ShellOptions } from '../../../../test/shell-page.ts'
import { testCovers } from '../../../main/covers/covers.fixture.ts'
import { screens } from '../screens.fixture.ts'
import { answersOf, coverScreens } from './covers.fixture.ts'

/** One browser for a file of tests. Answers a function that opens the shell for one; there are no models unless it says so. */
export function coverPages() {
  // Lettering is painted without a graphics card, and the panels have many controls to check for barriers.
  vi.setConfig({ testTimeout: 90_000 })
  const open = screens()
  return async ({ painter = false, writer = false } = {}, options?: ShellOptions) => {
    const main = testCovers({ painter, writer })
    onTestFinished(main.end)
    const shell = await open(answersOf(main), options)
    const failures: Error[] = []
    shell.page.on('pageerror', error => failures.push(error))
    onTestFinished(() => {
      if (failures.length) throw failures[0]
    })
    return { ...shell, ...coverScreens(main, shell), main }
  }
}
