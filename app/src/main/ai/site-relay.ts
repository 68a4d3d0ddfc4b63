// The relay's place in the suite: what it is given, and what follows from what it hears.

import type { LocalAi } from '../../local-ai/service/types.ts'
import type { Context } from '../context.ts'
import { COMPAT } from '../core/config.ts'
import { addHook } from '../hooks.ts'
import type { AccountAiCache } from './account-ai.ts'
import { isRecording } from './narrator.ts'
import { words } from './older-names.ts'
import { Relay } from './relay/relay.ts'
import { sharesProblems } from './reports.ts'
import { fromSite, noteWay, TO_SITE, writeWay } from './ways.ts'
import type { WorkingState } from './working.ts'

const HOUR_MS = 3_600_000
const PAIRINGS_AN_HOUR = 3

/** Made stopped. */
export function siteRelay(ctx: Context, localAi: LocalAi, cache: AccountAiCache, working: WorkingState) {
  const account = ctx.account!
  const { logger } = ctx
  const relay = new Relay({
    api: (path, call) => account.api(path, call),
    localAi,
    appId: ctx.prefs.get('appId'),
    version: COMPAT.write.version,
    build: ctx.BUILD,
    logger,
    gpuBusy: () => isRecording(ctx),
    sharesProblems: () => sharesProblems(ctx),
  })
  relay.route = TO_SITE[writeWay(ctx)]
  localAi.relayBusy = () => relay.current !== null
  localAi.on('art', () => relay.artChanged())
  addHook(ctx, 'onNewPerson', () => relay.forgetPerson())

  let repairs: number[] = []
  async function pairAgain() {
    repairs = repairs.filter(at => Date.now() - at < HOUR_MS)
    if (repairs.length >= PAIRINGS_AN_HOUR) return
    repairs.push(Date.now())
    let signedIn = await account.siteSignedIn()
    if (signedIn === false) {
      // The site alone may have ended it. Where the account is over too, the person is asked to sign in.
      const entered = await account.reenter()
      signedIn = entered.ok ? !entered.need2fa : entered.signedOut ? false : null
    }
    if (signedIn) {
      const paired = await account.ensurePaired(true)
      logger.log('info', 'relay', `The app token was refused: pairing again (${paired ? 'done' : 'failed'}).`)
    } else if (signedIn === false) {
      logger.log('info', 'relay', 'Signed out on the site: the relay stops until the next sign-in.')
      await relay.stop()
    }
  }

  relay.on('unpaired', () => void pairAgain().catch(() => {}))
  relay.on('route', word => {
    noteWay(ctx, fromSite(word))
    cache.outdate()
    ctx.ai.changed()
  })
  relay.on('busy', () => {
    working.show()
    ctx.ai.changed()
  })
  relay.on('memory-stop', ({ message, art }) =>
    ctx.views.write?.page.send('xt:memory-stop', { message: words(message.slice(0, 600)), art }),
  )
  return relay
}
