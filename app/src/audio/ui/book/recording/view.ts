// What the Recording view keeps for the life of the page, and what its buttons ask of the studio.

import type { Review, ReviewState } from '../../../studio/types.ts'
import type { ProjectTab, Queue } from '../../frame/page-state.ts'
import { A } from '../../kit/lib.ts'
import { readQueue, takeQueue } from '../shared.ts'
import { trustedWords } from './recording-words.ts'

export const view = {
  /** The book whose Record step it is; '' for the view of every book. */
  pid: '',
  /** Of that book. */
  review: null as ReviewState | null,
  /** Jobs whose details show. */
  opened: new Set<string>(),
  /** Books that list all their queued chapters. */
  listedWhole: new Set<string>(),
}

export function flip(set: Set<string>, id: string) {
  if (!set.delete(id)) set.add(id)
  A.queue.follow()
}

export const openBookAt = (tab: ProjectTab, pid: string) => A.go({ route: 'project', arg: pid, tab })

function takeReview(pid: string, review: ReviewState | null | undefined) {
  if (review && pid === view.pid) view.review = review
}

/** The Chapters tab reads a chapter's check from the open book. */
async function afterCheck() {
  await Promise.all([readQueue(), A.project.reload()])
}

/** A failure leaves the view as it was. */
async function steer(request: Promise<Queue>) {
  const queue = await request.catch(() => null)
  if (queue) takeQueue(queue)
  return !!queue
}

export const switchPause = () => steer(A.call(A.state.queue.paused ? 'record.resume' : 'record.pause'))

export async function stopJob(id: string) {
  const wasRunning = A.state.queue.running === id
  if ((await steer(A.call('record.stop', id))) && wasRunning)
    A.toast('Stopped. The sentences already recorded are kept.')
}

const MODE_CHOSEN: Record<Review['mode'], string> = {
  each: 'Each chapter now waits for you to listen before the next one is recorded.',
  later: 'Every chapter is recorded without stopping. Check any of them later on the book’s Record step.',
}

export async function chooseMode(pid: string, mode: Review['mode']) {
  const review = await A.try('review.mode', pid, mode)
  takeReview(pid, review)
  if (review) A.toast(MODE_CHOSEN[mode], 'good', 6000)
  await afterCheck()
}

export async function approve(pid: string, cid: string) {
  takeReview(pid, await A.try('review.ok', pid, cid))
  await afterCheck()
}

export async function trustListenBack(pid: string) {
  const answer = await A.try('review.trust', pid)
  if (!answer) return
  takeReview(pid, answer.state)
  A.toast(trustedWords(answer.trusted, answer.left), 'good')
  await afterCheck()
}
