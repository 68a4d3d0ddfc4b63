import type { StudioCore } from '../core.ts'

/** A quit would cost the person's edits, or the reading of many pages. */
export const hasPreparedWork = (studio: StudioCore) =>
  [...studio.drafts.values()].some(({ edited, source }) => edited || source.kind === 'url')
