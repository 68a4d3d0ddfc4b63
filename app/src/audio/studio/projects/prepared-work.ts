import type { StudioCore } from '../core.ts'
import type { Draft } from '../long-jobs.ts'

/** Without it the person's edits would be gone, or the reading of many pages. */
export const isWorkedOn = ({ edited, source }: Pick<Draft, 'edited' | 'source'>) => !!edited || source.kind === 'url'

export const hasPreparedWork = (studio: StudioCore) => [...studio.drafts.values()].some(isWorkedOn)
