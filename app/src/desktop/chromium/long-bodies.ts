// The browser tells of each request with its whole body, twice. A comic's save is tens of megabytes: as one text it would
// hold up the suite for a second, so the body is cut out first and read only by who asks for it.

import { recordOf } from '../../common/values.ts'

const LONG = 2 ** 20
const METHOD = '"method":"Fetch.requestPaused"'
/**
 * A quote inside a JSON text has a backslash before it, so none of these can stand in one. Nor do the first and the third
 * stand among the headers, which a page may name as it likes.
 */
const [AS_TEXT, TEXT_ENDS, ENTRIES, AS_BYTES] = [
  '},"postData":"',
  '","hasPostData":',
  '"postDataEntries":[',
  '"bytes":"',
]

/** A message as JSON gives it; the bytes of a long body are made into text when they are read. */
export function readMessage(message: Buffer): unknown {
  if (message.length < LONG || message.subarray(0, 200).indexOf(METHOD) < 0) return JSON.parse(message.toString())
  const kept: Buffer[] = []
  const bodies: Buffer[] = []
  let from = 0
  const cut = (start: number, end: number) => {
    kept.push(message.subarray(from, start))
    from = end
    return message.subarray(start, end)
  }
  const text = message.indexOf(AS_TEXT)
  const textEnd = text < 0 ? -1 : message.indexOf(TEXT_ENDS, text)
  if (textEnd > 0) cut(text + AS_TEXT.length, textEnd)
  const entries = message.indexOf(ENTRIES, from)
  const nextBytes = () => (entries < 0 ? -1 : message.indexOf(AS_BYTES, Math.max(entries, from)))
  for (let at = nextBytes(); at >= 0; at = nextBytes()) {
    const start = at + AS_BYTES.length
    bodies.push(cut(start, message.indexOf('"', start)))
  }
  const read: unknown = JSON.parse(Buffer.concat([...kept, message.subarray(from)]).toString())
  const request = recordOf(recordOf(recordOf(read).params).request)
  if (bodies.length)
    request.postDataEntries = bodies.map(body => ({
      get bytes() {
        return body.toString('latin1')
      },
    }))
  return read
}
