// One streamed answer of the writer that was lent, asked for again when it came back empty or broken.

import { longerThan } from '../writing/refusal.ts'
import { type ServeOptions, serve } from '../writing/serve.ts'
import type { Writer } from '../writing/text-launch.ts'
import { LocalAiError } from './failures.ts'
import { ctxOf } from './in-use.ts'
import { answerAgain, type ChatBody, hadNoRoom, requestBody } from './request-body.ts'
import { type State, tell } from './service-parts.ts'
import { streamChat } from './stream.ts'
import type { Streamed, WritingOptions, WritingRequest, Written } from './types.ts'

export type Answer = Streamed & Pick<Written, 'retriedEmpty'>

async function stream({ text }: State, writer: Writer, body: ChatBody, options: WritingOptions) {
  const tooLong = (diag?: string) => new LocalAiError('too long', longerThan(writer.name), { diag })
  let kept: Streamed | null = null
  for (;;) {
    try {
      const answer = await streamChat(text, body, options)
      if (hadNoRoom(answer)) throw tooLong()
      return answer
    } catch (error) {
      if (!(error instanceof LocalAiError)) throw error
      const { soFar, code, diag, promptTokens = 0 } = error
      if (code === 'too long') throw tooLong(diag)
      if (soFar && kept) return soFar.content.length > kept.content.length ? soFar : kept
      if (soFar) {
        kept = soFar
        continue
      }
      const again = error.emptyAtLength ? answerAgain(body, ctxOf(writer) - promptTokens) : null
      if (!again) throw error
      return { ...(await streamChat(text, again, options)), retriedEmpty: diag || (true as const) }
    }
  }
}

export function asker(
  ai: State,
  writer: Writer,
  request: WritingRequest,
  { onText, onReading, onTurn }: WritingOptions,
) {
  const body = requestBody(writer, request)
  function write(signal: AbortSignal) {
    tell(onTurn, undefined)
    return stream(ai, writer, body, { signal, onText, onReading })
  }
  return (options: ServeOptions): Promise<Answer> => serve(ai.text, writer, write, options)
}
