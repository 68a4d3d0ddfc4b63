// How every road begins on a new profile: signing in, the first run, and the AI arriving.

import { ADA, type Person } from '../../stand-ins/site/people.ts'
import type { WholeSuite } from '../person.ts'
import { handsOn, LONG, type Walk } from './walk.ts'

/** The options of a suite that nobody has used yet. */
export const NEW_PROFILE = { prefs: { onboarded: false, step: 'account' } }

export async function signIn({ shell }: WholeSuite, { email, password }: Person) {
  const { box, press } = handsOn(shell)
  await box('Email').fill(email)
  await box('Password').fill(password)
  await press('Sign in')
}

/** On a screen that offers the ways to the AI. */
export async function download({ shell }: WholeSuite, model: string) {
  const here = shell.getByRole('radio', { name: /^On this computer/ })
  const row = shell.getByRole('group', { name: model, exact: true })
  await here.or(row).first().waitFor()
  if (await here.count()) await here.click()
  for (const fold of await handsOn(shell)
    .button(/^Show the \d+ too large/)
    .all())
    await fold.click()
  await row.getByRole('button', { name: 'Download', exact: true }).click()
  await row.getByText('In use').waitFor(LONG)
}

export async function arrive({ suite, look }: Walk, purpose: string, ...models: string[]) {
  const { button, press } = handsOn(suite.shell)
  await button('Sign in').waitFor()
  await look('sign-in')
  await signIn(suite, ADA)
  await button(new RegExp(`^${purpose}`)).waitFor()
  await look('first-run')
  await press(new RegExp(`^${purpose}`))
  for (const model of models) await download(suite, model)
  await look('first-run-ai')
  await press('Continue')
}

export async function goHome({ shell }: WholeSuite, workspace: 'Write' | 'Manga' | 'Audio') {
  await shell.getByRole('tab', { name: workspace, exact: true }).click()
  await handsOn(shell).press('Home')
  await shell.getByRole('region', { name: 'Home' }).waitFor()
}

/** From the card at the sidebar's foot, which speaks of the AI that the place in front needs. */
export async function setUpAi(suite: WholeSuite, place: 'Book covers' | 'Audio', model: string) {
  const { shell } = suite
  if (place === 'Audio') await goHome(suite, place)
  else await handsOn(shell).press(place)
  await handsOn(shell).press(/^Set up the AI/)
  await download(suite, model)
  await shell.getByRole('dialog').getByRole('button', { name: 'Close', exact: true }).click()
}
