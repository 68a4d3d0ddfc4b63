// The queue's promises: whatever is asked of it, in whatever order, is recorded, and nothing twice. A model beside the
// studio keeps what each request was promised.

import { expect, test } from 'vitest'
import { sleep } from '../../../common/time.ts'
import type { Line } from '../../book/project/records.ts'
import { PLAIN, sentences, testStudio } from '../each-test.fixture.ts'
import type { RecordRequest } from '../types.ts'

function dice(seed: number) {
  let state = seed
  return (n: number) => {
    state = (state * 48271) % 2147483647
    return state % n
  }
}

/** A lock keeps a take, and nothing where there is none yet. */
const isKept = ({ locked, status }: Pick<Line, 'locked' | 'status'>) => locked && status !== 'new'

/** A request as it was accepted: the job that took it in, and the sentences it is to make anew. */
interface Promised {
  job: string
  at: number
  lines: string[]
}

async function shelf(seed: number) {
  const made = testStudio()
  const { studio } = made
  const random = dice(seed)
  const { pid, cids } = await made.book([sentences(4), sentences(3, 'ferry'), sentences(2, 'barge')], PLAIN)
  const chapters = () => cids.map(cid => studio.project(pid).chapter(cid))
  const linesOf = (cid: string) => studio.project(pid).chapter(cid).lines
  const someOf = <T>(list: readonly T[]) => list.filter(() => random(2))

  /** Asks for a recording of some kind, and notes what that promises. */
  async function ask(): Promise<Promised> {
    const cid = cids[random(cids.length)]
    const lines = linesOf(cid)
    const how = { front: !random(2), review: !random(3), noFix: !random(2) }
    const kinds: [Partial<RecordRequest>, (line: (typeof lines)[number]) => boolean][] = [
      [{}, line => !isKept(line) && line.status !== 'ok'],
      [{ force: true }, line => !isKept(line)],
    ]
    const named = someOf(lines).map(({ id }) => id)
    if (named.length) kinds.push([{ lineIds: named, force: true }, ({ id }) => named.includes(id)])
    const [request, covers] = kinds[random(kinds.length)]
    const promised = lines.filter(covers).map(({ id }) => id)
    const at = studio.recorder.now()
    const { jobs } = await studio.record({ pid, cid, ...how, ...request })
    return { job: jobs[0].id, at, lines: promised }
  }

  /** What the person does to the book between two requests. */
  async function change() {
    const cid = cids[random(cids.length)]
    const line = linesOf(cid)[random(linesOf(cid).length)]
    if (random(2)) await studio.lineStyle(pid, cid, line.id, { speed: 1 + random(3) / 10 })
    else await studio.lineStyle(pid, cid, line.id, null, !line.locked)
  }

  const takes = () =>
    new Map(chapters().flatMap(({ lines }) => lines.map(({ id, takes }) => [id, takes.length] as const)))
  return { ...made, pid, cids, random, ask, change, takes, chapters }
}

test.each([3, 14, 159])('while nothing records: each sentence once, whoever asks for it (%i)', async seed => {
  const { studio, idle, random, ask, change, takes, chapters } = await shelf(seed)
  for (let round = 0; round < 12; round++) {
    studio.recorder.pause()
    const before = takes()
    let promised: Promised[] = []
    for (let n = random(6); n >= 0; n--) {
      if (random(4)) promised.push(await ask())
      else await change()
      if (random(6) || !studio.recorder.jobs.length) continue
      const job = studio.recorder.jobs[random(studio.recorder.jobs.length)]
      await studio.stop(job.id)
      promised = promised.filter(each => each.job !== job.id)
    }
    // Plain jobs record what needs it when they run.
    const plain = studio.recorder.jobs.filter(({ lineIds }) => !lineIds).map(({ cid, force }) => ({ cid, force }))
    const owed = new Set(promised.flatMap(({ lines }) => lines))
    const named = new Set(studio.recorder.jobs.flatMap(({ lineIds }) => lineIds ?? []))
    const expected = chapters().flatMap(({ id: cid, lines }) =>
      lines.flatMap(line => {
        const whole = plain.find(job => job.cid === cid)
        const due = named.has(line.id) || (whole && !isKept(line) && (whole.force || line.status !== 'ok'))
        return due ? line.id : []
      }),
    )
    const { jobs } = await studio.queue()
    expect(jobs.reduce((sum, { todo }) => sum + (todo?.lines ?? 0), 0)).toBe(expected.length)
    await studio.resume()
    await idle()
    const made = [...takes()].flatMap(([id, count]) => Array<string>(count - before.get(id)!).fill(id))
    expect(made.sort()).toEqual(expected.sort())
    const locked = new Set(chapters().flatMap(({ lines }) => lines.flatMap(({ id, locked }) => (locked ? id : []))))
    for (const id of owed) expect(made.includes(id) || locked.has(id)).toBe(true)
  }
})

test.each([26, 53])('while it records: every promise is kept, and no take is without one (%i)', async seed => {
  const { idle, random, ask, chapters, steer } = await shelf(seed)
  steer({ faults: [{ does: 'wait', text: 'evening', ms: 15, times: 200 }] })
  const promised: Promised[] = []
  for (let n = 0; n < 40; n++) {
    promised.push(await ask())
    await sleep(random(60))
  }
  await idle()
  for (const { lines } of chapters())
    for (const { id, takes, status } of lines) {
      const asked = promised.filter(({ lines }) => lines.includes(id)).map(({ at }) => at)
      expect(status).toBe('ok')
      expect(takes.at(-1)?.at ?? 0).toBeGreaterThan(Math.max(0, ...asked))
      for (const [n, take] of takes.entries()) {
        const since = takes[n - 1]?.at ?? 0
        expect(asked.some(at => at > since && at < take.at)).toBe(true)
      }
    }
})
