import { clamp, isRecord } from '../../common/values.ts'
import { TRIP_MESSAGE } from '../computer/guard.ts'
import { endOf, hasEnded, untilEnd } from '../programs/engine-process.ts'
import { oneDecimal } from '../units.ts'
import { contextOf, type Writer } from './text-launch.ts'
import type { AnsweringEngine } from './text-types.ts'
import { WriterError } from './writer-error.ts'

export interface ChatMessage {
  role: string
  content: string
  /** Pictures as data addresses. */
  images?: readonly unknown[]
}

export interface ChatRequest {
  messages: readonly ChatMessage[]
  maxTokens?: number
  temperature?: number
  /** The answer is to be a JSON object. */
  json?: boolean
}

export interface ChatAnswer {
  text: string
  seconds: number
  /** 0 when the engine did not say. */
  tokens: number
}

const MESSAGE_CHARS = 24_000
const MAX_PICTURES = 2
/** Half of a character, as cutting a text may leave it: the engine refuses a request that holds one. */
const HALVES = /\p{Surrogate}/gu
const PICTURE = /^data:image\/(?:png|jpeg|jpg|webp);base64,/

/** The writer's own short instruction, put first. */
export function withHint<M extends { role: string; content: string }>(messages: readonly M[], hint: string) {
  if (!hint) return [...messages]
  const [first, ...rest] = messages
  return first?.role === 'system'
    ? [{ ...first, content: `${hint}\n${first.content}` }, ...rest]
    : [{ role: 'system', content: hint }, ...messages]
}

const ROOM = { usual: 1_200, least: 64, most: 4_096, leastThinking: 512, mostThinking: 12_288 }
const CHARS_PER_TOKEN = 3.5
const MARGIN = 256

const anyAsText = (value: unknown) => (typeof value === 'string' ? value : value == null ? '' : String(value))

/** Tokens to allow for an answer. A writer that reasons first needs room for that too, within its context. */
export function answerRoom(
  model: Pick<Writer, 'reasoning' | 'defaults'>,
  request: Pick<ChatRequest, 'messages' | 'maxTokens'>,
) {
  const asked = Math.trunc(Number(request.maxTokens)) || ROOM.usual
  if (!model.reasoning) return clamp(asked, ROOM.least, ROOM.most)
  const prompt = request.messages.reduce(
    (sum, { content }) => sum + Math.min(anyAsText(content).length, MESSAGE_CHARS),
    0,
  )
  const left = contextOf(model) - Math.ceil(prompt / CHARS_PER_TOKEN) - MARGIN
  return Math.max(ROOM.leastThinking, Math.min(ROOM.mostThinking, asked * 3, left))
}

function partsOf(message: ChatMessage, sees: boolean) {
  const role = message.role === 'system' || message.role === 'assistant' ? message.role : 'user'
  const text = anyAsText(message.content).slice(0, MESSAGE_CHARS).replace(HALVES, '')
  const pictures =
    sees && role === 'user' && Array.isArray(message.images)
      ? message.images.filter(image => typeof image === 'string' && PICTURE.test(image)).slice(0, MAX_PICTURES)
      : []
  if (!pictures.length) return { role, content: text }
  const images = pictures.map(url => ({ type: 'image_url', image_url: { url } }))
  return { role, content: [{ type: 'text', text }, ...images] }
}

/** Asks for a JSON object. With most chat templates only a schema holds the writer to that. */
export const JSON_FORMAT = { type: 'json_object', schema: { type: 'object' } } as const

/** What the engine is asked. `sees`: it has a picture reader loaded. */
export function chatBody(model: Writer, request: ChatRequest, sees: boolean) {
  const own = model.defaults.temperature || 0.7
  const temperature =
    typeof request.temperature === 'number' && !Number.isNaN(request.temperature) ? request.temperature : own
  return {
    messages: withHint(request.messages, model.systemHint).map(message => partsOf(message, sees)),
    max_tokens: answerRoom(model, request),
    temperature: clamp(temperature, 0, 1.5),
    top_p: 0.9,
    stream: false,
    // The answer only. One writer's template ignores the first and thinks hardest unless told the second.
    chat_template_kwargs: { enable_thinking: false, reasoning_strength: 'low' },
    ...(request.json && { response_format: JSON_FORMAT }),
  }
}

