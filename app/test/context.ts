import { fileURLToPath } from 'node:url'
import { createContext } from '../src/main/context.ts'
import * as config from '../src/main/core/config.ts'
import * as logger from '../src/main/core/logger.ts'
import { Prefs } from '../src/main/core/prefs.ts'
import { Secrets } from '../src/main/core/secrets.ts'
import { testDesktop } from './desktop.ts'

/**
 * A context as start-up makes it, over the recording desktop and a profile folder of its own. What `config` says of
 * the services' addresses is read from the environment when it is first loaded.
 */
export function testContext(desktop = testDesktop()) {
  const { app } = desktop
  const USER_DATA = app.getPath('userData')
  const agent = (ws: string) => config.userAgent(app.userAgent(), app.version, ws, app.platform)
  const opened: string[] = []
  const ctx = createContext({
    VERSION: app.version,
    BUILD: config.build(app.platform),
    SRC: fileURLToPath(new URL('../src', import.meta.url)),
    USER_DATA,
    UA: { shell: agent('shell'), write: agent('write'), manga: agent('manga'), audio: agent('audio') },
    app,
    desktop,
    prefs: new Prefs(USER_DATA),
    secrets: new Secrets(USER_DATA, desktop.crypto, logger),
    openExternal: address => {
      opened.push(String(address))
      return true
    },
  })
  // What most modules call of their neighbours, for a test that loads one alone; the real modules replace these.
  ctx.libraryChanged = () => {}
  ctx.siteWcs = () => []
  const shell = desktop.createView({})
  ctx.views.shell = shell
  return {
    ctx,
    desktop,
    /** What the shell page was told, as [channel, payload]. */
    events: () => shell.page.sent.map(({ args: [message] }) => Object.values(message as object)),
    /** Addresses that went to the system's browser. */
    opened,
  }
}
