// The AI at work in a book: asking for it, saying how far it is, letting its words arrive one by one, and Stop.

import type { Work } from '../write-ai.ts'
import { $, call, type Json, sentenceOf } from './calls.ts'

/** What the suite gives the site's pages; missing in a plain browser. */
declare const xtDesktop: Record<'aiPressed' | 'stopLocal', () => Promise<unknown>> | undefined

const LOOK_MS = 250
const STEP_MS = 40
/** The words come in batches, seconds apart: each step shows this share of those that wait, so they never run out. */
const SHARE = 1 / 40
const SHARE_AT_END = 1 / 12

export interface Desk {
  project_id: number
  /** Whatever was typed reaches the site first. */
  save(): Promise<void>
  /** Shows the text while that chapter is open; it can't be typed in while `isGrowing`. */
  show(chapter_id: number, content: string, isGrowing: boolean): void
  /** The book's title, its notes and the chapter's title, as the site has them now. */
  planned(chapter_id: number, book: Json): void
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
    if (work.kind === 'chapter' && was?.kind !== 'chapter') desk.planned(work.chapter_id, answer)
  }

  function step() {
    if (!work) return
    const { content, chapter_id, state } = work
    const waiting = content.slice(shown).match(/\s*\S+/g) ?? []
    const share = state === 'done' && !isStopping ? SHARE_AT_END : isOpen(work) ? SHARE : 1
    const words = waiting.splice(0, Math.ceil(waiting.length * share))
    shown = waiting.length ? shown + words.join('').length : content.length
    const busy = isOpen(work) || waiting.length > 0
    desk.show(chapter_id, content.slice(0, shown), busy)
    const how = trouble || wordsFor(work, shown > from)
    say(!busy && state === 'done' ? '' : how, { busy, failed: !!trouble || state === 'failed' })
    if (busy) setTimeout(step, STEP_MS)
    else work = null
  }

  async function follow(first: Json, length: number) {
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
      desk.show(chapter_id, $<HTMLTextAreaElement>('chapterText').value, true)
      try {
        await desk.save()
        const first = await ask(action, { chapter_id })
        tellSuite('aiPressed')
        await follow(first, length)
      } catch (error) {
        desk.show(chapter_id, $<HTMLTextAreaElement>('chapterText').value, false)
        say(sentenceOf(error))
      }
    },
    /** After a reload: what was asked for goes on. */
    async rejoin() {
      const answer = await ask('look')
      const found = answer.work as Work | null
      if (found && isOpen(found)) await follow(answer, found.content.length)
    },
  }
}
