// Whether AI made a title's pictures can be seen: until the author answers it, the answer is what the cover really is.

import type { BookRecord } from '../../../common/book-record.ts'
import type { Context } from '../../context.ts'
import { coverProject } from './companions.ts'

/** The artwork in use, not one that was drawn and then given up for a photograph. */
function isCoverDrawn(ctx: Context, { parts }: BookRecord) {
  const cover = coverProject(ctx, parts.cover)
  const artwork = cover?.arts.find(({ file }) => file === cover.art)
  return !!artwork && !artwork.own && !!(artwork.model || artwork.prompt)
}

/** For everybody who is given the record; it is never stored like this, since the cover may change. */
export function withPictures<Given extends BookRecord>(ctx: Context, record: Given): Given {
  const { ai, art } = record
  const isAnswered = ai.images !== '' && !ai.unseen.includes('images')
  if (isAnswered || !(art.some(({ own }) => !own) || isCoverDrawn(ctx, record))) return record
  return { ...record, ai: { ...ai, images: 'generated', unseen: ai.unseen.filter(part => part !== 'images') } }
}
