// The cover maker's side of the main process: its requests, its event and what other modules may ask of it.

import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import { type Refusal, refusal } from '../../common/result.ts'
import { stringOf } from '../../common/values.ts'
import type { Context } from '../context.ts'
import { requestGuard } from '../core/guard.ts'
import { toBin } from '../to-bin.ts'
import { artPace } from './art-pace.ts'
import { isArtName, isCoverId } from './clean.ts'
import { coverDrawings } from './drawing.ts'
import { exportCover } from './export.ts'
import type { GlyphShape, ShapeRequest } from './glyphs.ts'
import { addPicture, pickPicture } from './own-picture.ts'
import { coverStore } from './store.ts'
import { suggest } from './suggestions.ts'
import type {
  AddAnswer,
  ArtBrief,
  CoverAi,
  CoverDoc,
  CoverRow,
  CoverSeed,
  Covers,
  CoversEvent,
  DrawAnswer,
  ExportAnswer,
  ExportOptions,
  OpenedCover,
  QuestionData,
  QuestionKind,
  Suggestion,
  Unanswered,
  UseAnswer,
  UseOptions,
} from './types.ts'
import { useCover } from './use.ts'
import { coverWriter } from './writer.ts'

export { cleanDoc } from './clean.ts'
export { cleanDesign } from './clean-design.ts'

declare module '../context.ts' {
  interface Context {
    covers: Covers
  }
  // None of them rejects: a failure is a `Refusal`, also where a list or bytes were asked for.
  interface Api {
    /** The newest first; all of them unless `most` is given. */
    'covers.list': (most?: number) => CoverRow[] | Refusal
    'covers.state': () => CoverAi | Refusal
    'covers.get': (id: string) => OpenedCover | Refusal
    'covers.create': (seed: CoverSeed) => { ok: true; doc: CoverDoc } | Refusal
    /** `thumb` is a JPEG data address; with '' the old one stays. */
    'covers.save': (id: string, doc: CoverDoc, thumb: string) => { ok: true; updated: number } | Refusal
    /** The thumbnail alone, for the project as it was saved at `updated`. */
    'covers.thumb': (id: string, updated: number, thumb: string) => { ok: true } | Refusal
    'covers.remove': (id: string) => { ok: true } | Unanswered | Refusal
    'covers.duplicate': (id: string) => { ok: true; doc: CoverDoc } | Refusal
    /** One of the project's artworks. */
    'covers.file': (id: string, file: string) => Uint8Array | null | Refusal
    /** Answers when the picture is kept; how it goes comes on `covers`. */
    'covers.draw': (id: string, brief: ArtBrief) => DrawAnswer
    /** This cover's drawing, and the question to the writer whichever cover asked it. */
    'covers.stop': (id: string) => { ok: true } | Refusal
    'covers.suggest': (kind: QuestionKind, data: QuestionData) => Suggestion
    /** At most 200 at a time. */
    'covers.shape': (requests: ShapeRequest[]) => { ok: true; shapes: GlyphShape[] } | Refusal
    'covers.pickArt': (id: string) => AddAnswer
    'covers.dropArt': (id: string, path: string) => AddAnswer
    'covers.export': (id: string, options: ExportOptions) => ExportAnswer
    'covers.use': (id: string, options: UseOptions) => UseAnswer
    'covers.reveal': (path: string) => true | Refusal
  }
  interface Events {
    covers: CoversEvent
  }
}

/** A burst of changes is told once, so long after the last. */
const CHANGE_MS = 150
const NO_COVER: Unanswered = { ok: false }

const isOnDisk = (path: unknown): path is string => typeof path === 'string' && isAbsolute(path) && existsSync(path)

export function covers(ctx: Context) {
  const { guarded } = requestGuard(ctx.logger, 'covers')
  const root = join(ctx.USER_DATA, 'covers')
  let changeTimer: ReturnType<typeof setTimeout> | undefined

  function changed() {
    clearTimeout(changeTimer)
    changeTimer = setTimeout(() => ctx.send('covers', { type: 'change' }), CHANGE_MS)
  }

  const store = coverStore(root, changed)
  const drawings = coverDrawings(ctx, store, artPace(root))
  const writer = coverWriter(ctx)

  function get(id: unknown): OpenedCover {
    const doc = store.existing(id)
    store.seen(doc.id)
    return { ok: true, doc, ...drawings.of(doc.id) }
  }

  async function remove(id: unknown) {
    if (!isCoverId(id) || !existsSync(store.dirOf(id))) return NO_COVER
    drawings.stop(id)
    await toBin(ctx, store.dirOf(id))
    changed()
    return { ok: true } as const
  }

  const readArtwork = (id: unknown, name: unknown) =>
    isCoverId(id) && isArtName(name) ? readFile(store.fileOf(id, name)).catch(() => null) : null

  function stop(id: unknown) {
    drawings.stop(stringOf(id))
    writer.stop()
    return { ok: true } as const
  }

  async function shape(requests: unknown) {
    const { shapeAll } = await import('./glyphs.ts')
    return { ok: true, shapes: shapeAll(requests) } as const
  }

  const drop = (id: unknown, path: unknown) =>
    isCoverId(id) && isOnDisk(path) ? addPicture(ctx, store, id, path) : refusal('That file couldn’t be read.')

  function reveal(path: unknown) {
    if (isOnDisk(path)) ctx.desktop.files.showInFolder(path)
    return true as const
  }

  Object.assign(ctx.api, {
    'covers.list': guarded(most => store.listInTurns(typeof most === 'number' && most > 0 ? most : undefined)),
    'covers.state': guarded(drawings.state),
    'covers.get': guarded(get),
    'covers.create': guarded(seed => ({ ok: true, doc: store.create(seed) })),
    'covers.save': guarded((id, doc, thumb) => ({ ok: true, updated: store.save(id, doc, thumb).updated })),
    'covers.thumb': guarded((id, updated, thumb) => {
      store.repaint(id, updated, thumb)
      return { ok: true }
    }),
    'covers.remove': guarded(remove),
    'covers.duplicate': guarded(id => ({ ok: true, doc: store.duplicate(id) })),
    'covers.file': guarded(readArtwork),
    'covers.draw': guarded(drawings.draw),
    'covers.stop': guarded(stop),
    'covers.suggest': guarded((kind, data) => suggest(writer.ask, kind, data)),
    'covers.shape': guarded(shape),
    'covers.pickArt': guarded(id => (isCoverId(id) ? pickPicture(ctx, store, id) : NO_COVER)),
    'covers.dropArt': guarded(drop),
    'covers.export': guarded((id, options) => (isCoverId(id) ? exportCover(ctx, store, id, options) : NO_COVER)),
    'covers.use': guarded((id, options) => (isCoverId(id) ? useCover(ctx, store, id, options) : NO_COVER)),
    'covers.reveal': guarded(reveal),
  } satisfies Context['api'])

  const { list, read, create, dirOf, forBook } = store
  ctx.covers = { list, read, create, dirOf, forBook, busy: drawings.busy, stopAll: drawings.stopAll }
}
