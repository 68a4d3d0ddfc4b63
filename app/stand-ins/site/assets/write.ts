// Where a book begins and where it is written. Whatever is typed is saved a moment later, and when the page is left.

import { countWords } from '../../../src/common/language/every-script.ts'
import { $, call, payload, sentenceOf } from './calls.ts'
import { keepItalics } from './pasted-italics.ts'
import { showRevisions } from './revisions.ts'
import { saveLeft, unsavedTexts } from './unsaved.ts'
import { aiAtWork } from './write-ai.ts'

interface ChapterLine {
  id: number
  chapter_number: number
  title: string
}
interface Whole extends ChapterLine {
  content: string
  /** How often it changed. */
  change: number
  /** The AI is writing in it. */
  isGrowing: boolean
}

/** Characters by which the caret's place is known again, and by which changes may have moved it. */
const BEFORE = 40
const MOVED = 500
/** The fields that people write in. */
const IN_CHAPTER = '#chapterTitle, #chapterText'
const OF_BOOK = '#bookTitle, #xtPlotNotesField'
/** Under this and its number the tab keeps what a book's page could not save as it went. */
const LEFT = 'unsaved-'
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
  keepItalics(form.querySelector('textarea')!)
  /** Sent again after its answer was lost, the same text is the same book. */
  let once = crypto.randomUUID()
  form.addEventListener('input', () => {
    once = crypto.randomUUID()
  })
  form.addEventListener('submit', async event => {
    event.preventDefault()
    const fields = [['once', once], ...[...new FormData(form)].map(([name, value]) => [name, String(value)])]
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

/** In the same text node: once one has left the page, Undo takes back what is typed letter by letter. */
function say(place: HTMLElement, words: string) {
  if (place.firstChild) place.firstChild.nodeValue = words
  else place.textContent = words
}

/** `bookChange` is the one that the page shows of the notes. */
function writePage(project_id: number, bookChange: number) {
  const unsaved = unsavedTexts(LEFT + project_id, words => say($('saved'), words))
  let chapters: ChapterLine[] = []
  let current: ChapterLine | null = null
  /** The change of that chapter which its text here was written in. */
  let seen = 0
  /** Counts what decides which chapter is shown: choosing one, and typing on in the one that is there. */
  let turn = 0
  /** The chapter that the AI is writing in. */
  let growing = 0
  /** Under this name the tab keeps which chapter is open: the suite loads the page again when its AI changes. */
  const OPEN = `open-chapter-${project_id}`
  /** And under this one where the person was writing in it. */
  const CARET = `caret-${project_id}`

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
  const count = () => say($('words'), `${countWords(text.value).toLocaleString('en')} words`)
  /** Why a press did nothing. */
  const tell = (error: unknown) => say($('saved'), sentenceOf(error))
  const name = (chapter: ChapterLine) => chapter.title || `Chapter ${chapter.chapter_number}`

  /** The buttons stay in their place: one that is taken away while it is pressed hears no click. */
  function list() {
    const rows = $('chapters').children
    while (rows.length > chapters.length) rows[chapters.length].remove()
    for (const [n, chapter] of chapters.entries()) {
      const row = rows[n] ?? $('chapters').appendChild(document.createElement('li'))
      const button = row.querySelector('button') ?? row.appendChild(document.createElement('button'))
      button.type = 'button'
      button.dir = 'auto'
      say(button, name(chapter))
      button.ariaCurrent = chapter === current ? 'true' : null
      button.onclick = () => open(chapter).catch(tell)
    }
  }

  async function open(chapter: ChapterLine) {
    const mine = ++turn
    await unsaved.save()
    // Looked up before asking: by the time the site answers, a later try may have saved it.
    const [unsentText, unsentTitle] = [unsaved.get(`text ${chapter.id}`), unsaved.get(`title ${chapter.id}`)]
    const answer = await call('chapters', { action: 'get', chapter_id: chapter.id })
    // Another one was chosen meanwhile, or the rest of a word would stand in this one.
    if (mine !== turn) return
    const whole = answer.chapter as Whole
    const isElsewhere = document.activeElement?.matches(OF_BOOK)
    current = chapter
    sessionStorage.setItem(OPEN, String(chapter.id))
    takeNewBoxes()
    chapter.title = title.value = String(unsentTitle?.title ?? whole.title)
    text.value = String(unsentText?.content ?? whole.content)
    seen = Number(unsentText?.seen ?? whole.change)
    if (whole.isGrowing) {
      growing = chapter.id
      ai.rejoin(true).catch(tell)
    }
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

  async function remove(chapter: ChapterLine) {
    // What is still on its way would find no chapter.
    if (!(await unsaved.save())) return
    await call('chapters', { action: 'remove', chapter_id: chapter.id })
    const at = chapters.indexOf(chapter)
    chapters.splice(at, 1)
    const next = chapters[at] ?? chapters.at(-1)
    await (next ? open(next) : add())
  }

  function textTyped(revision_source = unsaved.get(`text ${current!.id}`)?.revision_source) {
    const { id } = current!
    count()
    unsaved.add(`text ${id}`, 'chapters', {
      action: 'update',
      chapter_id: id,
      content: text.value,
      seen,
      revision_source,
    })
  }
  function titleTyped() {
    const chapter = current!
    chapter.title = title.value
    list()
    unsaved.add(`title ${chapter.id}`, 'chapters', {
      action: 'update_title',
      chapter_id: chapter.id,
      title: chapter.title,
    })
  }
  editor.addEventListener('input', ({ target }) => {
    turn++
    if (target === text) textTyped()
    if (target === title) titleTyped()
  })
  function bringBack(content: string) {
    turn++
    takeNewBoxes()
    text.value = content
    textTyped('revision')
    void unsaved.save()
  }
  $('revisions').addEventListener('click', () => {
    if (text.readOnly) return tell('Wait until the AI has written this chapter.')
    const chapter = current!
    showRevisions(chapter.id, () => chapter === current && !text.readOnly, bringBack).catch(tell)
  })

  $('deleteChapter').addEventListener('click', () => {
    const [chapter, deletion] = [current!, $<HTMLDialogElement>('deletion')]
    deletion.querySelector('h2')!.textContent = `Delete “${name(chapter)}”?`
    deletion.returnValue = ''
    deletion.onclose = () => deletion.returnValue && remove(chapter).catch(tell)
    deletion.showModal()
  })

  const bookTitle = $<HTMLInputElement>('bookTitle')
  const notes = $<HTMLTextAreaElement>('xtPlotNotesField')
  const nameThePage = () => {
    document.title = bookTitle.value.trim() || 'Untitled book'
  }
  const keep = (field: string, value: string) =>
    unsaved.add(field, 'story-wizard', { action: 'save_project', project_id, [field]: value, seen: bookChange })
  // Whoever wrote these notes did not see what has changed since.
  bookChange = Number(unsaved.get('notes')?.seen ?? bookChange)
  for (const [field, box] of [
    ['title', bookTitle],
    ['notes', notes],
  ] as const) {
    box.value = String(unsaved.get(field)?.[field] ?? box.value)
    box.addEventListener('input', () => keep(field, box.value))
  }
  bookTitle.addEventListener('input', nameThePage)

  const ai = aiAtWork({
    project_id,
    async save(chapter_id) {
      await unsaved.save()
      // The AI would go on from an older text.
      if (unsaved.has(`text ${chapter_id}`))
        throw new Error('Your last words are not saved yet. Try again in a moment.')
    },
    lock(chapter_id) {
      growing = chapter_id
      const isLocked = current?.id === growing
      if (isLocked && !text.readOnly) takeNewBoxes()
      text.readOnly = isLocked
    },
    show({ chapter_id, change }, content) {
      if (current?.id !== chapter_id) return
      // The person's own words, which the site takes only after the AI's, stay.
      if (unsaved.has(`text ${chapter_id}`)) return
      seen = change
      if (text.value === content) return
      // Whoever scrolled up to read is left there.
      const isAtEnd = text.scrollHeight - text.scrollTop - text.clientHeight < 40
      text.value = content
      if (isAtEnd) text.scrollTop = text.scrollHeight
      count()
    },
    async reopen() {
      const wasGrowing = current?.id === growing && current
      growing = 0
      if (wasGrowing) await open(wasGrowing)
    },
    named(chapter_id, title) {
      const chapter = chapters.find(({ id }) => id === chapter_id)
      if (!chapter || chapter.title) return
      chapter.title = title
      if (chapter === current) $<HTMLInputElement>('chapterTitle').value = title
      list()
    },
    planned(title, plan) {
      // What the person wrote meanwhile stays.
      if (bookTitle.value === 'Untitled book') bookTitle.value = title
      nameThePage()
      if (notes.value.includes(plan)) return
      const end = notes.value.length
      notes.setRangeText(end ? `\n\n${plan}` : plan, end, end, 'preserve')
      keep('notes', notes.value)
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
  /** Whoever types on meanwhile is waited for. */
  async function leaveBy(link: HTMLElement) {
    while (unsaved.any()) if (!(await unsaved.save())) return
    link.click()
  }
  // The next page would show the book without what is still on its way, and what was refused would be lost.
  document.addEventListener('click', event => {
    const link = (event.target as Element).closest('a')
    if (!link || event.ctrlKey || event.metaKey || event.shiftKey || !unsaved.any()) return
    event.preventDefault()
    void leaveBy(link)
  })
  window.addEventListener('pagehide', keepCaret)

  async function begin() {
    const answer = await call('chapters', { action: 'list_meta', project_id })
    chapters = answer.chapters as ChapterLine[]
    list()
    // The page may be older: on a slow line, somebody typed on in the one before while it was on its way.
    if (bookTitle.value === bookTitle.defaultValue) bookTitle.value = String(answer.title)
    if (notes.value === notes.defaultValue) {
      notes.value = String(answer.notes)
      bookChange = Number(answer.change)
    }
    nameThePage()
    $<HTMLButtonElement>('addChapter').disabled = false
    const first = chapters.find(({ id }) => String(id) === sessionStorage.getItem(OPEN)) ?? chapters[0]
    await (first ? open(first) : add())
    caretBack()
    if (location.hash !== BEGIN) return ai.rejoin(false)
    history.replaceState(null, '', location.search)
    return ai.start('begin', chapters[0].id, 0)
  }
  begin().catch(tell)
}

Object.assign(window, { xtWriteStudioPayload: payload })
const book = document.querySelector<HTMLElement>('[data-book]')
// Whoever goes on to other pages may not come back to that book.
for (const left of Object.keys(sessionStorage))
  if (left.startsWith(LEFT) && left !== LEFT + book?.dataset.book) void saveLeft(left)
if (book) writePage(Number(book.dataset.book), Number(book.dataset.change))
else if ($('xtSsPremiseText')) startPage()
else if ($('import')) importPage($('import'))
