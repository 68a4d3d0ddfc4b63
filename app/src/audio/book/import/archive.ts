import { unzipSync } from 'fflate'
import { MAX_BYTES, tooLarge } from './failures.ts'

/** Tools that don't mark names as UTF-8 mostly write them so all the same. */
function plainName(name: string) {
  if (!/[\u0080-\u00ff]/.test(name) || /[^\u0000-\u00ff]/.test(name)) return name
  const utf8 = Buffer.from(name, 'latin1').toString('utf8')
  return utf8.includes('\ufffd') ? name : utf8
}

/**
 * The entries of a ZIP archive that are wanted, by name; throws when the archive is broken. However much a small
 * archive claims to hold, no more is unpacked than the largest book.
 */
export function unpack(archive: Uint8Array, wanted: (name: string) => boolean) {
  let total = 0
  const files = unzipSync(archive, {
    filter({ name, originalSize }) {
      if (!wanted(plainName(name))) return false
      total += originalSize
      if (total > MAX_BYTES) throw tooLarge()
      return true
    },
  })
  return new Map(Object.entries(files).map(([name, bytes]) => [plainName(name), bytes]))
}
