import { expect, test, vi } from 'vitest'
import type { Script } from '../../../stand-ins/engines/llama-server.ts'
import { asking, type TestLocalAi, testWriter } from './local-ai.fixture.ts'
import { failureOf, STOPPED, start } from './tests.fixture.ts'

const [FIRST, OTHER] = [testWriter('first'), testWriter('other')]

/** Two rooms, on a computer whose card writes and draws at once: nothing but the writer's owner keeps them apart. */
async function rooms(script: Script = { ms: 300 }) {
  const made = start({ card: true, installed: [FIRST, OTHER] })
  const { ai } = made
  for (const writer of [FIRST, OTHER]) made.script(writer, script)
  await ai.info()
  const say = (content: string, signal?: AbortSignal) =>
    ai.complete(asking(`say ${content}`), { signal }).then(answer => answer.content)
  const chat = (content: string, { writer = FIRST.id, sees = false, signal }: ChatOptions = {}) => {
    const model = { ...ai.model(writer)!, ...(sees && { _mmproj: 'llm/eye.gguf' }) }
    return ai
      .chat(model, { messages: [{ role: 'user', content: `say ${content}` }] }, { signal })
      .then(({ text }) => text)
  }
  return { made, ai, say, chat }
}

interface ChatOptions {
  writer?: string
  sees?: boolean
  signal?: AbortSignal
}

const loads = ({ writerRuns }: TestLocalAi) =>
  writerRuns().map(({ args }) => {
    const [, id] = /([\w-]+)\.gguf/.exec(args[args.indexOf('-m') + 1]!) ?? []
    return args.includes('--mmproj') ? `${id} that sees` : id
  })

test.each([
  ['another writer', { writer: OTHER.id }, ['first', 'other']],
  ['one that reads pictures', { sees: true }, ['first', 'first that sees']],
])(
  'a chapter that loads and a chat that asks for %s are both answered, in the order of asking',
  async (_, asks, order) => {
    const { made, ai, say, chat } = await rooms()
    const chapter = say('Chapter')
    await expect.poll(() => ai.text.state).toBe('starting')
    expect(await Promise.all([chapter, chat('Chat', asks)])).toEqual(['Chapter', 'Chat'])
    expect(loads(made)).toEqual(order)

    await ai.text.stop()
    const first = chat('Chat', asks)
    await expect.poll(() => ai.text.state).toBe('starting')
    expect(await Promise.all([first, say('Chapter')])).toEqual(['Chat', 'Chapter'])
  },
)

test('who waits for the writer is not passed by those who ask again and again', async () => {
  const { ai, say, chat } = await rooms({ ms: 50, wordMs: 40 })
  const done: string[] = []
  const note = (text: string) => done.push(text)
  async function book() {
    for (let n = 0; n < 5; n++) await say(`${n}`).then(note)
  }
  // The engine is never without a question.
  const books = [book(), book(), book()]
  await vi.waitUntil(() => ai.text.busy === 3, { interval: 5, timeout: 20_000 })
  await Promise.all([...books, chat('Chat', { writer: OTHER.id }).then(note)])
  expect(done.indexOf('Chat')).toBe(3)
  expect(done).toHaveLength(16)
})

test('a Stop leaves the line, and what others load or ask goes on', async () => {
  const { made, ai, say, chat } = await rooms()
  const stop = new AbortController()
  const chapter = say('Chapter')
  await expect.poll(() => ai.text.state).toBe('starting')
  const waiting = failureOf(chat('Chat', { writer: OTHER.id, signal: stop.signal }))
  const last = say('Last')
  stop.abort()
  expect(await waiting).toMatchObject(STOPPED)
  expect([await chapter, await last, loads(made)]).toEqual(['Chapter', 'Last', ['first']])
  expect([ai.isWriterLent(), ai.writing]).toEqual([false, 0])
})

test('a chat short of memory waits once for room, without the writer', async () => {
  const { made, ai, say, chat } = await rooms()
  made.memory.availableGB = 1
  ai.on('need-memory', () => {
    expect(ai.isWriterLent()).toBe(false)
    made.memory.availableGB = 28
  })
  expect(await chat('Chat')).toBe('Chat')
  expect(await say('Chapter')).toBe('Chapter')
})
