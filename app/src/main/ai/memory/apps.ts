// Which apps use the most memory, and asking one of them to quit or to come to the front. Nothing is ever forced.

import { sleep } from '../../../common/time.ts'
import type { App } from '../../../desktop/types.ts'
import type { QuitResult } from '../../../local-ai/memory-page/memory-state.ts'
import { runTool } from '../../../local-ai/run-tool.ts'
import { MIB } from '../../../local-ai/units.ts'
import type { AppSystem } from './app-groups.ts'
import { linuxApps } from './apps-linux.ts'
import { macApps } from './apps-mac.ts'
import { windowsApps } from './apps-windows.ts'

const LOOKS = 16
const LOOK_MS = 500

export function appSystem({ platform, isMacStore }: Pick<App, 'platform' | 'isMacStore'>) {
  if (platform === 'darwin') return macApps(runTool, { isMacStore })
  return platform === 'win32' ? windowsApps(runTool) : linuxApps()
}

/** `selfPids`: the suite's pages, helpers and engines at that moment. */
export function appLister(system: AppSystem, selfPids: () => readonly number[]) {
  const everything = () => system.list(new Set([process.pid, ...selfPids()].filter(pid => pid > 1)))

  /** Afresh each time: process ids change. */
  const findApp = async (id: string) => (await everything()).apps.find(app => app.id === id)

  return {
    /** The biggest first. Apps left off for their size count nowhere. */
    async list({ minBytes = 150 * MIB, limit = 12 } = {}) {
      const { apps, otherBytes } = await everything()
      const large = apps.filter(app => app.bytes >= minBytes).sort((a, b) => b.bytes - a.bytes)
      return { apps: large.slice(0, limit), otherBytes }
    },

    async quitApp(id: string): Promise<QuitResult> {
      const app = await findApp(id)
      if (!app) return { ok: true, gone: true }
      if (!app.canQuit) return { ok: false, message: `${app.name} can only be closed from its own window.` }
      const refused = await system.askToQuit(app)
      if (refused) return refused
      for (let look = 0; look < LOOKS; look++) {
        await sleep(LOOK_MS)
        if (!(await findApp(id))) return { ok: true, gone: true }
      }
      const message = `${app.name} has not quit yet. It may be asking about unsaved work: switch to it to answer.`
      return { ok: true, gone: false, message }
    },

    async showApp(id: string) {
      const app = await findApp(id)
      return !!app && system.show(app)
    },
  }
}

export type AppLister = ReturnType<typeof appLister>
