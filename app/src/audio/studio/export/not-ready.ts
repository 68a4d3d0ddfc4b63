import { PersonError } from '../../../common/errors.ts'
import type { NotReady } from '../types.ts'

/** A question for the person rather than a fault: the page lists the chapters and asks whether to export anyway. */
export class NotReadyError extends PersonError {
  readonly chapters: NotReady[]

  constructor(chapters: NotReady[]) {
    super('Some sentences aren’t recorded yet.', { code: 'not_ready', notReady: true })
    this.chapters = chapters
  }
}
