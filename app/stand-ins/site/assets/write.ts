// Where a book begins and where it is written. Whatever is typed is saved a moment later, and when the page is left.

import { countWords } from '../../../src/common/every-script.ts'
import { $, call, type Json, outlive, payload, sentenceOf } from './calls.ts'
import { showRevisions } from './revisions.ts'
import { aiAtWork } from './write-ai.ts'

interface ChapterLine {
  id: number
  chapter_number: number
  title: string
}

const SAVE_AFTER = 700
const TRY_AGAIN_AFTER = 5_000
/** One that is never answered must not hold back the next for good. */
const LONGEST_SAVE = 30_000
/** Characters by which the caret's place is known again, and by which changes may have moved it. */
const BEFORE = 40
const MOVED = 500
/** The fields that people write in. */
const IN_CHAPTER = '#chapterTitle, #chapterText'
const OF_BOOK = '#bookTitle, #xtPlotNotesField'
/** In a new book's address: the AI is to begin it. */
const BEGIN = '#begin'

function startPage() {
  const box = $<HTMLTextAreaElement>('xtSsPremiseText')
  const button = $<HTMLButtonElement>('xtSsPremiseBtn')
  button.addEventListener('click', async () => {
    const summary = box.value.trim()
    if (!summary) return void ($('startNote').textContent = 'Say in a sentence what it is about.')
    button.disabled = true
    try {
      const { id } = await call('story-wizard', { action: 'new_project', summary })
      location.href = `/dashboard/write.php?id=${id}${BEGIN}`
    } catch (error) {
      $('startNote').textContent = sentenceOf(error)
      button.disabled = false
    }
  })
}

/** Sent by the page itself: a form that does not arrive would take the pasted book with it. */
function importPage(form: HTMLFormElement) {
  const button = form.querySelector('button')!
  form.addEventListener('submit', async event => {
    event.preventDefault()
    const fields = [...new FormData(form)].map(([name, value]) => [name, String(value)])
    button.disabled = true
    $('importNote').textContent = 'Importing…'
    const answer = await fetch(location.href, { method: 'POST', body: new URLSearchParams(fields) }).catch(() => null)
    // Signed out, it would lead to the sign-in page.
    const isTaken = !!answer?.url.includes('/write.php')
    if (isTaken) location.href = answer!.url
    else $('importNote').textContent = 'The site didn’t take it. Your text is still here: try again in a moment.'
    button.disabled = isTaken
  })
}

