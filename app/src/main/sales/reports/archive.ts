// The parts of a ZIP archive, none of them taken at its word: not its size, and not that it is sound.

import { type UnzipFileInfo, unzipSync } from 'fflate'
import { PersonError } from '../../../common/errors.ts'
import { zipSum } from '../../../common/files/zip-sum.ts'
import { nextTag } from './xml.ts'

/** The most that a report may unpack to, all the parts of a workbook that are read together. */
export const MAX_PART = 400 * 1024 * 1024

export const NOT_OPENED = 'This spreadsheet couldn’t be opened. Download the report again and bring that in.'
const TOO_LARGE = 'This spreadsheet is too large to read.'

/** The checksum that the archive's directory gives for a file, which fflate leaves unread. */
function statedChecksum(archive: Buffer, name: string) {
  const wanted = Buffer.from(name)
  for (let at = archive.lastIndexOf(wanted); at >= 46; at = archive.lastIndexOf(wanted, at - 1)) {
    const entry = at - 46
    const isEntry = archive.readUInt32LE(entry) === 0x02014b50 && archive.readUInt16LE(entry + 28) === wanted.length
    if (isEntry) return archive.readUInt32LE(entry + 16)
  }
  return null
}

/** Whether an XML text goes on to the end of its root element. */
function isWhole(xml: string) {
  const last = nextTag(xml, xml.lastIndexOf('<'))
  let root = nextTag(xml, 0)
  while (root && /^[?!]/.test(root.name)) root = nextTag(xml, root.end)
  return !!last && !!root && (last.closes ? last.name === root.name : last.start === root.start && root.empty)
}

/** Opens an archive of XML parts. Fails with a sentence for the person, as does reading a part that is not sound. */
export function archive(bytes: Uint8Array) {
  const whole = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const files = new Map<string, UnzipFileInfo>()
  const unzip = (filter: (file: UnzipFileInfo) => boolean) => {
    try {
      return unzipSync(bytes, { filter })
    } catch (cause) {
      throw new PersonError(NOT_OPENED, { cause })
    }
  }
  unzip(file => files.set(file.name, file) && false)
  let left = MAX_PART

  /** '' when the archive lacks the part. Never more than the declared size is unpacked. */
  function part(path: string) {
    const declared = files.get(path)?.originalSize
    if (declared === undefined) return ''
    if (declared > left) throw new PersonError(TOO_LARGE)
    left -= declared
    const unpacked = unzip(file => file.name === path)[path] ?? new Uint8Array()
    const xml = Buffer.from(unpacked.buffer, unpacked.byteOffset, unpacked.byteLength).toString('utf8')
    const stated = statedChecksum(whole, path)
    if (stated === null || stated === zipSum(unpacked)) return xml
    // A part that is larger than the archive says breaks off at the size it was said to have.
    throw new PersonError(unpacked.length === declared && !isWhole(xml) ? TOO_LARGE : NOT_OPENED)
  }
  return { names: [...files.keys()], part }
}
