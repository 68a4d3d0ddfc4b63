// The state that the Free up memory page draws: free memory against what the model needs, the apps, and the suite's own
// loaded models.

import { floorGB, readMemory, startShare } from '../../../local-ai/computer/guard.ts'
import type { AppRow, MemoryState, OwnRow } from '../../../local-ai/memory-page/memory-state.ts'
import { askTool, runTool } from '../../../local-ai/run-tool.ts'
import { roomFor } from '../../../local-ai/service/room.ts'
import type { LocalAi } from '../../../local-ai/service/types.ts'
import type { MemoryReading } from '../../../local-ai/types.ts'
import { gb, oneDecimal } from '../../../local-ai/units.ts'
import type { Context } from '../../context.ts'
import { isSpeaking, voicePid } from '../narrator.ts'
import type { AppLister } from './apps.ts'
import { statusOf } from './apps-linux.ts'

/** What waits, else the writer in use. */
function needOf(localAi: LocalAi | null) {
  if (localAi?.memWait) return localAi.memWait
  const writer = localAi?.active()
  return localAi && writer ? { name: writer.name, needGB: localAi.needGB(writer), strict: false } : null
}

function meterOf(reading: MemoryReading, model: ReturnType<typeof needOf>, platform: string) {
  const { totalGB, availableGB, pressure } = reading
  const spareGB = Math.max(0, oneDecimal(availableGB - floorGB(totalGB, platform)))
  const free = { totalGB: oneDecimal(totalGB), availableGB, pressure, spareGB }
  if (!model) return { ...free, need: null, enough: pressure !== 'critical', moreGB: 0 }
  const { name, needGB, strict } = model
  const targetGB = oneDecimal(strict ? needGB : needGB * startShare(platform, pressure))
  return {
    ...free,
    need: { name, needGB, targetGB },
    // The very rule by which a waiting request goes on.
    enough: roomFor(reading, needGB, strict, platform),
    moreGB: Math.max(0, oneDecimal(targetGB - spareGB)),
  }
}

/** 0 where it can't be read, as on Windows. */
async function rssGB(pid: number, platform: string) {
  if (platform === 'linux') return gb((await statusOf(pid))?.bytes ?? 0)
  if (platform !== 'darwin') return 0
  const kB = await askTool(runTool, '/bin/ps', ['-o', 'rss=', '-p', String(pid)], { timeoutMs: 2_000 })
  return gb((Number(kB) || 0) * 1024)
}

function writerRow(localAi: LocalAi | null): OwnRow[] {
  if (!localAi?.text.proc || localAi.memWait || localAi.text.busy) return []
  const model = localAi.model(localAi.text.modelId)
  return [{ id: 'text', name: model ? `Writing model · ${model.name}` : 'Writing model', gb: model?.memoryGB ?? 0 }]
}

async function voiceRow(ctx: Context): Promise<OwnRow[]> {
  const { platform } = ctx.app
  const pid = voicePid(ctx)
  if (!pid || isSpeaking(ctx)) return []
  const size = await rssGB(pid, platform)
  return size >= 1 || platform === 'win32' ? [{ id: 'voice', name: 'Narrator voices', gb: size }] : []
}

export function memoryReader(ctx: Context, lister: AppLister) {
  const { platform, isMacStore } = ctx.app
  const icons = new Map<string, string>()
  let listed: Pick<MemoryState, 'apps' | 'otherGB'> | null = null
  let inFlight: Promise<MemoryState> | null = null

  async function iconOf(path: string) {
    if (!path || platform === 'linux') return ''
    const icon = icons.get(path) ?? (await ctx.desktop.files.icon(path, 64).catch(() => ''))
    icons.set(path, icon)
    return icon
  }

  async function listApps() {
    const { apps: groups, otherBytes } = await lister.list()
    const apps: AppRow[] = []
    for (const { id, name, bytes, canQuit, path } of groups)
      apps.push({ id, name, gb: gb(bytes), canQuit, icon: await iconOf(path) })
    return { apps, otherGB: gb(otherBytes) }
  }

  async function readNow(withList: boolean): Promise<MemoryState> {
    if (withList || !listed) listed = await listApps()
    const voice = await voiceRow(ctx)
    // After the list, which can take seconds: a wait may have begun or ended meanwhile.
    const reading = await readMemory(platform)
    const { localAi } = ctx
    return {
      kind: localAi?.memWait?.kind === 'art' ? 'art' : 'text',
      platform,
      mas: isMacStore,
      ...meterOf(reading, needOf(localAi), platform),
      waiting: !!localAi?.memWait,
      drawing: !!localAi?.text.busy || localAi?.art.state === 'busy',
      ...listed,
      ours: [...writerRow(localAi), ...voice],
    }
  }

  return {
    /** Whoever asks during a reading gets that one, so readings never queue up. The list of apps is the costly part. */
    read({ withList }: { withList: boolean }) {
      inFlight ??= readNow(withList).finally(() => {
        inFlight = null
      })
      return inFlight
    },
    isReading: () => inFlight !== null,
    /** As the page shows it. */
    listedApp: (id: string) => listed?.apps.find(app => app.id === id),
  }
}
