// A title's text as the Publish desk works with it: its check, the AI's reads, and the files made from it. Accepted fixes
// go only into those files; the book in Write and the chosen file are never changed.

import { isCancelled } from '../../../common/errors.ts'
import { asNumber, cutText } from '../../../common/given.ts'
import type { ArtEntry, BookRecord, Source } from '../../../common/records/book-record.ts'
import { type Cancelled, type Refusal, refusal } from '../../../common/result.ts'
import { recordOf } from '../../../common/values.ts'
import { hashText } from '../../book-rules/ids.ts'
import type { Context } from '../../context.ts'
import { addForget } from '../../hooks.ts'
import type { ReadKind } from '../events.ts'
import { stoppable } from '../stoppable.ts'
import { publishGuard, titleOf } from '../title.ts'
import { artFile, type BookFor, type BookOptions, bookFor, readArt } from './book-for.ts'
import { bookNow, chapterNow } from './book-now.ts'
import { type Desk, decide, runCheck, toldOfLost } from './check.ts'
import { type CheckState, checkFiles } from './check-file.ts'
import { checkView } from './check-view.ts'
import { backToBook, pickFile } from './choose.ts'
import { whileTitlesCome } from './from-outside.ts'
import { interiorsOf, isSettable } from './interiors.ts'
import { make, trimAsked } from './make.ts'
import { checkShown } from './other-books.ts'
import { readsOf } from './reads.ts'
import { type Saved, savingOf } from './saving.ts'
import { countsOf, languageOf, sourcesOf } from './source.ts'
import type {
  BytesToSave,
  CheckView,
  Contents,
  FileKind,
  FolderToSave,
  MadeFile,
  MakeOptions,
  PageCount,
  Picked,
  ReadOptions,
  ReadStart,
  Verdict,
} from './types.ts'
import { unsaid } from './unsaid.ts'

export type { Saved }

/** All but `saveAs` fail with the person's sentence where there is one. */
export interface Manuscript {
  /** What was read in the last four minutes will do, unless it is wanted `fresh`. */
  source(record: BookRecord, fresh?: boolean): Promise<Source>
  /** The text, as it is now, of the chapter that the person was shown under that number; '' when it has left the book. */
  chapter(record: BookRecord, n: number, list?: unknown): Promise<string>
  /** The chapters that `pub.manuscript` answered under that name. */
  shown(list: unknown): CheckState['chapters'] | undefined
  bookFor(record: BookRecord, options?: BookOptions): Promise<BookFor>
  load(id: string): CheckState
  view(id: string): CheckView
  run(id: string, source?: Source): Promise<CheckView>
  /** Asks where, and saves the bytes there; `base` is made fit for a file's name. */
  saveAs(base: string, ext: string, bytes: Uint8Array): Promise<Saved>
  artFile(id: string, picture: Pick<ArtEntry, 'file'>): string
  readArt(id: string, picture: Pick<ArtEntry, 'file'>): Promise<Uint8Array | null>
  /** For work that brings titles back: the manuscripts that they name have to be chosen again. */
  whileTitlesCome<Made>(work: () => Promise<Made>): Promise<Made>
  /** True while the AI reads any title. */
  busy(): boolean
  /** Every AI read, and every file being made. */
  stopAll(): void
}

declare module '../../context.ts' {
  interface Context {
    manuscript: Manuscript
  }
  interface Api {
    /** What the last check of the title's present manuscript found; nothing is read. */
    'pub.checkState': (id: string) => CheckView | Refusal
    'pub.check': (id: string) => CheckView | Refusal
    'pub.checkDecide': (id: string, findings: string | string[], verdict: Verdict) => CheckView | Refusal
    /** Answers once the read has begun; the rest comes on `pub`. */
    'pub.checkRead': (id: string, what: ReadKind, options?: ReadOptions) => ReadStart | Refusal
    'pub.checkStop': (id: string) => { ok: true } | Refusal
    'pub.manuscript': (id: string, fresh?: boolean) => Contents | Refusal
    /** `n` counts from 1. */
    'pub.chapter': (id: string, n: number) => { ok: true; n: number; title: string; text: string } | Refusal
    'pub.manuscriptPick': (id: string) => Picked | Cancelled | Refusal
    'pub.manuscriptClear': (id: string) => { ok: true } | Refusal
    'pub.make': (id: string, kind: FileKind, options?: MakeOptions) => MadeFile | Cancelled | Refusal
    /** Stores the count in the record when it is that of its own trim, in regular print; never for a mere `look`. */
    'pub.pages': (
      id: string,
      options?: { large?: boolean; trim?: string; look?: boolean },
    ) => PageCount | Cancelled | Refusal
    /** Ends the title's `pub.make` and `pub.pages` where they are; they answer as cancelled. */
    'pub.makeStop': (id: string) => { ok: true }
    /** The id may be ''. */
    'pub.saveBytes': (id: string, file: BytesToSave) => Saved
    'pub.saveZip': (id: string, folder: FolderToSave) => Saved
    /** Shows a file in its folder, if it was saved since the suite started. */
    'pub.reveal': (path: string) => { ok: boolean }
  }
}

const LONGEST_CHAPTER = 400_000
const MOST_LISTS = 30

function asCancelled(error: unknown): Cancelled {
  if (!isCancelled(error)) throw error
  return { ok: false, cancelled: true }
}

