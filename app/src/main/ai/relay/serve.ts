// One request of the site, from the moment it is taken until the site has its answer or knows that none will come.

import { isCancelled, PersonError, throwIfStopped } from '../../../common/errors.ts'
import { sleep } from '../../../common/time.ts'
import { stringOf } from '../../../common/values.ts'
import type { LocalAi } from '../../../local-ai/service/types.ts'
import { scrub } from '../../core/logger.ts'
import type { Json } from '../../core/service-calls.ts'
import { type FailureKind, notDelivered, readFailure } from './failure.ts'
import { progressOf } from './progress.ts'
import {
  AI_ANSWER,
  ART_ANSWER,
  drawingIn,
  GIVE_UP,
  isImageJob,
  isTaken,
  type Note,
  type Post,
  type SiteRequest,
  writingIn,
} from './site.ts'

/** Seconds before each try: a chapter that took minutes must not be lost to a blip on its way back. */
const DELIVERY_WAITS = [0, 2, 5, 10, 20, 30, 45]

/** Some megabytes, on a slow line. */
const PICTURE_LIMIT_MS = 180_000

/** The site is too slow, or has too much to do, for the moment. */
const ASK_AGAIN = [408, 429]

export interface Serving extends SiteRequest {
  readonly abort: AbortController
  /** The relay has told the site already that it gives the request up. */
  gaveUp: boolean
}

/** How a request went. It never holds the text. */
export interface Served {
  jobType: string
  image: boolean
  seconds: number
  tokens: number
  failed: boolean
  stopped: boolean
  notDelivered: boolean
  why: '' | 'site' | 'author' | FailureKind
  loadSeconds: number
  firstWordSeconds: number
  promptTokens: number
  readTokensPerSecond: number
}

export interface Server {
  localAi: Pick<LocalAi, 'complete' | 'draw'>
  post: Post
  note: Note
  sharesProblems(): boolean
  onMemoryStop(stop: { message: string; art: boolean }): void
}

/** The site's reply when it took the body; null when it refused it or could not be reached. */
async function deliver(post: Post, path: string, body: Json, signal: AbortSignal, limitMs?: number) {
  for (const seconds of DELIVERY_WAITS) {
    if (seconds) await sleep(seconds * 1000, signal)
    const reply = await post(path, body, limitMs)
    if (isTaken(reply)) return reply
    throwIfStopped(signal)
    if (reply.status >= 400 && reply.status < 500 && !ASK_AGAIN.includes(reply.status)) break
  }
  return null
}

/** Never rejects. */
export async function serve(
  request: Serving,
  { localAi, post, note, sharesProblems, onMemoryStop }: Server,
): Promise<Served> {
  const { id, jobType, payload, abort } = request
  const { signal } = abort
  const began = performance.now()
  const seconds = () => Math.round((performance.now() - began) / 1000)
  const served: Served = {
    jobType,
    image: isImageJob(request),
    seconds: 0,
    tokens: 0,
    failed: false,
    stopped: false,
    notDelivered: false,
    why: '',
    loadSeconds: 0,
    firstWordSeconds: 0,
    promptTokens: 0,
    readTokensPerSecond: 0,
  }
  let wanted = true
  const progress = progressOf(post, id, () => {
    wanted = false
    abort.abort()
  })

  async function write() {
    const options = { signal, onText: progress.text, onReading: progress.reading }
    const written = await localAi.complete(writingIn(payload), options)
    const { content, finish_reason, usage, retriedEmpty } = written
    served.loadSeconds = written.loadSeconds
    served.firstWordSeconds = written.firstWordSeconds
    served.promptTokens = written.promptTokens || usage.prompt_tokens
    served.readTokensPerSecond = written.readTokensPerSecond
    await progress.sent()
    throwIfStopped(signal)
    if (!(await deliver(post, AI_ANSWER, { id, content, finish_reason, usage }, signal)))
      throw notDelivered('Local AI wrote an answer, but the connection dropped before it reached the site. Ask again.')
    served.tokens = usage.completion_tokens
    const why = stringOf(retriedEmpty) && ` (${retriedEmpty})`
    const again = retriedEmpty ? ` The first try came back empty${why}, so it was asked once more.` : ''
    note('info', `Answered a ${jobType || 'request'} in ${seconds()} s (${served.tokens} tokens).${again}`)
  }

  async function draw() {
    const { pngBase64, width, height } = await localAi.draw(drawingIn(payload), { signal, onProgress: progress.beat })
    if (!pngBase64) throw new PersonError('Local AI finished without a picture. Try again.', { code: 'no picture' })
    await progress.sent()
    throwIfStopped(signal)
    const picture = { id, png_base64: pngBase64, width, height }
    const reply = await deliver(post, ART_ANSWER, picture, signal, PICTURE_LIMIT_MS)
    if (!reply) throw notDelivered('Local AI drew the picture, but it did not reach the site. Try again.')
    if (reply.json?.success === false) {
      const said = stringOf(reply.json.error).slice(0, 300)
      throw new PersonError(said || 'The site did not accept the picture.', { code: 'refused' })
    }
    note('info', `Drew a picture in ${seconds()} s.`)
  }

  async function endStopped() {
    served.stopped = true
    served.why = wanted ? 'author' : 'site'
    note('info', 'A request was stopped.')
    if (!wanted || request.gaveUp) return
    request.gaveUp = true
    await post(GIVE_UP, { id })
  }

  async function endFailed(error: unknown) {
    const { sentence, diag, kind } = readFailure(error)
    served.failed = true
    served.notDelivered = kind === 'not_sent'
    served.why = kind
    const what = `${served.image ? 'draw' : 'answer'}${jobType && ` a ${jobType}`}`
    note('warn', `Local AI could not ${what}: ${sentence}${diag && ` (${diag})`}`)
    if (kind === 'memory') onMemoryStop({ message: sentence, art: served.image })
    // Both may quote the engine's output, with the person's folders in it.
    const detail = diag && sharesProblems() && { diag: scrub(diag).slice(0, 400) }
    await post(AI_ANSWER, { id, error: scrub(sentence), ...detail })
  }

  try {
    await (served.image ? draw() : write())
  } catch (error) {
    await (signal.aborted || isCancelled(error) ? endStopped() : endFailed(error))
  } finally {
    progress.end()
  }
  return { ...served, seconds: seconds() }
}
