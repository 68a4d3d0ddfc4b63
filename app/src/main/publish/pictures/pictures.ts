// Pictures for a title: chapter heads, maps, the cast, a picture book's pages. Drawn here, or the person's own.

import type { ArtEntry, ArtKind } from '../../../common/records/book-record.ts'
import { type Cancelled, type Refusal, refusal } from '../../../common/result.ts'
import { recordOf } from '../../../common/values.ts'
import type { Context } from '../../context.ts'
import type { Saved } from '../manuscript/manuscript.ts'
import type { RecordAnswer } from '../records/records.ts'
import { publishGuard } from '../title.ts'
import { chooseOwn, shownCopies } from './copies.ts'
import { type DrawAnswer, drawingsOf } from './draw.ts'
import { described, edited, keepPicture, ordered, removePicture } from './keep.ts'
import { artModelNow, modelsBehind } from './models.ts'
import { STYLES } from './prompts.ts'
import type { ArtState, KeptPicture, ModelsBehind, PictureChange, PictureToDraw, PictureWords, Shown } from './types.ts'

declare module '../../context.ts' {
  interface Context {
    pictures: {
      /** True while a picture of any title is being drawn. */
      busy(): boolean
      stopAll(): void
    }
  }
  interface Api {
    'pub.artState': (id: string) => ArtState | Refusal
    /** Answers when the picture is kept; how it goes comes on `pub`. */
    'pub.artDraw': (id: string, picture: PictureToDraw) => DrawAnswer
    'pub.artStop': (id: string) => { ok: true }
    /** Asks for a file; `small` says that it is small for print. */
    'pub.artAdd': (id: string, picture: PictureWords) => (KeptPicture & { small: boolean }) | Cancelled | Refusal
    'pub.artEdit': (id: string, artId: string, change: PictureChange) => RecordAnswer
    'pub.artRemove': (id: string, artId: string) => RecordAnswer
    /** Of the picture book's pages. */
    'pub.artOrder': (id: string, artIds: string[]) => RecordAnswer
    /** At most 520 pixels long, or 1,600 when `full`. */
    'pub.artShow': (id: string, artId: string, full?: boolean) => Shown
    'pub.artSave': (id: string, artId: string) => Saved
    'pub.models': (id: string) => ModelsBehind | Refusal
  }
}

const KIND_NAMES: Partial<Record<ArtKind, string>> = { map: 'map', cast: 'the cast', page: 'page' }

const nameOf = ({ title, kind, chapter }: ArtEntry) =>
  title || (kind === 'chapter' ? `chapter ${chapter}` : (KIND_NAMES[kind] ?? 'picture'))

export function pictures(ctx: Context) {
  const { guarded, ofTitle } = publishGuard(ctx)
  const drawings = drawingsOf(ctx)
  const show = shownCopies(ctx)

  async function saveCopy(id: unknown, artId: unknown) {
    const record = ctx.records.read(ctx.records.okId(id))
    const picture = record?.art.find(picture => picture.id === artId)
    if (!record || !picture) return refusal('That picture is no longer here.')
    const bytes = await ctx.manuscript.readArt(record.id, picture)
    if (!bytes) return refusal('That picture’s file is missing.')
    const ext = /\.jpg$/i.test(picture.file) ? 'jpg' : 'png'
    return ctx.manuscript.saveAs(`${record.title || 'Book'} (${nameOf(picture)})`, ext, bytes)
  }

  Object.assign(ctx.api, {
    'pub.artState': ofTitle(({ id }) => {
      const styles = STYLES.map(({ id, name }) => ({ id, name }))
      return { ok: true, styles, drawing: drawings.of(id), ...artModelNow(ctx) }
    }),

    'pub.artDraw': ofTitle((record, asked) => drawings.draw(record, recordOf(asked))),

    'pub.artStop': id => {
      drawings.stop(ctx.records.okId(id))
      return { ok: true }
    },

    'pub.artAdd': ofTitle(async (record, asked) => {
      const own = await chooseOwn(ctx)
      if (!own) return { ok: false, cancelled: true } as const
      return { ...(await keepPicture(ctx, record, own, described(ctx, record, recordOf(asked)))), small: own.small }
    }),

    'pub.artEdit': ofTitle(({ id, art }, artId, change) => ctx.records.save(id, { art: edited(art, artId, change) })),
    'pub.artRemove': ofTitle((record, artId) => removePicture(ctx, record, artId)),
    'pub.artOrder': ofTitle(({ id, art }, artIds) => ctx.records.save(id, { art: ordered(art, artIds) })),

    'pub.artShow': ofTitle<Shown>(({ id, art }, artId, full) => {
      const picture = art.find(picture => picture.id === artId)
      return picture ? show(id, picture, full ? 'full' : 'small') : { ok: false }
    }),

    'pub.artSave': guarded(saveCopy),
    'pub.models': ofTitle(record => modelsBehind(ctx, record)),
  } satisfies Context['api'])

  ctx.pictures = { busy: drawings.busy, stopAll: drawings.stopAll }
}
