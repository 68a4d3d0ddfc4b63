// What a request to the site says it is for. Only what the site would take for the request's own `action` counts: the
// same word inside a panel's description or a file must not get a request past the guard.

const READ_BYTES = 256 * 1024
const ACTION = '([a-z_]{1,40})'
const JSON_ACTION = new RegExp(`"action"\\s*:\\s*"${ACTION}"`, 'y')
const FORM_ACTION = new RegExp(`(?:^|&)action=${ACTION}(?:&|$)`)
const FIELD_ACTION = new RegExp(`^${ACTION}`)
const DESIGN_SHEET = /"purpose"\s*:\s*"character_sheet"/
const QUOTE = 0x22
const BACKSLASH = 0x5c
/** By a character's code: one level deeper, or one up. */
const DEPTH = Int8Array.from({ length: 256 }, (_, code) => {
  const sign = String.fromCharCode(code)
  return Number('{['.includes(sign)) - Number('}]'.includes(sign))
})
const LONGEST_BOUNDARY = 80
const LONGEST_HEAD = 1_024

/** The member at the top. Walked by hand: the text may be cut off, and parsing all of it would hold the request up. */
function actionOfJson(text: string) {
  let depth = 0
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (code !== QUOTE) {
      depth += DEPTH[code]
      continue
    }
    if (depth === 1) {
      JSON_ACTION.lastIndex = at
      const action = JSON_ACTION.exec(text)?.[1]
      if (action) return action
    }
    for (at++; at < text.length && text.charCodeAt(at) !== QUOTE; at++) if (text.charCodeAt(at) === BACKSLASH) at++
  }
  return ''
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
    yield { name, value: part.toString('latin1', head.length, head.length + READ_BYTES) }
  }
}

export function readBody(bytes: Uint8Array | null | undefined) {
  const body = bytes ? Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length) : Buffer.alloc(0)
  if (body.toString('latin1', 0, 2) === '--') {
    const fields = [...fieldsOf(body)]
    return {
      action: FIELD_ACTION.exec(fields.find(({ name }) => name === 'action')?.value ?? '')?.[1] ?? '',
      isDesignSheet: fields.some(({ value }) => DESIGN_SHEET.test(value)),
    }
  }
  // All that is looked for is ASCII.
  const text = body.toString('latin1', 0, READ_BYTES)
  return {
    action: /^\s*[{[]/.test(text) ? actionOfJson(text) : (FORM_ACTION.exec(text)?.[1] ?? ''),
    isDesignSheet: DESIGN_SHEET.test(text),
  }
}
