// A page's requests for a panel or a chat, held to the limits that its bridge keeps too.

import { cutText } from '../../../common/given.ts'
import { clamp, isRecord, listOf, recordOf, stringOf } from '../../../common/values.ts'
import type { ChatRequest, PanelRequest } from '../../host/channels.ts'
import { numberOr } from '../../host/given.ts'

const MAX_SEED = 2 ** 31 - 1
const REFERENCE = /^data:image\/(png|jpe?g);base64,[A-Za-z0-9+/=]+$/
const PICTURE = /^data:image\/(png|jpe?g|webp);base64,[A-Za-z0-9+/=]+$/

export function panelRequest(given: unknown): PanelRequest {
  const asked = recordOf(given)
  const refs = listOf(asked.refs).slice(0, 2).map(recordOf)
  const seed = Math.trunc(numberOr(asked.seed, -1))
  return {
    prompt: cutText(asked.prompt, 8_000),
    shortPrompt: cutText(asked.shortPrompt, 2_000),
    negative: cutText(asked.negative, 2_000),
    aspect: cutText(asked.aspect, 12) || '1:1',
    // The engine can't read a number that is written with an exponent.
    seed: Number.isSafeInteger(seed) ? seed : Math.abs(seed) % MAX_SEED,
    model: cutText(asked.model, 64),
    adult: asked.adult === true,
    refs: refs
      .map(({ url, name }) => ({ url: stringOf(url), name: cutText(name, 60) }))
      .filter(({ url }) => url.length < 4_000_000 && REFERENCE.test(url)),
  }
}

export function chatRequest(given: unknown): ChatRequest {
  const asked = recordOf(given)
  const messages = listOf(asked.messages).slice(0, 12).filter(isRecord)
  return {
    messages: messages.map(({ role, content, images }) => ({
      role: cutText(role, 12) || 'user',
      content: cutText(content, 24_000),
      images: listOf(images)
        .map(stringOf)
        .filter(image => image.length < 3_000_000 && PICTURE.test(image))
        .slice(0, 2),
    })),
    maxTokens: clamp(Math.trunc(numberOr(asked.maxTokens, 0)) || 1_200, 64, 4_096),
    temperature: numberOr(asked.temperature, 0.7),
    json: asked.json === true,
    model: cutText(asked.model, 64),
  }
}
