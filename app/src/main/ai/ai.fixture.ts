// AI set-up on the recording desktop, with the real Local AI, the stand-in engines and the local site. Import it before
// any file of the suite, which read their addresses once.

import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, expect, onTestFinished, vi } from 'vitest'
import { modelFile, pathOf } from '../../../stand-ins/models.ts'
import { aiChoices } from '../../../stand-ins/site/ai.ts'
import { ADA } from '../../../stand-ins/site/people.ts'
import { aiQueue } from '../../../stand-ins/site/relay.ts'
import { startWorld, WRITER } from '../../../stand-ins/world.ts'
import { browse } from '../../../test/desktop/browsing.ts'
import { testDesktop } from '../../../test/desktop.ts'
import { writeFileAtomic } from '../../common/files/atomic-file.ts'

const sample = mkdtempSync(join(tmpdir(), 'ai-set-up-'))
export const world = await startWorld(sample, { models: true })
Object.assign(process.env, world.env)
const { testContext } = await import('../../../test/context.ts')
const { hooks } = await import('../../local-ai/computer/guard.ts')
const { Account } = await import('../account/account.ts')
const { apiAccount } = await import('../account/api-account.ts')
const { ai } = await import('./ai.ts')

export const { services } = world
export const site = { ...aiChoices(services), ...aiQueue(services) }
/** The computer's memory as the suite reads it. */
export const memory = { availableGB: 12 }
hooks.reader = () => ({ totalGB: 16, pressure: 'ok', freePct: null, ...memory })

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})
afterAll(async () => {
  await world.close()
  rmSync(sample, { recursive: true, force: true })
})

/** The bodies of the calls whose address ends so. */
export const asked = (end: string) =>
  services.asked.filter(({ url }) => url.href.endsWith(end)).map(({ fields }) => fields)

interface Start {
  /** `WRITER` and `PAINTER` are downloaded. */
  models?: boolean
  /** The site's word for Write's way. */
  route?: string
  signedIn?: boolean
}

export async function startAi({ models = false, route = '', signedIn = true }: Start = {}) {
  for (const list of [services.asked, services.troubles, site.jobs, world.hub.troubles]) list.length = 0
  site.routes[ADA.id] = { route }
  site.keys[ADA.id] = []
  memory.availableGB = 12

  const desktop = testDesktop()
  browse(desktop)
  const suite = testContext(desktop)
  const { ctx } = suite
  const home = join(ctx.USER_DATA, 'local-models')
  const filter = (file: string) => models || /local-models$|catalog-v2/.test(file)
  cpSync(join(sample, 'local-models'), home, { recursive: true, filter })
  const { secrets, logger, UA: ua } = ctx
  const partition = ctx.config.PARTITION
  ctx.account = new Account({ desktop, secrets, appId: ctx.prefs.get('appId'), logger, partition, ua })
  const window = desktop.createWindow({ width: 800, height: 600, title: '', background: '' })
  const write = desktop.createView({})
  await write.page.load(`${services.site}/dashboard/projects.php`)
  ctx.win = window
  ctx.views.write = write
  ctx.siteWcs = () => []
  ctx.beginSitesAnew = async () => {}
  apiAccount(ctx)
  ai(ctx)

  async function signIn(who = ADA) {
    await ctx.api['account.signIn']!(who)
    await ctx.account!.ensurePaired()
  }
  if (signedIn) await signIn()
  const earlier = logger.tail(400)

  onTestFinished(async () => {
    ctx.quitting = true
    desktop.app.quit()
    await expect.poll(() => desktop.state.ended).toBe(0)
    rmSync(ctx.USER_DATA, { recursive: true, force: true })
  })

  return {
    ...suite,
    api: ctx.api as Required<typeof ctx.api>,
    writePage: write.page,
    signIn,
    reloads: () => desktop.called('page.reload', write.page).length,
    /** What was logged since the start. */
    log: () =>
      logger
        .tail(400)
        .split(earlier.split('\n').at(-1) || '\0')
        .at(-1)!,
    /** How the installed writer loads and writes. */
    script: (how: object) => writeFileAtomic(join(home, pathOf(WRITER)), modelFile(WRITER, how)),
    /** The site asks this computer for so many words. */
    askFor(words: number) {
      const job = site.ask(ADA, 'chapter', { messages: [{ role: 'user', content: `A scene of ${words} words.` }] })
      ctx.getLocalAi()
      return job
    },
  }
}

export type TestAi = Awaited<ReturnType<typeof startAi>>
