// The writers as the rows of AI set-up. Manga lists its script writers with them too.

import { plural } from '../../common/text.ts'
import { edition } from '../../local-ai/drawing/engine-safety.ts'
import * as guide from '../../local-ai/service/model-guide.ts'
import type { ModelView, WriterView } from '../../local-ai/service/types.ts'
import { jobView } from './job-view.ts'
import type { ModelRow } from './types.ts'

const isAdult = (writer: WriterView) => writer.content === 'uncensored'

function howItWrites({ noChapters, memoryTight, chapterMinutes, minutes }: WriterView) {
  if (noChapters) return 'For ideas and short edits here: it can’t hold a whole chapter at once'
  if (memoryTight) return 'A tight fit: it may be stopped when memory runs low'
  return `About ${plural(chapterMinutes || minutes, 'minute')} a chapter`
}

export function writerNote(writer: WriterView) {
  if (writer.own) return 'Your own file'
  if (writer.fit === 'no') return 'Too large for this computer'
  return `${isAdult(writer) ? 'For adults · ' : ''}${howItWrites(writer)}`
}

function downloadOf(writer: WriterView, { jobs }: ModelView): Pick<ModelRow, 'state' | 'pct' | 'text' | 'error'> {
  const job = jobs.find(({ id }) => id === writer.id)
  const shown = job && jobView(job)
  const state = writer.installed ? 'installed' : 'none'
  if (!shown || shown.state === 'done' || shown.state === 'cancelled') return { state, pct: 0, text: '', error: '' }
  // An update that failed leaves the writer as it was.
  return { ...shown, state: shown.state === 'error' && writer.installed ? state : shown.state }
}

function rowOf(writer: WriterView, view: ModelView): ModelRow {
  const { id, name, own, sizeGB, sharedFrom } = writer
  return {
    id,
    name: isAdult(writer) && !/uncensored/i.test(name) ? `${name} (uncensored)` : name,
    size: own || !sizeGB ? '' : `${sizeGB} GB`,
    note: writerNote(writer),
    ...downloadOf(writer, view),
    active: writer.installed && id === view.active,
    recommended: id === view.recommended,
    fits: writer.fit !== 'no',
    adult: isAdult(writer),
    ...(sharedFrom && { keptBy: sharedFrom }),
    ...guide.writer(writer),
  }
}

const GROUPS: readonly ((row: ModelRow) => boolean)[] = [
  row => row.recommended,
  row => row.active,
  row => row.state !== 'none',
  row => row.fits && !row.adult,
  row => row.fits,
  () => true,
]

const groupOf = (row: ModelRow) => GROUPS.findIndex(holds => holds(row))

export const writerRows = (view: ModelView) =>
  view.writers
    .filter(writer => (writer.installed || !writer.retired) && !(edition.macAppStore && isAdult(writer)))
    .map(writer => rowOf(writer, view))
    .sort((a, b) => groupOf(a) - groupOf(b))
