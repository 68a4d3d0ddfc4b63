// What the page hands over, bounded and in the form that the main process expects.

import { cutText } from '../../common/given.ts'
import { clamp, isRecord, listOf, recordOf } from '../../common/values.ts'
import type { ChatRequest, PanelRequest, SettingName, Stamped, SwitchPatch } from '../host/channels.ts'

const REFERENCE = /^data:image\/(?:png|jpe?g);base64,[A-Za-z0-9+/=]+$/
const CHAT_PICTURE = /^data:image\/(?:png|jpe?g|webp);base64,[A-Za-z0-9+/=]+$/
const SETTINGS = ['theme', 'uiZoom', 'lastStudio'] as const

/** Any value as text, cut to so many characters; nothing is ''. */
export const cut = (value: unknown, most: number) => cutText(String(value ?? ''), most)

const finiteOr = (value: unknown, otherwise: number) =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise

export function drawRequest(given: unknown): PanelRequest {
  const req = recordOf(given)
  return {
    prompt: cut(req.prompt, 8000),
    shortPrompt: cut(req.shortPrompt, 2000),
    negative: cut(req.negative, 2000),
    aspect: cut(req.aspect || '1:1', 12),
    seed: finiteOr(req.seed, -1),
    model: cut(req.model, 64),
    adult: req.adult === true,
    refs: listOf(req.refs)
      .slice(0, 2)
      .map(recordOf)
      .map(({ url, name }) => ({ url: String(url ?? ''), name: cut(name, 60) }))
      .filter(({ url }) => url.length < 4_000_000 && REFERENCE.test(url)),
  }
}

const isChatPicture = (image: unknown): image is string =>
  typeof image === 'string' && image.length < 3_000_000 && CHAT_PICTURE.test(image)

export function chatRequest(given: unknown): ChatRequest {
  const req = recordOf(given)
  return {
    messages: listOf(req.messages)
      .slice(0, 12)
      .map(recordOf)
      .map(({ role, content, images }) => ({
        role: cut(role || 'user', 12),
        content: cut(content, 24_000),
        images: listOf(images).filter(isChatPicture).slice(0, 2),
      })),
    maxTokens: clamp(Number.parseInt(String(req.maxTokens), 10) || 1200, 64, 4096),
    temperature: finiteOr(req.temperature, 0.7),
    json: Boolean(req.json),
    model: cut(req.model, 64),
  }
}

const isPlace = (value: unknown) => value === 'local' || value === 'cloud'
export const isRoute = (value: unknown) => value === 'local' || value === 'plan'

export function switchPatch(given: unknown): SwitchPatch {
  const { mode, active, textMode, activeText, route } = recordOf(given)
  return {
    ...(isPlace(mode) && { mode }),
    ...(typeof active === 'string' && { active: cut(active, 64) }),
    ...(isPlace(textMode) && { textMode }),
    ...(typeof activeText === 'string' && { activeText: cut(activeText, 64) }),
    ...(isRoute(route) && { route }),
  }
}

export function settingChanges(given: unknown) {
  const changes: Partial<Record<SettingName, Stamped>> = {}
  for (const name of SETTINGS) {
    const entry = recordOf(given)[name]
    if (isRecord(entry)) changes[name] = { v: cut(entry.v, 20), t: Number(entry.t) || 0 }
  }
  return changes
}
