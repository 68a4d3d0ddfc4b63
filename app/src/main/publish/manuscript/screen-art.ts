// An e-book's pictures. A photo is kept as large as a printer needs it, and stores take a fee for each megabyte sold.

import { picture } from '../../../common/files/picture.ts'
import type { Pictures } from '../../../desktop/types.ts'

/** In pixels: as much as a reader's screen shows. */
const LONGEST = 2000
const QUALITY = 85
/** Where a PNG says what its pixels hold; this is colour without any transparency. */
const PNG_KIND = 25
const OPAQUE = 2

/**
 * The picture, no larger than an e-book needs it, and on white where its ground can be seen through: at night pages are as
 * black as ink. What can't be made smaller stays as it is.
 */
export async function forScreen(pictures: Pictures, bytes: Uint8Array): Promise<Uint8Array> {
  const found = await pictures.open(bytes).catch(() => null)
  if (!found) return bytes
  const isPng = picture(bytes)?.type === 'png'
  const isPhoto = !isPng || bytes[PNG_KIND] === OPAQUE
  const shown = isPhoto ? found : await found.opaque()
  if (Math.max(found.width, found.height) <= LONGEST) {
    if (shown !== found) return shown.png()
    // As the AI's artwork has it. Flat colours and lettering, which a JPEG blurs, are small as they are.
    const painted = isPng ? await found.jpeg(QUALITY) : bytes
    return painted.length < bytes.length / 2 ? painted : bytes
  }
  const small = await shown.scale(
    found.width >= found.height ? { width: LONGEST, quality: 'best' } : { height: LONGEST, quality: 'best' },
  )
  const made = await (isPhoto ? small.jpeg(QUALITY) : small.png())
  return made.length < bytes.length || shown !== found ? made : bytes
}
