// Hands a cover to the studio site, which keeps it with the Write book.

import { PersonError } from '../../common/errors.ts'
import { cutText } from '../../common/given.ts'
import { stringOf } from '../../common/values.ts'
import type { Context } from '../context.ts'
import { answerOf } from '../core/service-calls.ts'
import { randomTail } from './value-rules.ts'

const LIMIT_MS = 60_000

const signIn = () =>
  new PersonError('Open Write once so your books are signed in here, then try again.', { code: 'signin' })

/** With the cookies of the person's Write pages; a POST when there is a form. */
async function siteCall(ctx: Context, path: string, form?: { type: string; body: Uint8Array }) {
  try {
    const answer = await ctx.account!.siteSession().fetch(ctx.siteUrl(path), {
      ...(form && { method: 'POST', body: form.body }),
      headers: { Accept: 'application/json', ...(form && { 'Content-Type': form.type }) },
      cache: 'no-store',
      signal: AbortSignal.timeout(LIMIT_MS),
    })
    return { status: answer.status, json: (await answerOf(answer)) ?? {} }
  } catch (cause) {
    throw new PersonError('Can’t reach your books. Check your connection, then try again.', { cause })
  }
}

function formOf(bookId: string, token: string, jpeg: Uint8Array) {
  const boundary = `----quillane${Date.now().toString(36)}${randomTail(10)}`
  const field = (name: string) => `--${boundary}\r\nContent-Disposition: form-data; name="${name}"`
  const head = [
    `${field('project_id')}\r\n\r\n${bookId}\r\n`,
    `${field('csrf_token')}\r\n\r\n${token}\r\n`,
    `${field('cover')}; filename="cover.jpg"\r\nContent-Type: image/jpeg\r\n\r\n`,
  ]
  return {
    type: `multipart/form-data; boundary=${boundary}`,
    body: Buffer.concat([Buffer.from(head.join('')), jpeg, Buffer.from(`\r\n--${boundary}--\r\n`)]),
  }
}

/** Throws the person's sentence unless the site took it. */
export async function uploadCover(ctx: Context, bookId: string, jpeg: Uint8Array) {
  const asked = await siteCall(ctx, '/api/csrf-token.php')
  const token = asked.json.success === true && stringOf(asked.json.token)
  if (!token) throw signIn()
  const { status, json } = await siteCall(ctx, '/api/upload-cover.php', formOf(bookId, token, jpeg))
  if (status === 401) throw signIn()
  if (json.success !== true)
    throw new PersonError(cutText(json.error, 300) || 'The book wouldn’t take the cover. Try again.')
}
