// Adds a module's part to a shared hook. The one that was there is kept and always runs, whatever fails.

import { messageOf } from '../common/errors.ts'
import type { Context } from './context.ts'

type Hook = 'onPaired' | 'onQuit' | 'onTheme' | 'onSiteView' | 'onNewPerson'

/** The earlier parts run first. */
export function addHook<H extends Hook>(ctx: Context, hook: H, work: NonNullable<Context[H]>) {
  const kept = ctx[hook] as ((...args: unknown[]) => void) | undefined
  const chained = (...args: unknown[]) => {
    for (const part of [kept, work as (...args: unknown[]) => void])
      try {
        part?.(...args)
      } catch (error) {
        ctx.logger.log('warn', 'app', `${hook}: ${messageOf(error)}`)
      }
  }
  Object.assign(ctx, { [hook]: chained })
}

/**
 * What a module does before the account signs out, while its tokens still work. The module added last goes first;
 * with `afterOthers` a module waits for those that were there before it.
 */
export function addSignOut(ctx: Context, work: () => Promise<void> | void, order: 'first' | 'afterOthers' = 'first') {
  const kept = ctx.onSignOut
  const parts = order === 'first' ? [work, kept] : [kept, work]
  ctx.onSignOut = async () => {
    for (const part of parts) {
      try {
        await part?.()
      } catch (error) {
        ctx.logger.log('warn', 'account', `Sign-out clean-up: ${messageOf(error)}`)
      }
    }
  }
}

/** Drops what a module holds of an account. A sign-in can also end by itself, and the next one be another person's. */
export function addForget(ctx: Context, forget: () => void) {
  addSignOut(ctx, forget)
  addHook(ctx, 'onNewPerson', forget)
}
