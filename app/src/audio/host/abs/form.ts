// A multipart form whose files are read from the disk while it goes out: an audiobook is too large to hold.

import { randomBytes } from 'node:crypto'

export interface FormFile {
  name: string
  type: string
  size: number
  /** Exactly `size` bytes. */
  read: () => AsyncIterable<Uint8Array> | Iterable<Uint8Array>
}

const quoted = (name: string) => `"${name.replace(/["\r\n]/g, encodeURIComponent)}"`

/** The fields in their order, then the files under the names "0", "1" … */
export function multipart(fields: readonly (readonly [name: string, value: string])[], files: readonly FormFile[]) {
  const boundary = `----QuillaneForge${randomBytes(16).toString('hex')}`
  const head = (name: string) => `--${boundary}\r\nContent-Disposition: form-data; name=${quoted(name)}`
  const pieces = [
    ...fields.map(([name, value]) => Buffer.from(`${head(name)}\r\n\r\n${value}\r\n`)),
    ...files.flatMap((file, n) => [
      Buffer.from(`${head(String(n))}; filename=${quoted(file.name)}\r\nContent-Type: ${file.type}\r\n\r\n`),
      file,
      Buffer.from('\r\n'),
    ]),
    Buffer.from(`--${boundary}--\r\n`),
  ]
  const length = pieces.reduce((sum, piece) => sum + ('size' in piece ? piece.size : piece.length), 0)

  async function* bytes() {
    for (const piece of pieces) yield* 'size' in piece ? piece.read() : [piece]
  }
  const source = bytes()

  return {
    headers: { 'Content-Type': `multipart/form-data; boundary=${boundary}`, 'Content-Length': String(length) },
    body: new ReadableStream<Uint8Array>({
      async pull(controller) {
        const { done, value } = await source.next()
        if (done) controller.close()
        else controller.enqueue(value)
      },
    }),
    /** Lets go of the file in hand, when the server did not take it all. */
    close: () => source.return(),
  }
}
