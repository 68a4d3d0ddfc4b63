import type { Page, SchemeHandler } from '../page-types.ts'
import type { EventOf, Session } from './connection.ts'
import type { Desk } from './desk.ts'
import { answerScheme, type PlainAnswer } from './scheme-answer.ts'

type Paused = EventOf<'Fetch.requestPaused'>

export async function wholeBody({ body }: PlainAnswer) {
  if (!body || body instanceof Uint8Array) return body
  const chunks: Uint8Array[] = []
  for await (const chunk of body as AsyncIterable<Uint8Array>) chunks.push(chunk)
  return new Uint8Array(Buffer.concat(chunks))
}

/** Answers a held request for one of the suite's own schemes. */
export async function answerForPage(
  desk: Desk,
  session: Session,
  { requestId, request, resourceType }: Paused,
  handler: SchemeHandler,
  page: Page | null,
) {
  const scheme = request.url.slice(0, request.url.indexOf(':'))
  if (resourceType === 'Media' && desk.schemes.get(scheme)?.stream) {
    const location = await desk.media.place(request.url, handler, page)
    session.tell('Fetch.fulfillRequest', {
      requestId,
      responseCode: 307,
      responseHeaders: [{ name: 'location', value: location }],
    })
    return
  }
  const answer = await answerScheme(handler, {
    method: request.method,
    address: request.url,
    headers: request.headers,
    page,
  })
  const body = await wholeBody(answer)
  session.tell('Fetch.fulfillRequest', {
    requestId,
    responseCode: answer.status,
    responseHeaders: Object.entries(answer.headers).map(([name, value]) => ({ name, value })),
    body: body ? Buffer.from(body.buffer, body.byteOffset, body.byteLength).toString('base64') : undefined,
  })
}

/** A policy that lets a page play a scheme lets it play the same sound from where the suite serves it. */
export function widened(policy: string, schemes: string[], origin: string) {
  const parts = policy.split(';')
  const names = parts.map(part => part.trim().split(/\s+/)[0].toLowerCase())
  const at = names.includes('media-src') ? names.indexOf('media-src') : names.indexOf('default-src')
  if (at === -1 || !schemes.some(scheme => parts[at].split(/\s+/).includes(`${scheme}:`))) return policy
  if (names[at] === 'media-src') parts[at] = `${parts[at].trimEnd()} ${origin}`
  else parts.push(` media-src ${parts[at].trim().slice('default-src'.length).trim()} ${origin}`)
  return parts.join(';')
}

const POLICY = 'content-security-policy'
const META = /(<meta\s[^>]*http-equiv\s*=\s*["']?content-security-policy["']?[^>]*?content\s*=\s*)("[^"]*"|'[^']*')/gi

export interface Fit {
  /** Schemes that the suite serves as sound from an origin of its own. */
  schemes: string[]
  origin: string
  /** What the document may not do, as a permissions policy. */
  refused: string
}

/**
 * True: the document was passed on with other policies than its own. The engine reads a policy from the headers of what it is
 * given whole, not from headers that are changed on the way, so the body always comes along.
 */
export async function fitPolicy(session: Session, event: Paused, { schemes, origin, refused }: Fit) {
  const { requestId, responseStatusCode = 200, responseHeaders = [], request } = event
  if (responseStatusCode >= 300 && responseStatusCode < 400) return false
  const headers = responseHeaders.map(({ name, value }) => ({
    name,
    value: name.toLowerCase() === POLICY ? widened(value, schemes, origin) : value,
  }))
  const inHeader = headers.some(({ value }, index) => value !== responseHeaders[index].value)
  const type = responseHeaders.find(({ name }) => name.toLowerCase() === 'content-type')?.value ?? ''
  if (!inHeader && !type.includes('html') && !/^file:.*\.html?([?#]|$)/i.test(request.url)) return false
  const { body, base64Encoded } = await session.send('Fetch.getResponseBody', { requestId })
  // One byte a letter, so that whatever the page's encoding is comes out as it went in.
  const text = Buffer.from(body, base64Encoded ? 'base64' : 'utf8').toString('latin1')
  const changed = text.replace(META, (_all, start: string, quoted: string) => {
    const quote = quoted[0]
    return start + quote + widened(quoted.slice(1, -1), schemes, origin) + quote
  })
  if (!inHeader && changed === text && !refused) return false
  if (refused) headers.push({ name: 'permissions-policy', value: refused })
  session.tell('Fetch.fulfillRequest', {
    requestId,
    responseCode: responseStatusCode,
    responseHeaders: headers.filter(({ name }) => !/^content-(length|encoding)$/i.test(name)),
    body: Buffer.from(changed, 'latin1').toString('base64'),
  })
  return true
}
