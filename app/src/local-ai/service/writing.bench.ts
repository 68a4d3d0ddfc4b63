// What the suite adds to an answer: its first word, and a stream of 10,000 pieces, each beside a direct request to the
// same stand-in engine. Also what making the Local AI costs.
import { once } from 'node:events'
import { type IncomingMessage, request } from 'node:http'
import { asking, localAiForTest } from './local-ai.fixture.ts'
import { createLocalAi } from './local-ai.ts'
import { requestBody } from './request-body.ts'
import type { WritingRequest } from './types.ts'

const ROUNDS = 41
const PIECES = 10_000

interface Times {
  first: number
  whole: number
}

const { ai, options, end } = localAiForTest({ card: true })

/** The least that a client must do to have the words. */
async function direct(body: string): Promise<Times> {
  const began = performance.now()
  const headers = { 'Content-Type': 'application/json', ...ai.text.auth() }
  const sent = request({ socketPath: ai.text.socketPath, path: '/v1/chat/completions', method: 'POST', headers })
  const [response]: IncomingMessage[] = await once(sent.end(body), 'response')
  if (response.statusCode !== 200) throw new Error(`The engine answered ${response.statusCode}.`)
  let [rest, text, first] = ['', '', 0]
  response.setEncoding('utf8').on('data', (piece: string) => {
    const lines = (rest + piece).split('\n')
    rest = lines.pop() ?? ''
    for (const line of lines)
      if (line.startsWith('data: {')) text += JSON.parse(line.slice(6)).choices[0]?.delta.content ?? ''
    if (text) first ||= performance.now() - began
  })
  await once(response, 'end')
  return { first, whole: performance.now() - began }
}

async function throughSuite(asked: WritingRequest, pieces: number): Promise<Times> {
  const began = performance.now()
  let first = 0
  const { usage, looped } = await ai.complete(asked, { onText: () => (first ||= performance.now() - began) })
  if (looped || usage.completion_tokens !== pieces) throw new Error('The answer did not come whole.')
  return { first, whole: performance.now() - began }
}

const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]

async function compare(pieces: number, of: keyof Times) {
  // Short words that never repeat: the request has to fit the writer, and must not look like a loop.
  const words = Array.from({ length: pieces }, (_, n) => n.toString(36))
  const asked = { ...asking(`say ${words.join(' ')}`), max_tokens: PIECES }
  const body = JSON.stringify(requestBody(ai.active()!, asked))
  const [plain, suite]: number[][] = [[], []]
  const ways = [
    async () => plain.push((await direct(body))[of]),
    async () => suite.push((await throughSuite(asked, pieces))[of]),
  ]
  for (let round = 0; round < ROUNDS; round++) for (const way of ways.reverse()) await way()
  return [median(plain), median(suite)]
}

const ms = (time: number) => `${time.toFixed(1)} ms`

try {
  const began = performance.now()
  const second = createLocalAi(options)
  console.log(`making the Local AI: ${ms(performance.now() - began)}`)
  await second.shutdown()

  await ai.complete(asking('say Loaded'))
  const [word, ourWord] = await compare(20, 'first')
  console.log(`first word: ${ms(ourWord)}, direct ${ms(word)}: ${ms(ourWord - word)} added (limit 20)`)
  const [stream, ourStream] = await compare(PIECES, 'whole')
  const added = (100 * (ourStream / stream - 1)).toFixed(1)
  console.log(`10,000 pieces: ${ms(ourStream)}, direct ${ms(stream)}: ${added} % added (limit 5)`)
} finally {
  await end()
}
