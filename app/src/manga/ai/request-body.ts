// What a request to the site says it is for. Only what the site would take for the request's own `action` counts: the
// same word inside a panel's description or a file must not get a request past the guard. All that is looked for is
// ASCII.

type Body = Uint8Array | null | undefined

const READ_BYTES = 256 * 1024
const ACTION = /^[a-z_]{1,40}/
const JSON_MEMBER = /^"action"\s*:\s*(?:"([a-z_]{1,40})")?/
const FORM_FIELD = /(?:^|&)action=(?:([a-z_]{1,40})(?=&|$))?/g
const DESIGN_SHEET = /"purpose"\s*:\s*"character_sheet"/
const LONGEST_BOUNDARY = 80
const LONGEST_HEAD = 1_024
const LONGEST_MEMBER = 256
const [QUOTE, BACKSLASH, LETTER_A] = Buffer.from('"\\a')
/** By a character's code: one level deeper, or one up. */
const DEPTH = Int8Array.from({ length: 256 }, (_, code) => {
  const sign = String.fromCharCode(code)
  return Number('{['.includes(sign)) - Number('}]'.includes(sign))
})

const bufferOf = (body: Body) => (body ? Buffer.from(body.buffer, body.byteOffset, body.length) : Buffer.alloc(0))
const isMultipart = (body: Buffer) => body.toString('latin1', 0, 2) === '--'

/** Where the texts at the top begin that may be the word. By hand: the JSON may be cut off, and parsing takes too long. */
function likelyNames(json: Uint8Array) {
  const [{ length }, depthOf, quote, backslash] = [json, DEPTH, QUOTE, BACKSLASH]
  const found: number[] = []
  let depth = 0
  for (let at = 0; at < length; at++) {
    let code = json[at]
    if (code !== quote) {
      depth += depthOf[code]
      continue
    }
    if (depth === 1 && json[at + 1] === LETTER_A) found.push(at)
    while (++at < length) {
      code = json[at]
      if (code === quote) break
      if (code === backslash) at++
    }
  }
  return found
}

/** The fields of a multipart form that are no files, however large the files between them are. */
function* fieldsOf(body: Buffer) {
  const boundary = /^--[^\r\n]+/.exec(body.toString('latin1', 0, LONGEST_BOUNDARY))?.[0] ?? '--'
  for (let from = boundary.length; from < body.length; ) {
    const next = body.indexOf(`\n${boundary}`, from, 'latin1')
    const part = body.subarray(from, next < 0 ? body.length : next)
    from += part.length + 1 + boundary.length
    const head = /^.*?\r?\n\r?\n/s.exec(part.toString('latin1', 0, LONGEST_HEAD))?.[0]
    if (!head || /;\s*filename/i.test(head)) continue
    const name = /;\s*name="([^"]*)"/i.exec(head)?.[1]
    yield { name, value: part.subarray(head.length, head.length + READ_BYTES) }
  }
}

/** '' stands for a value that is no action's name. */
function actionsIn(body: Buffer) {
  if (isMultipart(body))
    return [...fieldsOf(body)]
      .filter(({ name }) => name === 'action')
      .map(({ value }) => ACTION.exec(value.toString('latin1'))?.[0] ?? '')
  const read = body.subarray(0, READ_BYTES)
  const found = /^\s*[{[]/.test(read.toString('latin1', 0, LONGEST_HEAD))
    ? likelyNames(read).map(at => JSON_MEMBER.exec(read.toString('latin1', at, at + LONGEST_MEMBER)))
    : [...read.toString('latin1').matchAll(FORM_FIELD)]
  return found.filter(member => member !== null).map(([, action = '']) => action)
}

/** A request that names two names none: the site may take either. */
export const theOneAction = ([first = '', ...others]: readonly string[]) =>
  others.every(other => other === first) ? first : ''

export const actionIn = (body: Body) => theOneAction(actionsIn(bufferOf(body)))

export function isDesignSheet(given: Body) {
  const body = bufferOf(given)
  const parts = isMultipart(body) ? [...fieldsOf(body)].map(({ value }) => value) : [body]
  return parts.some(part => DESIGN_SHEET.test(part.toString('latin1', 0, READ_BYTES)))
}
