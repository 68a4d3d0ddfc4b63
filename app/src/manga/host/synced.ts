// Three settings that the studio page keeps with the account. Each has a time, and the newer one wins.

import { cutText } from '../../common/given.ts'
import { clamp, isRecord } from '../../common/values.ts'
import type { Context } from '../../main/context.ts'
import type { SettingName, Stamped } from './channels.ts'
import { numberOr } from './given.ts'
import type { MangaChannels } from './ipc-guard.ts'
import type { MangaSettings } from './settings-file.ts'
import { mangaPage, type StudioKind } from './studio-page.ts'

const NAMES = ['theme', 'uiZoom', 'lastStudio'] as const
/** How far another computer's clock may be ahead. */
const CLOCK_MS = 60_000

interface Setting {
  usual: string
  value(): string
  accepts(value: string): boolean
  apply(value: string): void
}

const zoomOf = (value: unknown) => clamp(numberOr(value, 0), -1, 2)

export function syncedSettings(ctx: Context, channels: MangaChannels, settings: MangaSettings) {
  const { prefs } = ctx
  const { values } = settings

  function applyZoom() {
    const page = mangaPage(ctx)
    const level = zoomOf(prefs.get('uiZoom'))
    if (page && page.zoomLevel() !== level) page.setZoomLevel(level)
  }

  const SETTINGS: Record<SettingName, Setting> = {
    theme: {
      usual: 'system',
      value: () => prefs.get('appearance') || 'system',
      accepts: value => /^(system|light|dark)$/.test(value),
      apply(value) {
        try {
          ctx.api['app.appearance']?.(value)
        } catch {}
      },
    },
    uiZoom: {
      usual: '0',
      value: () => String(zoomOf(prefs.get('uiZoom'))),
      accepts: value => /^-?\d+(\.\d+)?$/.test(value) && Math.abs(Number(value)) <= 3,
      apply(value) {
        prefs.set({ uiZoom: zoomOf(value) })
        applyZoom()
      },
    },
    lastStudio: {
      usual: 'manga',
      value: () => (values.lastStudio === 'comic' ? 'comic' : 'manga'),
      accepts: value => value === 'manga' || value === 'comic',
      apply(value) {
        values.lastStudio = value
      },
    },
  }

  function here(name: SettingName): Stamped {
    const v = SETTINGS[name].value()
    const stamp = numberOr(values.stamps[name], 0)
    // Chosen at a time that nobody noted: newer than no choice, older than any other.
    const wasChosen = name !== 'lastStudio' && v !== SETTINGS[name].usual
    return { v, t: stamp > 0 ? stamp : Number(wasChosen) }
  }

  function take(name: SettingName, change: unknown) {
    if (!isRecord(change)) return false
    const v = cutText(change.v, 20)
    const t = Math.min(numberOr(change.t, 0), Date.now() + CLOCK_MS)
    const own = here(name)
    if (!SETTINGS[name].accepts(v) || t <= own.t) return false
    values.stamps[name] = t
    if (v !== own.v) SETTINGS[name].apply(v)
    return true
  }

  function changeHere(name: SettingName, v: string, t: number) {
    values.stamps[name] = t
    SETTINGS[name].apply(v)
    channels.tell('xm:settings-changed', { name, v, t })
  }

  channels.handle('xm:settings-get', () => ({
    theme: here('theme'),
    uiZoom: here('uiZoom'),
    lastStudio: here('lastStudio'),
  }))

  channels.handle('xm:settings-set', ([changes]) => {
    if (!isRecord(changes)) return { ok: false, applied: [] }
    const applied = NAMES.filter(name => take(name, changes[name]))
    if (applied.length) settings.save()
    return { ok: true, applied }
  })

  channels.handle('xm:settings-reset', () => {
    const now = Date.now()
    for (const name of NAMES) changeHere(name, SETTINGS[name].usual, now)
    settings.save()
    return { ok: true }
  })

  return {
    /** The engine may forget the zoom with each load. */
    zoomPage: () => mangaPage(ctx)?.setZoomLevel(zoomOf(prefs.get('uiZoom'))),
    noteStudio(kind: StudioKind) {
      if (kind === values.lastStudio) return
      changeHere('lastStudio', kind, Date.now())
      settings.save()
    },
  }
}

export type SyncedSettings = ReturnType<typeof syncedSettings>