const THINKING = [/<think>[\s\S]*?<\/think>/gi, /<\|channel\|?>\s*thought[\s\S]*?<\|?channel\|>/gi]

/** The answer without what a writer that thought anyway leaves around it. */
const withoutThinking = (text: string) => THINKING.reduce((rest, pattern) => rest.replace(pattern, ''), text).trim()

const member = (value: unknown, name: string) => (isRecord(value) ? value[name] : undefined)

function refusal(body: unknown) {
  const said = anyAsText(member(member(body, 'error'), 'message')).slice(0, 200)
  return new WriterError('chat', `The writing model refused the request${said ? `: ${said}` : '.'}`, { refused: true })
}

function readAnswer(body: unknown) {
  const choices = member(body, 'choices')
  const choice: unknown = Array.isArray(choices) ? choices[0] : undefined
  const message = member(choice, 'message')
  const text = anyAsText(member(message, 'content'))
  if (!text.trim() && (member(choice, 'finish_reason') === 'length' || member(message, 'reasoning_content')))
    throw new WriterError(
      'empty',
      'The writing model ran out of room before it answered. Try a shorter request, or choose another writer.',
    )
  return { text: withoutThinking(text), tokens: Number(member(member(body, 'usage'), 'completion_tokens')) || 0 }
}

const ANSWER_MS = 5 * 60_000
const THINKING_ANSWER_MS = 15 * 60_000

const cancelled = () => new WriterError('cancelled', 'Stopped.', { cancelled: true })

/** The failure in the person's words. */
function explain(error: unknown, engine: AnsweringEngine, stop: AbortSignal, limit: AbortSignal) {
  if (stop.aborted) return cancelled()
  if (limit.aborted)
    return new WriterError(
      'timeout',
      'The writing model took too long to answer and was stopped. Try again, or choose a smaller writer.',
      { timedOut: true },
    )
  if (engine.tripped) return new WriterError('memory', TRIP_MESSAGE, { memory: true })
  if (error instanceof WriterError) return error
  return new WriterError('chat', 'The writing engine closed the connection.', { cause: error })
}

/** One try. */
async function chatOnce(
  engine: AnsweringEngine,
  model: Writer,
  request: ChatRequest,
  handle: AbortController,
): Promise<ChatAnswer> {
  const stop = handle.signal
  engine.aborts.set(handle, engine.proc)
  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(), model.reasoning ? THINKING_ANSWER_MS : ANSWER_MS)
  timer.unref()
  const done = engine.answering()
  const began = performance.now()
  try {
    // Its port may belong to another program by now.
    if (!engine.proc) throw new Error('The writing engine is not running.')
    const answer = await engine.send('/v1/chat/completions', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...engine.auth() },
      body: JSON.stringify(chatBody(model, request, engine.mmproj !== '')),
      signal: AbortSignal.any([stop, limit.signal]),
    })
    const body = await answer.json().catch(() => ({}))
    if (!answer.ok) throw refusal(body)
    return { ...readAnswer(body), seconds: oneDecimal((performance.now() - began) / 1000) }
  } catch (error) {
    throw explain(error, engine, stop, limit.signal)
  } finally {
    clearTimeout(timer)
    engine.aborts.set(handle, null)
    done()
  }
}

/** How long an engine may take to report its own end. */
const END_MS = 1_500

/** One whole answer, asked once more when the engine ended while it wrote. */
export async function chat(engine: AnsweringEngine, model: Writer, request: ChatRequest): Promise<ChatAnswer> {
  const { proc } = engine
  const handle = new AbortController()
  const stop = handle.signal
  try {
    return await chatOnce(engine, model, request, handle).catch(async error => {
      const lost = error instanceof WriterError && error.code === 'chat' && !error.refused
      if (!lost || !proc) throw error
      await untilEnd(proc, END_MS)
      if (stop.aborted) throw cancelled()
      if (!hasEnded(proc) || engine.proc === proc || engine.tripped) throw error
      // Another writer was asked for meanwhile: this answer ends as if that had come a moment earlier.
      if (engine.writerId && engine.writerId !== model.id) throw cancelled()
      await engine.reload(model, endOf(proc))
      if (stop.aborted) throw cancelled()
      return chatOnce(engine, model, request, handle)
    })
  } finally {
    engine.aborts.delete(handle)
  }
}
