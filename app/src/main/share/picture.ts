// The picture that goes with a share: a JPEG small enough for the service, or none.

import { stringOf } from '../../common/values.ts'
import type { Context } from '../context.ts'
import { MANGA_SITE } from '../core/config.ts'
import { isSite, parse } from '../core/link-policy.ts'

export const COVER_MAX = 880 * 1024
const SITE_PICTURE_MAX = 12 * 1024 * 1024
const SITE_LIMIT_MS = 30_000
const LONGER_SIDE = 1400
const QUALITIES = [86, 78, 68, 56]
const THUMB = 'qf-media://thumb/?u='

const addressOf = (jpeg: Uint8Array) => `data:image/jpeg;base64,${Buffer.from(jpeg).toString('base64')}`

async function jpegUrl({ desktop }: Context, source: string | Uint8Array) {
  const whole = await desktop.pictures.open(source)
  if (!whole) return ''
  const side = whole.width >= whole.height ? 'width' : 'height'
  const shown = whole[side] > LONGER_SIDE ? await whole.scale({ [side]: LONGER_SIDE }) : whole
  for (const quality of QUALITIES) {
    const jpeg = await shown.jpeg(quality)
    if (jpeg.length <= COVER_MAX) return addressOf(jpeg)
  }
  const smaller = await (await shown.scale({ width: Math.round(shown.width * 0.6) })).jpeg(70)
  return smaller.length <= COVER_MAX ? addressOf(smaller) : ''
}

async function sitePicture(ctx: Context, shown: string) {
  if (!shown.startsWith(THUMB)) return ''
  const address = decodeURIComponent(shown.slice(THUMB.length))
  if (!isSite(address) && parse(address)?.origin !== MANGA_SITE) return ''
  const asking = { headers: { Accept: 'image/*' }, signal: AbortSignal.timeout(SITE_LIMIT_MS) }
  const answer = await ctx.account!.siteSession().fetch(address, asking)
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of answer.body ?? []) {
    size += part.length
    if (!answer.ok || size > SITE_PICTURE_MAX) return ''
    parts.push(part)
  }
  return jpegUrl(ctx, Buffer.concat(parts))
}

async function firstThatApplies(ctx: Context, { cover, kind, id, shown }: Record<string, unknown>) {
  // Also while the lists still show it without its cover.
  const own = kind === 'audiobook' && (await ctx.audio.coverFile(stringOf(id)))
  if (own) return jpegUrl(ctx, own)
  const drawn = /^data:image\/(jpeg|png|webp);base64,/.exec(stringOf(cover))
  if (drawn) {
    const bytes = Buffer.from(stringOf(cover).slice(drawn[0].length), 'base64')
    const fits = drawn[1] === 'jpeg' && bytes[0] === 0xff && bytes[1] === 0xd8 && bytes.length <= COVER_MAX
    return fits ? addressOf(bytes) : jpegUrl(ctx, bytes)
  }
  return kind === 'audiobook' ? '' : sitePicture(ctx, stringOf(shown))
}

/** As a data address; '' when none can be made, and the page then keeps the one it has. */
export const picture = (ctx: Context, asked: Record<string, unknown>) => firstThatApplies(ctx, asked).catch(() => '')
