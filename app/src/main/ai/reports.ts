// Problems of Local AI, for the log and for the studio site's daily digest.

import { isRecord } from '../../common/values.ts'
import type { LocalAi } from '../../local-ai/service/types.ts'
import type { Context } from '../context.ts'
import { COMPAT, PRODUCT } from '../core/config.ts'
import { scrub } from '../core/logger.ts'
import { qaSwitch } from '../core/qa-switches.ts'
import type { Json } from '../core/service-calls.ts'

const AGAIN_AFTER_MS = 10 * 60_000
const A_STOP =
  /^AbortError\b|The operation was aborted|signal is aborted|aborted without reason|The user aborted a request/i

/** A test copy that is signed in to a real account neither takes its requests nor reports in its name. */
export const keepsToItself = ({ app }: Context) => !!qaSwitch(app, 'QF_QA_NO_RELAY')

/** Under "Share anonymous usage counts" the Settings say: "Which features are used and what goes wrong." */
export const sharesProblems = ({ prefs }: Context) => prefs.get('usageCounts')

/** Engines print their arguments and the person's folders. */
function scrubbed(value: unknown): unknown {
  if (typeof value === 'string') return scrub(value)
  if (Array.isArray(value)) return value.map(scrubbed)
  return isRecord(value) ? Object.fromEntries(Object.entries(value).map(([key, one]) => [key, scrubbed(one)])) : value
}

function aboutComputer(localAi: LocalAi | null) {
  const hw = localAi?.hw?.hw
  const writer = localAi?.activeSummary()
  const gpu = hw?.gpus.map(({ name }) => name).join(', ')
  return {
    ...(hw && { ramGB: hw.ramGB, gpu: gpu?.slice(0, 120), accel: hw.accel }),
    ...(writer && { writer: writer.id, ctx: writer.ctx }),
  }
}

export function problemReports(ctx: Context) {
  const account = ctx.account!
  const { platform, arch, engine } = ctx.app
  const suite = { platform, arch, shell: `${engine.name} ${engine.version}`, app: `${PRODUCT} ${ctx.VERSION}` }
  const reportedAt = new Map<string, number>()

  return function report(kind: string, message: string, detail: Json) {
    if (A_STOP.test(message)) return
    const key = `${kind}|${message.slice(0, 120)}`
    if (Date.now() - (reportedAt.get(key) ?? Number.NEGATIVE_INFINITY) < AGAIN_AFTER_MS) return
    reportedAt.set(key, Date.now())
    ctx.logger.log('warn', 'report', `${kind}: ${message}`)
    if (!sharesProblems(ctx) || !account.token.get() || !account.hasSiteToken() || keepsToItself(ctx)) return
    const body = {
      kind,
      message: scrub(message).slice(0, 400),
      detail: scrubbed({ ...suite, ...detail, ...aboutComputer(ctx.localAi) }),
      version: COMPAT.write.version,
      build: ctx.BUILD,
      app_id: ctx.prefs.get('appId'),
    }
    void account.api('/api/desktop-ai.php?action=report', { body })
  }
}
