import { readFileSync } from 'node:fs'
import type { App } from '../../desktop/types.ts'

/** What a test says in place of the person: the first of the switches that is set, and none in a packaged copy. */
export const qaSwitch = (app: Pick<App, 'isPackaged'>, ...names: string[]) =>
  (!app.isPackaged && names.map(name => process.env[name]).find(Boolean)) || ''

/** A switch that names a path. A value ending in .pick names a file that holds it, so it can change while the suite runs. */
export function qaPath(app: Pick<App, 'isPackaged'>, ...names: string[]) {
  const value = qaSwitch(app, ...names)
  if (!value.endsWith('.pick')) return value
  try {
    return readFileSync(value, 'utf8').trim()
  } catch {
    return ''
  }
}
