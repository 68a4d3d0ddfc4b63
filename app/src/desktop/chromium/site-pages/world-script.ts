import { ownFile } from '../../../common/places.ts'
import type { Setup } from '../bridge/messages.ts'
import { scriptText } from '../scripts.ts'

/** Runs beside the page's own scripts. */
export const pageScript = () => scriptText(ownFile('desktop/chromium/bridge/page.bridge.js'))

/** Runs in the suite's own world: what makes the global `desktop`, and after it the page's bridge. */
export function worldScript(setup: Setup, bridgeFile: string | undefined) {
  const runtime = scriptText(ownFile('desktop/chromium/bridge/world.bridge.js'))
  const start = `var desktopSetup = ${JSON.stringify(setup)};\n${runtime}`
  if (!bridgeFile) return start
  return `${start}\nif (window === window.top) try {\n${scriptText(bridgeFile)}\n} catch (error) { desktopFailed(error) }`
}
