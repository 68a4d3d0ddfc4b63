// What Write asks its AI for: the plan of a new book, and chapters. On the route 'local' the requests go through the
// relay; on the others the site answers by itself, in the stand-in writer's words. A chapter is saved as it grows, so
// a Stop, a reload or a quit keeps what is written.

import { objectInAnswer } from '../../src/common/files/json.ts'
import { listOf, recordOf, stringOf } from '../../src/common/values.ts'
import { answerTo } from '../engines/answers/index.ts'
import { aiChoices } from './ai.ts'
import { changeOf, lend, note, write } from './book-texts.ts'
import { type Book, type Chapter, shelf } from './books.ts'
import { done, pageCalls, refuse } from './callers.ts'
import type { Answer, Json, Routes } from './http.ts'
import type { Person } from './people.ts'
import { aiQueue, change, giveUpOnSilence, isOpen, type Job } from './relay.ts'
import type { Services } from './services.ts'

/** What the page is told of the last thing that was asked for in a book. */
export interface Work extends Pick<Job, 'state' | 'phase' | 'reading' | 'error'> {
  kind: 'plan' | 'chapter'
  /** The person's own computer does it. */
  isLocal: boolean
  chapter_id: number
  /** The whole chapter as it stands, and how often it changed. */
  content: string
  change: number
}

const NO_AI = 'Write has no AI yet. Choose one in AI set-up, or write on by yourself.'
const NO_PLAN = 'The AI’s plan could not be read. Write the chapter without one, or by yourself.'

const asking = (system: string, user: string[], more: Json) => ({
  messages: [
    { role: 'system', content: system },
    { role: 'user', content: user.filter(Boolean).join('\n\n') },
  ],
  ...more,
})

const planRequest = ({ summary }: Book) =>
  asking(
    'You plan a novel from its author’s idea. Answer with JSON only: {"title": "…", "chapters": [{"title": "…", "summary": "…"}]}, with six chapters, in the language of the idea.',
    [`Idea: ${summary}`],
    { max_tokens: 1500, response_format: { type: 'json_object' } },
  )

const chapterRequest = (book: Book, { chapter_number, title, content }: Chapter) =>
  asking(
    'You write one chapter of a novel, as finished prose without a heading, in the language of the book.',
    [
      `Book: ${book.title}`,
      book.summary && `Idea: ${book.summary}`,
      book.notes && `Plot notes:\n${book.notes}`,
      content && `The chapter so far ends:\n${content.slice(-1500)}`,
      `Write chapter ${chapter_number}${title && `, “${title}”`}, in about 600 words.`,
    ],
    { max_tokens: 2000 },
  )

/** What the AI added to the notes, for a page in which somebody writes some at that moment. */
const plans = new WeakMap<Book, string>()

/** False when the answer holds none. What the author has named or noted meanwhile stays. */
function takePlan(book: Book, answer: string) {
  const plan = objectInAnswer(answer)
  const chapters = listOf(plan?.chapters).map(recordOf)
  if (!chapters.length) return false
  if (book.title === 'Untitled book') book.title = stringOf(plan?.title).slice(0, 200) || book.title
  book.planned = chapters.map(({ title }) => stringOf(title).slice(0, 200))
  const lines = chapters.map(({ title, summary }, at) => `${at + 1}. ${stringOf(title)}: ${stringOf(summary)}`)
  plans.set(book, lines.join('\n\n'))
  note(book, [book.notes, ...lines].filter(Boolean).join('\n\n'))
  return true
}

export function writeAi(services: Services): Routes {
  const own = shelf(services)
  const { routeOf } = aiChoices(services)
  const last = new Map<Book, { job: Job; chapter: Chapter; isLocal: boolean }>()

  function ask(person: Person, book: Book, chapter: Chapter, kind: Work['kind'], onChange: (job: Job) => void) {
    const payload = kind === 'plan' ? planRequest(book) : chapterRequest(book, chapter)
    const job = aiQueue(services).ask(person, kind, payload, onChange)
    const isLocal = routeOf(person) === 'local'
    last.set(book, { job, chapter, isLocal })
    lend(chapter, () => {
      giveUpOnSilence(job)
      return isOpen(job)
    })
    if (!isLocal) change(job, { state: 'done', text: answerTo(payload) })
  }

  function writeChapter(person: Person, book: Book, chapter: Chapter) {
    chapter.title ||= book.planned?.[chapter.chapter_number - 1] ?? ''
    const before = chapter.content.trimEnd()
    ask(person, book, chapter, 'chapter', ({ text }) => {
      if (!text) return
      write(chapter, before ? `${before}\n\n${text}` : text)
      own.changed(book)
    })
  }

  function begin(person: Person, book: Book, chapter: Chapter) {
    ask(person, book, chapter, 'plan', job => {
      if (job.state !== 'done') return
      if (takePlan(book, job.text)) {
        own.changed(book)
        writeChapter(person, book, chapter)
      } else Object.assign(job, { state: 'failed', error: NO_PLAN })
    })
  }

  function look(book: Book): Answer {
    const about = last.get(book)
    if (!about) return done({ work: null })
    const { job, chapter, isLocal } = about
    giveUpOnSilence(job)
    const { state, phase, reading, error } = job
    const kind = job.job_type === 'plan' ? 'plan' : 'chapter'
    const { id: chapter_id, content, title: chapter_title } = chapter
    const how = { kind, isLocal, state, phase, reading, error } as const
    const work: Work = { ...how, chapter_id, content, change: changeOf(chapter) }
    return done({ work, title: book.title, plan: plans.get(book), chapter_title })
  }

  const inBook =
    (work: (book: Book) => void) =>
    (person: Person, { project_id }: Json) => {
      const book = own.book(person, project_id)
      if (!book) return refuse('This book was not found.')
      work(book)
      return look(book)
    }

  const starting =
    (start: typeof begin) =>
    (person: Person, { chapter_id }: Json) => {
      const found = own.chapter(person, chapter_id)
      if (!found) return refuse('This chapter was not found.')
      if (!routeOf(person)) return refuse(NO_AI)
      const running = last.get(found.book)?.job
      if (!running || !isOpen(running)) start(person, found.book, found.chapter)
      return look(found.book)
    }

  return {
    'POST /api/write-ai.php': pageCalls(services, {
      begin: starting(begin),
      chapter: starting(writeChapter),
      look: inBook(() => {}),
      stop: inBook(book => {
        const job = last.get(book)?.job
        if (job) change(job, { state: 'stopped' })
      }),
    }),
  }
}
