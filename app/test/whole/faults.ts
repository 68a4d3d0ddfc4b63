// What no road may leave behind, whatever it was for.

import { readdirSync, readFileSync } from 'node:fs'
import { sleep } from '../../src/common/time.ts'
import { barriersOn } from '../barriers.ts'
import type { WholeSuite } from '../person.ts'

/** What axe finds serious in the window and the own pages that it shows, in the dark and in the light. */
export async function barriers(suite: WholeSuite) {
  const { window } = suite
  const found: string[] = []
  await window.emulateMedia({ reducedMotion: 'reduce' })
  for (const theme of ['dark', 'light']) {
    await suite.setDark(theme === 'dark')
    for (const frame of await window.locator('iframe').filter({ visible: true }).all())
      await frame.contentFrame().locator(`html[data-theme="${theme}"]`).waitFor({ state: 'attached' })
    found.push(...(await barriersOn(window)).map(barrier => `${theme}, ${barrier}`))
  }
  return found
}

export const loggedErrors = (suite: WholeSuite) =>
  suite
    .log()
    .split('\n')
    .filter(line => /^\S+ ERROR /.test(line))

function read(file: string) {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}

/** Known by the profile in their arguments or their environment, so also those whose parent is gone. */
export const programsOf = ({ profile }: WholeSuite) =>
  readdirSync('/proc')
    .filter(pid => /^\d+$/.test(pid) && Number(pid) !== process.pid)
    .map(pid => ({ pid: Number(pid), command: read(`/proc/${pid}/cmdline`).replaceAll('\0', ' ') }))
    .filter(({ pid, command }) => `${command} ${read(`/proc/${pid}/environ`)}`.includes(profile))

/** A program that was told to end needs a moment for it. */
export async function leftPrograms(suite: WholeSuite) {
  for (let tries = 50; tries && programsOf(suite).length; tries--) await sleep(200)
  return programsOf(suite).map(({ command }) => command.slice(0, 200))
}

/** Quits, and answers all that went wrong since the start. */
export async function quitAndReckon(suite: WholeSuite) {
  // A page that is being closed may still ask, and is rightly refused.
  const refused = [...suite.refused]
  const code = await suite.quit()
  return [
    ...(code === 0 ? [] : [`It ended with ${code}.`]),
    ...suite.errors,
    ...refused,
    ...loggedErrors(suite),
    ...(await leftPrograms(suite)).map(command => `Still running: ${command}`),
  ]
}
