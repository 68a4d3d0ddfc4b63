import { tooMuch } from './failures.ts'

const MB = 1024 * 1024
/** What a book's fonts and pages may unpack to at one time, beside some copies of the file itself. */
const MOST_UNPACKED = 200 * MB
/** Of one stream, whose every byte may take many times its room once it is read. */
const largestStream = (fileSize: number) => Math.max(fileSize, Math.min(32 * MB, 2 * MB + 8 * fileSize))

/**
 * Runs the PDF reader with a limit on its byte arrays, which a thread's own limits leave out. A stream may be packed
 * several times over and under a cipher, and the reader unpacks it whole in one go: where it asks for the room is the
 * only place to refuse. For a thread that does nothing else, as the constructor is everybody's.
 */
export function withinMemory<Made>(fileSize: number, work: () => Promise<Made>) {
  const plain = Uint8Array
  let isExceeded = false
  globalThis.Uint8Array = new Proxy(plain, {
    construct(target, args, made) {
      const [size] = args
      if (typeof size === 'number' && size >= MB) {
        isExceeded ||=
          size > largestStream(fileSize) || process.memoryUsage().arrayBuffers + size > MOST_UNPACKED + 4 * fileSize
        if (isExceeded) throw tooMuch()
      }
      return Reflect.construct(target, args, made === Uint8Array ? target : made)
    },
  })
  return work().finally(() => {
    globalThis.Uint8Array = plain
    // The reader passes over a stream that fails, and goes on without its text.
    if (isExceeded) throw tooMuch()
  })
}
