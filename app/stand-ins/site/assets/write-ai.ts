// The AI at work in a book: asking for it, saying how far it is, letting its words arrive one by one, and Stop.

import type { Work } from '../write-ai.ts'
import { $, call, type Json, sentenceOf } from './calls.ts'

/** What the suite gives the site's pages; missing in a plain browser. */
declare const xtDesktop: Record<'aiPressed' | 'stopLocal', () => Promise<unknown>> | undefined

const LOOK_MS = 250
const AGAIN_MS = 1000
const STEP_MS = 40
/** The words come in batches, seconds apart: each step shows this share of those that wait, so they never run out. */
const SHARE = 1 / 40
const SHARE_AT_END = 1 / 12

export interface Desk {
  project_id: number
  /** What was typed in the chapter reaches the site first; fails when it doesn't. */
  save(chapter_id: number): Promise<void>
  /** Nobody types in that chapter until it is another's turn, or none's: 0. */
  lock(chapter_id: number): void
  /** Shows the text while its chapter is open. */
  show(work: Work, content: string): void
  /** Nothing writes any more: the chapter that was locked is shown as the site has it. */
  reopen(): Promise<void>
  /** The chapter's title, where it had none. */
  named(chapter_id: number, title: string): void
  /** The book's title, where it had none, and what the AI added to its notes. */
  planned(title: string, plan: string): void
}

const isOpen = ({ state }: Work) => state === 'waiting' || state === 'taken'
const tellSuite = (what: 'aiPressed' | 'stopLocal') =>
  typeof xtDesktop === 'object' && xtDesktop[what]().catch(() => {})

function wordsFor({ kind, state, phase, reading, error, isLocal }: Work, hasWords: boolean) {
  if (state === 'failed') return error
  if (state === 'stopped') return hasWords ? 'Stopped. What is written stays.' : 'Stopped.'
  if (state === 'waiting') return 'Waiting for this computer…'
  if (!hasWords && phase === 'loading') return 'Loading the writer…'
  if (!hasWords && phase === 'reading' && reading > 0 && reading < 100) return `Reading the book… ${reading}%`
  if (kind === 'plan') return 'Planning the book…'
  return isLocal ? 'Writing on this computer…' : 'Writing with the site’s stand-in AI…'
}

export function aiAtWork(desk: Desk) {
  const { project_id } = desk
  const note = $('aiNote')
  const ask = (action: string, more: Json = {}) => call('write-ai', { action, project_id, ...more })
  let work: Work | null = null
  /** The chapter's length before the AI began, and how much of it is on screen. */
  let from = 0
  let shown = 0
  let isStopping = false
  /** What comes next begins with a plan, which the page doesn't show yet. */
  let isPlanning = false
  /** Why the last look failed. */
  let trouble = ''

  function say(words: string, { busy = false, failed = false } = {}) {
    if (note.textContent !== words) note.textContent = words
    note.classList.toggle('failed', failed)
    $('aiStop').hidden = !busy
    $('aiWrite').hidden = busy
  }

  function take(answer: Json) {
    const was = work
    work = answer.work as Work
    if (work.kind === 'plan') isPlanning = true
    if (work.kind === 'plan' || was?.kind === 'chapter') return
    desk.named(work.chapter_id, String(answer.chapter_title))
    if (isPlanning && answer.plan) desk.planned(String(answer.title), String(answer.plan))
    isPlanning = false
  }

  function step() {
    if (!work) return
    const { content, chapter_id, state } = work
    const waiting = content.slice(shown).match(/\s*\S+/g) ?? []
    const share = state === 'done' && !isStopping ? SHARE_AT_END : isOpen(work) ? SHARE : 1
    const words = waiting.splice(0, Math.ceil(waiting.length * share))
    shown = waiting.length ? shown + words.join('').length : content.length
    const busy = isOpen(work) || waiting.length > 0
    desk.lock(busy ? chapter_id : 0)
    desk.show(work, content.slice(0, shown))
    const how = trouble || wordsFor(work, shown > from)
    say(!busy && state === 'done' ? '' : how, { busy, failed: !!trouble || state === 'failed' })
    if (busy) setTimeout(step, STEP_MS)
    else work = null
  }

  async function follow(first: Json, length: number) {
    // One is enough.
    if (work) return
    from = length
    shown = length
    isStopping = false
    trouble = ''
    take(first)
    step()
    while (work && isOpen(work)) {
      await new Promise(resolve => setTimeout(resolve, LOOK_MS))
      // A look that fails is made up for by the next.
      trouble = await ask('look').then(answer => {
        take(answer)
        return ''
      }, sentenceOf)
    }
  }

  $('aiStop').addEventListener('click', async () => {
    isStopping = true
    await ask('stop').catch(() => {})
    // The site would tell the suite only with its next progress.
    if (work?.isLocal) tellSuite('stopLocal')
  })

  return {
    /** 'begin' plans the book first. `length` is that of the chapter as it stands. */
    async start(action: 'begin' | 'chapter', chapter_id: number, length: number) {
      say('', { busy: true })
      desk.lock(chapter_id)
      let isAsked = false
      try {
        await desk.save(chapter_id)
        isAsked = true
        isPlanning = action === 'begin'
        const first = await ask(action, { chapter_id })
        tellSuite('aiPressed')
        await follow(first, length)
      } catch (error) {
        // Where only the answer was lost, the AI is at work all the same, or has written by now.
        const answer: Json = isAsked ? await ask('look').catch(() => ({})) : {}
        const found = answer.work as Work | undefined
        const hasWords = found?.chapter_id === chapter_id && found.content.trimEnd().length > length
        if (found && (isOpen(found) || hasWords)) return follow(answer, length)
        desk.lock(0)
        say(sentenceOf(error))
      }
    },
    /** What was asked for before a reload, or in another window, goes on. The chapter may be locked until that is known. */
    async rejoin(isLocked: boolean) {
      if (work) return
      if (isLocked) say('The AI is writing here.', { busy: true })
      let answer = await ask('look').catch(() => null)
      while (!answer && !work) {
        await new Promise(resolve => setTimeout(resolve, AGAIN_MS))
        answer = await ask('look').catch(() => null)
      }
      const found = answer?.work as Work | null
      if (work) return
      if (answer && found && isOpen(found)) return follow(answer, found.content.length)
      if (!isLocked) return
      say('')
      await desk.reopen()
    },
  }
}
