// The shell's `ai.*` requests. Each workspace answers for itself in the same form, so the shell draws all three alike.

import { homedir } from 'node:os'
import { join, relative } from 'node:path'
import { messageOf } from '../../common/errors.ts'
import type { Workspace } from '../../common/records/route.ts'
import { refusal } from '../../common/result.ts'
import { recordOf } from '../../common/values.ts'
import { isInside } from '../../local-ai/store/models-folder.ts'
import type { Context } from '../context.ts'
import { WORKSPACES } from '../core/config.ts'
import { requestGuard } from '../core/guard.ts'
import { checkAgain, setCompute, withCompute } from './compute.ts'
import type { AiAnswer, AiLine, AiOptions, ModelAction, WorkspaceAi } from './types.ts'
import { WAYS } from './ways.ts'

const ACTIONS: readonly ModelAction[] = ['download', 'pause', 'resume', 'cancel', 'remove', 'use']
const NO_LINE: AiLine = { ready: false, title: '', detail: '', short: '', busy: false }

const noOptions = (ws: Workspace): AiOptions => ({ ws, ready: false, chosen: '', machine: '', options: [] })
const oneOf = <Word>(words: readonly Word[], given: unknown) => words.find(word => word === given)
const cut = (given: unknown, length: number) => String(given ?? '').slice(0, length)

const shownFolder = (folder: string) => (isInside(folder, homedir()) ? join('~', relative(homedir(), folder)) : folder)

export function aiRequests(ctx: Context, write: WorkspaceAi) {
  const { api, logger } = ctx
  const { refusalFor } = requestGuard(logger, 'ai')
  const aiOf = (ws: Workspace) => (ws === 'write' ? write : ctx[ws]?.ai)

  async function lineOf(ws: Workspace): Promise<AiLine> {
    try {
      return { ...NO_LINE, ...(await aiOf(ws)?.overview()) }
    } catch (error) {
      logger.log('warn', 'ai', `${ws === 'write' ? 'Write' : ws} overview: ${messageOf(error)}`)
      return NO_LINE
    }
  }

  async function change(ws: Workspace, name: string, work: (ai: WorkspaceAi) => AiAnswer | Promise<AiAnswer>) {
    try {
      const ai = aiOf(ws)
      return ai ? await work(ai) : refusal('Not available yet.')
    } catch (error) {
      return refusalFor(error, `${ws} ${name}`)
    } finally {
      ctx.ai.changed()
    }
  }

  api['ai.overview'] = async () => {
    const lines = { write: await lineOf('write'), manga: await lineOf('manga'), audio: await lineOf('audio') }
    return ctx.localAi ? { ...lines, storage: { text: shownFolder(ctx.localAi.store.root) } } : lines
  }

  api['ai.options'] = async given => {
    const ws = oneOf(WORKSPACES, given)
    if (!ws) return noOptions('write')
    const record = { ...noOptions(ws), ...(await aiOf(ws)?.options()) }
    return ws === 'audio' ? record : withCompute(ctx, record)
  }

  api['ai.model'] = (where, what, id) => {
    const ws = oneOf(WORKSPACES, where)
    const action = oneOf(ACTIONS, what)
    return ws && action ? change(ws, 'model', ai => ai.model(action, String(id ?? ''))) : refusal('Unknown action.')
  }

  api['ai.choose'] = (where, how) => {
    const ws = oneOf(WORKSPACES, where)
    const way = oneOf(WAYS, how)
    return ws && way ? change(ws, 'choose', ai => ai.choose(way)) : refusal('Unknown choice.')
  }

  api['ai.key'] = (where, given) => {
    const ws = oneOf(WORKSPACES, where)
    const { provider, key } = recordOf(given)
    if (!ws) return refusal('Unknown choice.')
    return change(ws, 'key', ai => ai.key({ provider: cut(provider, 60), key: cut(key, 600) }))
  }

  api['ai.compute'] = (_ws, value) => setCompute(ctx, value)
  api['ai.check'] = () => checkAgain(ctx)

  api['ai.folder'] = async () => {
    const { store } = ctx.getLocalAi()
    await ctx.desktop.files.openPath(store.root || store.home)
    return true as const
  }

  api['ai.memory'] = () => {
    ctx.openMemory({ steal: true })
    return true as const
  }
}
