// The picture that goes with a share: a JPEG small enough for the service, or none.

import { readFile } from 'node:fs/promises'
import { stringOf } from '../../common/values.ts'
import type { Context } from '../context.ts'
import { MANGA_SITE } from '../core/config.ts'
import { isSite, parse } from '../core/link-policy.ts'

export const COVER_MAX = 880 * 1024
const SITE_PICTURE_MAX = 12 * 1024 * 1024
const SITE_LIMIT_MS = 30_000
const LONGER_SIDE = 1400
const QUALITIES = [86, 78, 68, 56]
const READABLE = new Set(['jpeg', 'png', 'webp', 'gif', 'heif'])
const THUMB = 'qf-media://thumb/?u='

const addressOf = (jpeg: Buffer) => `data:image/jpeg;base64,${jpeg.toString('base64')}`

async function jpegUrl(bytes: Buffer) {
  const { default: sharp } = await import('sharp')
  if (!READABLE.has((await sharp(bytes).metadata()).format)) return ''
  const { data, info } = await sharp(bytes)
    .rotate()
    .resize(LONGER_SIDE, LONGER_SIDE, { fit: 'inside', withoutEnlargement: true })
    .flatten({ background: '#fff' })
    .toColourspace('srgb')
    .raw()
    .toBuffer({ resolveWithObject: true })
  const scaled = () => sharp(data, { raw: info })
  for (const quality of QUALITIES) {
    const jpeg = await scaled().jpeg({ quality }).toBuffer()
    if (jpeg.length <= COVER_MAX) return addressOf(jpeg)
  }
  const smaller = await scaled()
    .resize(Math.round(info.width * 0.6))
    .jpeg({ quality: 70 })
    .toBuffer()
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
  return jpegUrl(Buffer.concat(parts))
}

async function firstThatApplies(ctx: Context, { cover, kind, id, shown }: Record<string, unknown>) {
  const drawn = /^data:image\/(jpeg|png|webp);base64,/.exec(stringOf(cover))
  if (drawn) {
    const bytes = Buffer.from(stringOf(cover).slice(drawn[0].length), 'base64')
    const fits = drawn[1] === 'jpeg' && bytes[0] === 0xff && bytes[1] === 0xd8 && bytes.length <= COVER_MAX
    return fits ? addressOf(bytes) : jpegUrl(bytes)
  }
  if (kind !== 'audiobook') return sitePicture(ctx, stringOf(shown))
  const file = await ctx.audio.coverFile(stringOf(id))
  return file && jpegUrl(await readFile(file))
}

/** As a data address; '' when none can be made, and the page then keeps the one it has. */
export const picture = (ctx: Context, asked: Record<string, unknown>) => firstThatApplies(ctx, asked).catch(() => '')
