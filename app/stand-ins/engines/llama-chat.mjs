// The stand-in writing engine's chat: one whole answer, or a stream of events as it is written.
//
// A last message that is one of these orders is obeyed: "say TEXT", "repeat" (the request itself), "wait MS",
// "end CODE or SIGNAL", "raw STATUS BODY", "drop". Any other is answered by `answers/`.
import { setTimeout as later } from 'node:timers/promises'

const ORDER = /^(?:(say) ([\s\S]*)|(raw) (\d{3}\b[\s\S]*)|(end) (\d+|SIG[A-Z]+)|(wait) (\d+)|(repeat|drop))$/

export const json = (answer, status, body) =>
  answer.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))

export const refuse = (answer, code, message) => json(answer, code, { error: { code, message } })

function orderIn(body) {
  const last = body.messages.at(-1).content
  const [, ...found] = ORDER.exec(typeof last === 'string' ? last : last[0].text) ?? []
  return found.filter(part => part !== undefined)
}

/** A word counts as a token here, in the answer; four characters in the question. */
function written(said, body) {
  const words = said.match(/\s*\S+\s*/g) ?? [said]
  const pieces = words.slice(0, body.max_tokens ?? words.length)
  const read = Math.ceil(JSON.stringify(body.messages).length / 4)
  return {
    pieces,
    finish_reason: pieces.length < words.length ? 'length' : 'stop',
    usage: { prompt_tokens: read, completion_tokens: pieces.length, total_tokens: read + pieces.length },
    timings: { prompt_n: read, prompt_per_second: 900, predicted_n: pieces.length },
  }
}

async function stream(answer, body, { pieces, finish_reason, usage, timings }, wordMs) {
  const send = event => answer.write(`data: ${JSON.stringify({ object: 'chat.completion.chunk', ...event })}\n\n`)
  const choice = (delta, finish_reason = null) => ({ choices: [{ index: 0, finish_reason, delta }] })
  answer.writeHead(200, { 'content-type': 'text/event-stream' })
  const begun = choice({ role: 'assistant', content: null })
  const total = usage.prompt_tokens
  if (body.return_progress)
    for (const processed of [0, total]) send({ ...begun, prompt_progress: { total, cache: 0, processed } })
  else send(begun)
  for (const content of pieces) {
    if (wordMs) await later(wordMs)
    if (answer.destroyed) return
    send(choice({ content }))
  }
  send(choice({}, finish_reason))
  send({ choices: [], timings, ...(body.stream_options?.include_usage && { usage }) })
  answer.end('data: [DONE]\n\n')
}

export async function chat(request, answer, host, { wordMs = 0 }) {
  const chunks = []
  for await (const chunk of request) chunks.push(chunk)
  const body = JSON.parse(Buffer.concat(chunks).toString())
  host.note?.(body)
  const [order, rest] = orderIn(body)
  if (order === 'end') return host.end(Number(rest) || rest)
  if (order === 'drop') return request.socket.destroy()
  if (order === 'raw') return answer.writeHead(Number(rest.slice(0, 3))).end(rest.slice(4))
  if (order === 'wait') await later(Number(rest))
  const ordered = { say: rest, repeat: JSON.stringify(body), wait: 'Once upon a time.' }
  const made = written(order ? ordered[order] : await host.answer(body), body)
  if (body.stream) return stream(answer, body, made, wordMs)
  const { pieces, finish_reason, usage, timings } = made
  await later(wordMs * pieces.length)
  const message = { role: 'assistant', content: pieces.join('') }
  json(answer, 200, { choices: [{ index: 0, finish_reason, message }], usage, timings })
}
