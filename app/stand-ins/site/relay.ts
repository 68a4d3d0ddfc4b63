// The site's side of the relay: AI requests wait here until the person's own computer fetches and answers them.
//
//   const job = aiQueue(services).ask(person, 'chapter', { messages })
//   await expect.poll(() => job.state).toBe('done')

import { stringOf } from '../../src/common/values.ts'
import { byAction, done, known, refuse } from './callers.ts'
import type { Answer, Json, Routes } from './http.ts'
import type { Person } from './people.ts'
import type { Services } from './services.ts'

/** Longer than the suite's slowest check-in on this route, and than three of its heartbeats. */
const PATIENCE_MS = 90_000
const PNG = 'iVBORw0KGgo'

export interface Job {
  id: number
  owner: number
  job_type: string
  payload: Json
  /** 'stopped' is by either side. */
  state: 'waiting' | 'taken' | 'done' | 'failed' | 'stopped'
  /** The whole answer so far; a picture as base64. */
  text: string
  /** Before the first words: 'loading', 'reading' or 'thinking', and how far, 0 to 100. */
  phase: string
  reading: number
  error: string
  heardAt: number
  onChange?: (job: Job) => void
}

/** Not kept from one run to the next, since nobody waits for them any more. */
const queues = new WeakMap<object, Job[]>()

export const isOpen = ({ state }: Job) => state === 'waiting' || state === 'taken'

/** Changes nothing once it has ended. */
export function change(job: Job, news: Partial<Job>) {
  if (!isOpen(job)) return
  Object.assign(job, news, { heardAt: Date.now() })
  job.onChange?.(job)
}

export function giveUpOnSilence(job: Job) {
  const error = 'Nothing was heard of the Xandrel Text app. Open it on your computer, then ask again.'
  if (Date.now() - job.heardAt > PATIENCE_MS) change(job, { state: 'failed', error })
}

export function aiQueue({ held }: Pick<Services, 'held'>) {
  const jobs = queues.get(held) ?? []
  queues.set(held, jobs)
  return {
    jobs,
    ask(person: Person, job_type: string, payload: Json, onChange?: Job['onChange']) {
      const asked = { id: jobs.length + 1, owner: person.id, job_type, payload, onChange }
      const job: Job = { ...asked, state: 'waiting', text: '', phase: '', reading: 0, error: '', heardAt: Date.now() }
      jobs.push(job)
      return job
    },
  }
}

/** A call about a request that the caller has taken. One that the site no longer waits for is answered `ended`. */
const about = (services: Services, ended: Answer, work: (job: Job, fields: Json) => Answer) =>
  known(services, (person, { fields }) => {
    const job = aiQueue(services).jobs.find(({ id, owner }) => id === fields.id && owner === person.id)
    return job?.state === 'taken' ? work(job, fields) : ended
  })

const GONE = refuse('Nobody waits for this any more.', 404)

export const relayActions = (services: Services, routeOf: (person: Person) => string): Routes => ({
  next: known(services, (person, { fields }) => {
    const route = routeOf(person)
    const job = aiQueue(services).jobs.find(({ owner, state }) => owner === person.id && state === 'waiting')
    if (!job || !fields.ready) return done({ route })
    change(job, { state: 'taken' })
    const { id, job_type, payload } = job
    return done({ route, request: { id, job_type, payload } })
  }),
  progress: about(services, done({ wanted: false }), (job, { text, phase, reading }) => {
    change(job, typeof text === 'string' ? { text } : { phase: stringOf(phase), reading: Number(reading) || 0 })
    return done({ wanted: true })
  }),
  answer: about(services, GONE, (job, { content, error }) => {
    change(job, error ? { state: 'failed', error: stringOf(error) } : { state: 'done', text: stringOf(content) })
    return done()
  }),
  give_up: about(services, done(), job => {
    change(job, { state: 'stopped' })
    return done()
  }),
})

export const relay = (services: Services): Routes => ({
  'POST /api/desktop-art.php': byAction({
    hello: known(services, () => done()),
    answer: about(services, GONE, (job, { png_base64 }) => {
      if (!stringOf(png_base64).startsWith(PNG)) return refuse('That is not a PNG picture.')
      change(job, { state: 'done', text: stringOf(png_base64) })
      return done()
    }),
  }),
})
