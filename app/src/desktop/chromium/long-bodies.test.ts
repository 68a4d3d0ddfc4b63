import { expect, test } from 'vitest'
import { readMessage } from './long-bodies.ts'

/** As the browser writes it. */
const message = (body: string, ...entries: string[]) => ({
  method: 'Fetch.requestPaused',
  params: {
    requestId: 'r1',
    request: {
      url: 'https://x.example/api',
      headers: { 'X-Trap': '"postData":"', postData: 'a', bytes: 'b' },
      postData: body,
      hasPostData: true,
      postDataEntries: entries.map(entry => ({ bytes: Buffer.from(entry).toString('base64') })),
      mixedContentType: 'none',
    },
  },
  sessionId: 's1',
})

test('a long body is left out of the text, and its bytes are there for who asks', () => {
  const [one, other] = ['","hasPostData":\\"é'.repeat(70_000), 'x']
  const given = message(one + other, one, other)
  const { params, ...more } = readMessage(Buffer.from(JSON.stringify(given))) as typeof given
  expect(more).toEqual({ method: given.method, sessionId: 's1' })
  expect(params.request).toMatchObject({ ...given.params.request, postData: '' })
})

test('anything else is read whole', () => {
  const others = [
    message('a', 'a'),
    { method: 'Runtime.bindingCalled', params: { payload: '"postData":"'.repeat(1e5) } },
  ]
  for (const given of others) expect(readMessage(Buffer.from(JSON.stringify(given)))).toEqual(given)
})
