import { expect, test } from 'vitest'
import type { Fetch } from '../../desktop/types.ts'
import { callService } from './service-calls.ts'

const MB = 1024 * 1024

test.each([
  ['an object', ['{"ok":', 'true}'], { ok: true }],
  ['an empty one, as the services write it', ['[]'], {}],
  ['a bare value', ['7'], null],
  ['a page', ['<html>'], null],
])('%s', async (_, pieces, json) => {
  const fetch: Fetch = async () => new Response(pieces.join(''), { status: 202 })
  expect(await callService(fetch, 'https://service.example/', {})).toEqual({ status: 202, json })
})

test('an answer without an end is given up, and read no further', async () => {
  const blanks = new Uint8Array(MB).fill(32)
  let sent = 0
  let isClosed = false
  const body = new ReadableStream({
    pull(controller) {
      sent++
      controller.enqueue(blanks)
    },
    cancel() {
      isClosed = true
    },
  })
  const fetch: Fetch = async () => new Response(body)
  expect(await callService(fetch, 'https://service.example/', {})).toEqual({ status: 200, json: null })
  expect([sent < 80, isClosed]).toEqual([true, true])
})
