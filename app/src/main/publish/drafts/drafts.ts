// The Publish desk's words, drafted by the writer on this computer. A draft is a suggestion: nothing is saved here.

import { asText } from '../../../common/given.ts'
import type { BookRecord } from '../../../common/records/book-record.ts'
import { refusal } from '../../../common/result.ts'
import { recordOf } from '../../../common/values.ts'
import { makeWriter, type WriterName, type WriterQueue } from '../../ai/writer-queue.ts'
import type { Context } from '../../context.ts'
import { addForget } from '../../hooks.ts'
import { stoppable } from '../stoppable.ts'
import { publishGuard, tell, titleOf } from '../title.ts'
import { about, toldText } from './about.ts'
import { bio } from './bio.ts'
import { categories, keywords, taglines } from './choices.ts'
import type { Draft, DraftExtra, Drafted, DraftKind, KitKind } from './draft.ts'
import { KIT, kitPiece } from './kit-pieces.ts'
import { openingsOf } from './opening.ts'
import { artPrompt, DESCRIPTIONS, description } from './text-drafts.ts'

export interface PublishAi {
  writer: WriterQueue
  opening(record: BookRecord): Promise<string>
  about: typeof about
  busy(): boolean
  stopAll(): void
}

declare module '../../context.ts' {
  interface Context {
    publishAi: PublishAi
  }
  interface Api {
    /** `busy` while a draft of any title is being written or waits. */
    'pub.ai': () => { ok: true; writer: WriterName | null; busy: boolean }
    /** Drafts are written one at a time, in the order asked. */
    'pub.suggest': (kind: DraftKind, id: string, extra?: DraftExtra) => Drafted
    /** Every draft of the title; each answers the code 'stopped'. */
    'pub.stopSuggest': (id: string) => { ok: true }
  }
}

type Drafter = (draft: Draft) => Promise<Drafted>

const DRAFTERS = new Map<string, Drafter>([
  ...Object.entries(DESCRIPTIONS).map(([name, kind]): [string, Drafter] => [name, draft => description(draft, kind)]),
  ...(Object.keys(KIT) as KitKind[]).map((kind): [string, Drafter] => [kind, draft => kitPiece(draft, kind)]),
  ['art-prompt', artPrompt],
  ['bio', bio],
  ['tagline', taglines],
  ['keywords', keywords],
  ['categories', categories],
])

const SAY_MORE = 'Say what the book is about first: a few lines in “What it is about” are enough.'

export function publishAi(ctx: Context) {
  const { guarded } = publishGuard(ctx)
  const writer = makeWriter(ctx, 'publish')
  const openings = openingsOf(ctx)
  // A Stop must also reach a draft that is still reading its book, and has put no question yet.
  const drafting = stoppable()

  async function chapterOf(record: BookRecord, n: number, list: unknown) {
    try {
      return await ctx.manuscript.chapter(record, n, list)
    } catch {
      return ''
    }
  }

  async function suggest(kind: string, record: BookRecord, extra: unknown, signal: AbortSignal) {
    if (!writer.who()) return refusal('Set up a writer on this computer first. It is free.', 'no_writer')
    const opening = await openings.opening(record)
    if (!toldText(record) && !opening && kind !== 'bio' && kind !== 'art-prompt')
      return refusal(openings.whyUnread(record) ?? SAY_MORE, 'nothing')
    const drafter = DRAFTERS.get(kind)
    if (!drafter) return refusal('Unknown.')

    const { id } = record
    const shared = { group: `suggest:${id}`, signal, onWait: () => tell(ctx, { type: 'waiting', id, kind }) }
    return drafter({
      record,
      opening,
      extra: recordOf(extra),
      ask: (system, user, question) => writer.ask(system, user, { ...question, ...shared }),
      chapter: n => chapterOf(record, n, recordOf(extra).list),
    })
  }

  Object.assign(ctx.api, {
    'pub.ai': () => ({ ok: true, writer: writer.who(), busy: writer.busy() }),

    'pub.suggest': guarded((kind, id, extra) => {
      const record = titleOf(ctx, id)
      return drafting.run(record.id, signal => suggest(asText(kind), record, extra, signal))
    }),

    'pub.stopSuggest': id => {
      drafting.stop(id)
      return { ok: true }
    },
  } satisfies Context['api'])

  ctx.publishAi = {
    writer,
    opening: openings.opening,
    about,
    busy: writer.busy,
    stopAll() {
      drafting.stopAll()
      writer.stop()
    },
  }

  addForget(ctx, openings.forgetAll)
}
