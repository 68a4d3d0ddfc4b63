/*
 * Turns Node's requests into plain values and builds the answers that the site's calls give back.
 * `readAsk` collects the whole body first and then derives cookies, bearer token and fields, so a
 * route gets everything at once and does no reading itself. Routes return an `Answer`, mostly
 * through `json`, `redirect` or `page`, which only describe it: nothing here writes to a
 * connection.
 */
import type { IncomingMessage } from 'node:http'

export type Json = Record<string, unknown>

export interface Ask {
  method: string
  url: URL
  headers: IncomingMessage['headers']
  cookies: Map<string, string>
  /** The token after "Bearer", or ''. */
  bearer: string
  /**
   * The raw bytes, for uploads, whose form `fields` does not cover.
   */
  body: Buffer
  /** The body's fields, from JSON or a form. */
  fields: Json
}

export interface Answer {
  status?: number
  headers?: Record<string, string | string[]>
  body?: string | Uint8Array
}

/** Keys are a method and a path; a path that ends in `*` takes all that begin so. */
export type Routes = Record<string, (ask: Ask) => Answer | Promise<Answer>>

/**
 * Never throws: an empty or broken body gives no fields. Form values are all strings, and of a
 * repeated name the last one counts; JSON keeps its types, so callers check them.
 */
function readFields(type: string, body: Buffer): Json {
  if (type.includes('x-www-form-urlencoded')) return Object.fromEntries(new URLSearchParams(body.toString()))
  try {
    const value: unknown = JSON.parse(body.toString())
    return typeof value === 'object' && value !== null ? (value as Json) : {}
  } catch {
    return {}
  }
}

export async function readAsk(request: IncomingMessage, origin: string): Promise<Ask> {
  const parts: Buffer[] = []
  for await (const part of request) parts.push(part)
  const body = Buffer.concat(parts)
  const { headers, method = 'GET', url = '/' } = request
  const pairs = headers.cookie?.split('; ') ?? []
  const cookies = pairs.map(pair => {
    // Only the first `=` divides, so "a=b=c" is the cookie "a" with the value "b=c".
    const at = pair.indexOf('=')
    return [pair.slice(0, at), pair.slice(at + 1)] as const
  })
  return {
    method,
    url: new URL(url, origin),
    headers,
    cookies: new Map(cookies),
    bearer: /^Bearer (\S+)$/.exec(headers.authorization ?? '')?.[1] ?? '',
    body,
    fields: readFields(headers['content-type'] ?? '', body),
  }
}

/**
 * Headers given by the caller come last and replace the defaults of the same spelling.
 */
export const json = (body: Json, status = 200, headers: Answer['headers'] = {}): Answer => ({
  status,
  headers: { 'Content-Type': 'application/json; charset=utf-8', 'Cache-Control': 'no-store', ...headers },
  body: JSON.stringify(body),
})

export const redirect = (to: string, headers: Answer['headers'] = {}): Answer => ({
  status: 302,
  headers: { Location: to, ...headers },
})

/**
 * Quotes are included so that the result also fits inside an attribute: `"` becomes `&#34;`.
 */
export const escapeHtml = (text: string) => text.replace(/[&<>"']/g, character => `&#${character.charCodeAt(0)};`)

interface PageOptions {
  /** The anti-forgery token that the page's own requests send back. */
  csrf?: string
  head?: string
  /** Classes of the body. */
  kind?: string
}

/**
 * Title and token are escaped here; `main`, `head` and `kind` go in as they are, so callers escape
 * any text within them.
 */
export const page = (title: string, main: string, { csrf = '', head = '', kind = '' }: PageOptions = {}): Answer => ({
  headers: { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' },
  body: `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)}</title>
<link rel="stylesheet" href="/assets/css/site.css">
<script src="/assets/js/site.js"></script>
${head}
</head>
<body class="${kind}" data-xt-csrf="${escapeHtml(csrf)}">
${main}
</body>
</html>`,
})
