// How long a picture takes, in words.

import { plural } from '../../../../common/text.ts'
import type { CoverAi } from '../../../../main/covers/types.ts'

export const timeInWords = (seconds: number) =>
  seconds < 90 ? plural(Math.max(1, Math.round(seconds)), 'second') : `${Math.round(seconds / 60)} minutes`

/** '' until a picture was timed. */
export const artSecs = ({ art }: CoverAi) => (art?.secs ? `about ${timeInWords(art.secs)}` : '')

export const artTime = (ai: CoverAi) => artSecs(ai) && ` New artwork takes ${artSecs(ai)} on this computer.`

/** The usual seconds, with one more picture counted in. */
export const paceAfter = (usual: number, seconds: number) => (usual ? Math.round((3 * usual + seconds) / 4) : seconds)