export function manuscript(ctx: Context) {
  const { guarded, ofTitle } = publishGuard(ctx)
  const desk: Desk = { ctx, sources: sourcesOf(ctx), checks: checkFiles(ctx) }
  const { sources, checks } = desk
  const reads = readsOf(desk)
  const interiors = interiorsOf(desk)
  const { saveAs, saveBytes, saveZip, reveal } = savingOf(ctx)
  const making = stoppable()
  const lists = new Map<unknown, CheckState['chapters']>()

  function listOf({ chapters }: CheckState) {
    const list = hashText(chapters.map(({ hash }) => hash).join(' '))
    lists.delete(list)
    lists.set(list, chapters)
    const [oldest] = lists.keys()
    if (lists.size > MOST_LISTS) lists.delete(oldest)
    return list
  }

  const view = (id: string, state = checks.load(id)) => checkView(state, reads.running(id), reads.who()?.name ?? '')
  const run = async (id: string, source?: Source) => view(id, (await runCheck(desk, id, source)).state)

  async function contents({ id }: BookRecord, fresh: unknown): Promise<Contents> {
    const { source, state } = await bookNow(desk, id, fresh === true)
    const counts = await countsOf(source)
    const { kind, name, title, author } = source
    const chapters = source.chapters.map(({ title }, at) => ({ n: at + 1, title, words: counts[at] }))
    const words = counts.reduce((sum, count) => sum + count, 0)
    const [settable, language] = [isSettable(source.chapters), languageOf(source)]
    const about = { title, author, words, settable, language, unsaid: unsaid(source, titleOf(ctx, id)) }
    return { ok: true, source: { kind, name }, ...about, chapters, list: listOf(state) }
  }

  async function makeFile(record: BookRecord, kind: unknown, asked: unknown, signal: AbortSignal) {
    const { name, ext, bytes, facts } = await make({ desk, record, signal, ...interiors }, kind, asked)
    const saved = await saveAs(name, ext, bytes, record.manuscript.file)
    if (!saved.ok) return saved
    if (facts.missed) toldOfLost(desk, record.id)
    return { ...saved, ...facts }
  }

  async function countPages(record: BookRecord, asked: unknown, signal: AbortSignal): Promise<PageCount> {
    const large = !!recordOf(asked).large
    const laid = await interiors.interiorOf(record, { large, trim: trimAsked(recordOf(asked).trim), signal })
    const before = !large && !recordOf(asked).look && interiors.storePages(record.id, laid)
    const { pages, gutter, size, words, trimId } = laid
    return { ok: true, pages, gutter, size, words, trim: trimId, large, ...before }
  }

  Object.assign(ctx.api, {
    'pub.checkState': ofTitle(record => view(record.id, checkShown(checks, record))),
    'pub.check': ofTitle(({ id }) => run(id)),
    'pub.checkDecide': ofTitle(({ id }, findings, verdict) => view(id, decide(desk, id, findings, verdict))),

    'pub.checkRead': ofTitle(async ({ id }, what, options): Promise<ReadStart> => {
      const started = await reads.start(id, what === 'facts' ? 'facts' : 'proof', options)
      return started ? { ...view(id), started } : { ...view(id), nothing: true }
    }),

    'pub.checkStop': guarded(id => {
      reads.stop(ctx.records.okId(id))
      titleOf(ctx, id)
      return { ok: true }
    }),

    'pub.manuscript': ofTitle(contents),

    'pub.chapter': ofTitle(async (record, asked) => {
      const n = asNumber(asked)
      const chapter = (await sources.source(record)).chapters[n - 1]
      if (!chapter) return refusal('That chapter is no longer there.')
      return { ok: true, n, title: chapter.title, text: cutText(chapter.text, LONGEST_CHAPTER) }
    }),

    'pub.manuscriptPick': ofTitle(({ id }) => pickFile(desk, id)),

    'pub.manuscriptClear': ofTitle(async ({ id }) => {
      await backToBook(desk, id)
      return { ok: true }
    }),

    'pub.make': ofTitle((record, kind, asked) =>
      making.run(record.id, signal => makeFile(record, kind, asked, signal)).catch(asCancelled),
    ),

    'pub.pages': ofTitle((record, asked) =>
      making.run(record.id, signal => countPages(record, asked, signal)).catch(asCancelled),
    ),

    'pub.makeStop': id => {
      making.stop(id)
      return { ok: true }
    },

    'pub.saveBytes': guarded((id, file) => saveBytes(ctx.records.okId(id), file)),
    'pub.saveZip': guarded((_id, folder) => saveZip(folder)),
    'pub.reveal': guarded(path => ({ ok: reveal(path) })),
  } satisfies Context['api'])

  ctx.manuscript = {
    source: sources.source,
    chapter: (record, n, list) => chapterNow(desk, record, n, lists.get(list)),
    shown: list => lists.get(list),
    bookFor: (record, options) => bookFor(desk, record, options),
    load: checks.load,
    view: id => view(id),
    run,
    saveAs,
    artFile: (id, picture) => artFile(ctx, id, picture),
    readArt: (id, picture) => readArt(ctx, id, picture),
    whileTitlesCome: work => whileTitlesCome(ctx, work),
    busy: reads.busy,
    stopAll() {
      reads.stopAll()
      making.stopAll()
    },
  }

  // The end waits for what was asked, and nobody is there to save the file.
  ctx.app.on('will-quit', making.stopAll)
  // Books read from Write are the account's.
  addForget(ctx, sources.forgetAll)
  addForget(ctx, () => lists.clear())
}