function writePage(project_id: number) {
  const waiting = new Map<string, () => [string, Json]>()
  let timer = 0
  let chapters: ChapterLine[] = []
  let current: ChapterLine | null = null
  /** Counts what decides which chapter is shown: choosing one, and typing on in the one that is there. */
  let turn = 0
  /** The chapter that the AI is writing in. */
  let growing = 0
  /** Under this name the tab keeps which chapter is open: the suite loads the page again when its AI changes. */
  const OPEN = `open-chapter-${project_id}`
  /** And under this one where the person was writing in it. */
  const CARET = `caret-${project_id}`

  /** One save follows the other: an older text that arrives late would take the newer one's place. */
  let saving = Promise.resolve()
  /** Not yet answered. What is on its way ends with the page. */
  const sending = new Map<string, () => [string, Json]>()
  /** By these the site knows an older text of this page, however late it arrives. */
  const page = crypto.randomUUID()
  let typed = 0

  function save(isLast = false) {
    clearTimeout(timer)
    // A page that is going waits for nothing.
    const mine = isLast ? send(true) : saving.then(() => send())
    saving = Promise.all([saving, mine]).then(() => {})
    return saving
  }

  async function send(isLast = false) {
    const changes = [...(isLast ? new Map([...sending, ...waiting]) : waiting)]
    waiting.clear()
    for (const [what, make] of changes) sending.set(what, make)
    const requests = changes.map(([, make]) => make())
    const how = { keepalive: isLast && outlive(requests), signal: AbortSignal.timeout(LONGEST_SAVE) }
    const calls = requests.map(request => call(...request, how))
    // An older title that is still on its way would take the next one's place.
    await Promise.allSettled(calls)
    try {
      await Promise.all(calls)
      if (!waiting.size) $('saved').textContent = 'Saved'
    } catch (error) {
      for (const [what, make] of changes) if (!waiting.has(what)) waiting.set(what, make)
      clearTimeout(timer)
      timer = window.setTimeout(save, TRY_AGAIN_AFTER)
      $('saved').textContent = `Not saved: ${sentenceOf(error)}`
    }
    for (const [what, make] of changes) if (sending.get(what) === make) sending.delete(what)
  }

  /** `what` is saved once, however often it changed meanwhile. */
  function later(what: string, make: () => [string, Json]) {
    waiting.set(what, make)
    $('saved').textContent = 'Saving…'
    clearTimeout(timer)
    timer = window.setTimeout(save, SAVE_AFTER)
  }

  const editor = document.querySelector<HTMLElement>('.write-editor')!
  let title = $<HTMLInputElement>('chapterTitle')
  let text = $<HTMLTextAreaElement>('chapterText')
  /**
   * For each chapter, and before the AI writes: in the same boxes, Undo would put words that were deleted earlier into the
   * midst of the new ones.
   */
  function takeNewBoxes() {
    const { scrollTop } = text
    for (const box of [title, text]) box.replaceWith(box.cloneNode())
    title = $('chapterTitle')
    text = $('chapterText')
    text.scrollTop = scrollTop
  }
  const count = () => {
    $('words').textContent = `${countWords(text.value).toLocaleString('en')} words`
  }
  /** Why a press did nothing. */
  const tell = (error: unknown) => {
    $('saved').textContent = sentenceOf(error)
  }
  const name = (chapter: ChapterLine) => chapter.title || `Chapter ${chapter.chapter_number}`

  function list() {
    const rows = chapters.map(chapter => {
      const button = document.createElement('button')
      button.type = 'button'
      button.textContent = name(chapter)
      if (chapter === current) button.setAttribute('aria-current', 'true')
      button.addEventListener('click', () => open(chapter).catch(tell))
      const row = document.createElement('li')
      row.append(button)
      return row
    })
    $('chapters').replaceChildren(...rows)
  }

  async function open(chapter: ChapterLine) {
    const mine = ++turn
    await save()
    // Asked for now: by the time the site answers, a later try may have saved it.
    const [, unsent] = waiting.get(`text ${chapter.id}`)?.() ?? []
    const { chapter: whole } = await call('chapters', { action: 'get', chapter_id: chapter.id, page })
    // Another one was chosen meanwhile, or the rest of a word would stand in this one.
    if (mine !== turn) return
    const isElsewhere = document.activeElement?.matches(OF_BOOK)
    current = chapter
    sessionStorage.setItem(OPEN, String(chapter.id))
    takeNewBoxes()
    title.value = chapter.title
    text.value = String(unsent?.content ?? (whole as Json).content)
    text.readOnly = chapter.id === growing
    editor.hidden = false
    count()
    list()
    if (!isElsewhere) text.focus()
    text.setSelectionRange(0, 0)
    text.scrollTop = 0
  }

  /** Where the person types: a question over the page takes the focus from it. */
  let field = text.id
  document.addEventListener('focusin', ({ target }) => {
    if ((target as Element).matches(`${IN_CHAPTER}, ${OF_BOOK}`)) field = (target as Element).id
  })

  function keepCaret() {
    const { value, selectionStart } = $<HTMLTextAreaElement>(field)
    const before = value.slice(Math.max(0, selectionStart - BEFORE), selectionStart)
    sessionStorage.setItem(CARET, JSON.stringify({ field, at: selectionStart, before }))
  }

  /** After the page was loaded again, whoever writes on does so where they were, though changes moved the place. */
  function caretBack() {
    const kept = sessionStorage.getItem(CARET)
    const [how] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
    if (!kept || how?.type !== 'reload') return
    const { field, at, before } = JSON.parse(kept) as { field: string; at: number; before: string }
    const box = $<HTMLTextAreaElement>(field)
    const isThere = box.value.slice(0, at).endsWith(before)
    const found = isThere ? -1 : box.value.lastIndexOf(before, at + MOVED)
    const now = found < 0 ? at : found + before.length
    // Only with the focus taken anew does the page show the place.
    box.blur()
    box.setSelectionRange(now, now)
    box.focus()
  }

  async function add() {
    const { chapter } = await call('chapters', { action: 'add', project_id })
    chapters.push(chapter as ChapterLine)
    list()
    await open(chapters.at(-1)!)
  }

  function textTyped() {
    const { id } = current!
    const change = { action: 'update', chapter_id: id, content: text.value, page, typed: ++typed }
    count()
    later(`text ${id}`, () => ['chapters', change])
  }
  function titleTyped() {
    const chapter = current!
    chapter.title = title.value
    list()
    later(`title ${chapter.id}`, () => [
      'chapters',
      { action: 'update_title', chapter_id: chapter.id, title: chapter.title },
    ])
  }
  editor.addEventListener('input', ({ target }) => {
    turn++
    if (target === text) textTyped()
    if (target === title) titleTyped()
  })
  async function bringBack(content: string) {
    const chapter = current!
    await save()
    await call('chapters', { action: 'update', chapter_id: chapter.id, content, revision_source: 'revision' })
    await open(chapter)
  }
  $('revisions').addEventListener('click', () => {
    if (text.readOnly) return tell('Wait until the AI has written this chapter.')
    showRevisions(current!.id, content => void bringBack(content).catch(tell)).catch(tell)
  })
  const keep = (field: string, element: HTMLInputElement | HTMLTextAreaElement) =>
    element.addEventListener('input', () =>
      later(field, () => ['story-wizard', { action: 'save_project', project_id, [field]: element.value }]),
    )
  const bookTitle = $<HTMLInputElement>('bookTitle')
  const nameThePage = () => {
    document.title = bookTitle.value.trim() || 'Untitled book'
  }
  keep('title', bookTitle)
  bookTitle.addEventListener('input', nameThePage)
  keep('notes', $<HTMLTextAreaElement>('xtPlotNotesField'))

  const ai = aiAtWork({
    project_id,
    save,
    show(chapter_id, content, isGrowing) {
      growing = isGrowing ? chapter_id : 0
      if (current?.id !== chapter_id) return
      if (isGrowing && !text.readOnly) takeNewBoxes()
      text.readOnly = isGrowing
      if (text.value === content) return
      // Whoever scrolled up to read is left there.
      const isAtEnd = text.scrollHeight - text.scrollTop - text.clientHeight < 40
      text.value = content
      if (isAtEnd) text.scrollTop = text.scrollHeight
      count()
    },
    planned(chapter_id, book) {
      if (!waiting.has('title')) bookTitle.value = String(book.title)
      nameThePage()
      if (!waiting.has('notes')) $<HTMLTextAreaElement>('xtPlotNotesField').value = String(book.notes)
      const chapter = chapters.find(({ id }) => id === chapter_id)
      if (chapter) chapter.title ||= String(book.chapter_title)
      title.value = current?.title ?? ''
      list()
    },
  })

  $('aiWrite').addEventListener('click', () => {
    text.scrollTop = text.scrollHeight
    ai.start('chapter', current!.id, text.value.trimEnd().length)
  })
  // A double click means one chapter.
  $('addChapter').addEventListener('click', ({ detail }) => void (detail === 2 || add().catch(tell)))
  async function finish() {
    const finished = $('finished').hidden
    await call('story-wizard', { action: 'save_project', project_id, finished })
    $('finished').hidden = !finished
    $('finish').textContent = finished ? 'Go on writing' : 'The book is finished'
  }
  $('finish').addEventListener('click', () => finish().catch(tell))
  $('xtWsToolbarShortcuts').addEventListener('click', () => $<HTMLDialogElement>('keys').showModal())
  window.addEventListener('keydown', event => {
    const step = event.altKey && { ArrowUp: -1, ArrowDown: 1 }[event.key]
    const next = step && current && chapters[chapters.indexOf(current) + step]
    if (!next) return
    event.preventDefault()
    open(next).catch(tell)
  })
  // The next page would show the book without what is still on its way, and what was refused would be lost.
  document.addEventListener('click', event => {
    const link = (event.target as Element).closest('a')
    if (!link || event.ctrlKey || event.metaKey || event.shiftKey || !(waiting.size || sending.size)) return
    event.preventDefault()
    void save().then(() => !waiting.size && link.click())
  })
  window.addEventListener('pagehide', () => {
    void save(true)
    keepCaret()
  })

  async function begin() {
    const answer = await call('chapters', { action: 'list_meta', project_id })
    chapters = answer.chapters as ChapterLine[]
    list()
    $<HTMLButtonElement>('addChapter').disabled = false
    const first = chapters.find(({ id }) => String(id) === sessionStorage.getItem(OPEN)) ?? chapters[0]
    await (first ? open(first) : add())
    caretBack()
    if (location.hash !== BEGIN) return ai.rejoin()
    history.replaceState(null, '', location.search)
    return ai.start('begin', chapters[0].id, 0)
  }
  begin().catch(tell)
}

Object.assign(window, { xtWriteStudioPayload: payload })
const book = document.querySelector<HTMLElement>('[data-book]')
if (book) writePage(Number(book.dataset.book))
else if ($('xtSsPremiseText')) startPage()
else if ($('import')) importPage($('import'))
