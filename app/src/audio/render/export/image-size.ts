import { pictureSize } from '../../../common/files/picture-size.ts'
import { readAll, withFile } from '../../sound/files.ts'

/** More than any picture keeps before its size. */
const FRONT = 4 * 1024 * 1024

/** The size of a PNG or JPEG picture in pixels; null for anything else. */
export function imageSize(file: string) {
  try {
    const front = Buffer.alloc(FRONT)
    const read = withFile(file, 'r', handle => readAll(handle, front, FRONT, 0))
    return pictureSize(front.subarray(0, read))
  } catch {
    return null
  }
}
