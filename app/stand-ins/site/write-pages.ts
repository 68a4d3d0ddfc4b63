// The pages of the Write workspace: the person's books, where a book begins, and the page it is written on. They carry
// the ids and classes that the suite knows them by.

import { chaptersAmong, splitParts, withOpeningNamed } from '../../src/audio/book/cleanup/index.ts'
import { wrappedLines } from '../../src/audio/book/cleanup/line-rules.ts'
import { plainBreaks } from '../../src/audio/book/cleanup/mark-rules.ts'
import { versesApart } from '../../src/audio/book/cleanup/verse.ts'
import { changeOf } from './book-texts.ts'
import { type Book, bookLine, shelf } from './books.ts'
import { sitePage } from './frame.ts'
import { escapeHtml, type Routes, redirect } from './http.ts'
import { forVisitors } from './pages.ts'
import type { Session } from './people.ts'
import type { Services } from './services.ts'

/**
 * Day and month in English, such as 'March 5', with no year, so books from different years can
 * show the same date.
 */
const ago = (time: number) => new Date(time).toLocaleDateString('en', { day: 'numeric', month: 'long' })

/**
 * The link carries the id that the writing page looks the book up by. The title is a person's own
 * text, so it is escaped before it goes into the card.
 */
const bookCard = (book: Book) => `<a class="v3-card book__card" href="/dashboard/write.php?id=${book.id}">
<strong dir="auto">${escapeHtml(book.title)}</strong>
<span>${escapeHtml(bookLine(book))}</span>
<span>${ago(book.updated)}${book.finished ? ' · Finished' : ''}</span></a>`

/**
 * `defer` runs it once the page is parsed, so it can find the elements by their ids wherever the
 * tag stands.
 */
const SCRIPT = '<script src="/assets/js/write.js" defer></script>'

/**
 * No form stands around the field and the button is a plain one, so nothing is sent unless the
 * script does it. Both start pages show this same section.
 */
const START = `<section class="xt-ss">
<h1>What is it about?</h1>
<p>A sentence is enough. You can change everything later.</p>
<textarea id="xtSsPremiseText" dir="auto" rows="6" aria-label="Your idea" placeholder="A lighthouse keeper finds a letter addressed to her, dated tomorrow."></textarea>
<div class="row"><button type="button" id="xtSsPremiseBtn" class="btn xt-ss__primary">Begin the book</button>
<span id="startNote" role="status"></span></div>
</section>`

/** Only text: the page's script fills it in. */
const writePage = (book: Book) => `<div class="write" data-book="${book.id}" data-change="${changeOf(book)}">
<header class="write-toolbar">
<input id="bookTitle" dir="auto" aria-label="Title of the book" value="${escapeHtml(book.title)}">
<span id="saved" role="status"></span>
<a class="v3-btn v3-btn--ghost" href="?id=${book.id}&tab=ship">Export</a>
<button type="button" class="v3-btn v3-btn--ghost" id="xtWsToolbarShortcuts">Shortcuts</button>
</header>
<aside class="write-chapters"><h2>Chapters</h2><ol id="chapters"></ol>
<button type="button" id="addChapter" class="v3-btn v3-btn--ghost" disabled>Add a chapter</button></aside>
<section class="write-editor" aria-label="Chapter" hidden>
<input id="chapterTitle" dir="auto" aria-label="Title of the chapter" placeholder="Chapter title">
<textarea id="chapterText" dir="auto" aria-label="Text of the chapter" placeholder="Begin to write."></textarea>
<div class="write-ai"><span id="aiNote" role="status"></span>
<button type="button" id="aiWrite" class="btn">Write with AI</button>
<button type="button" id="aiStop" class="v3-btn v3-btn--ghost" hidden>Stop generation</button></div>
<footer class="xt-ws-chapter-editor-footer"><span id="words"></span>
<button type="button" id="revisions" class="v3-btn v3-btn--ghost">Revisions</button>
<button type="button" id="deleteChapter" class="v3-btn v3-btn--ghost">Delete chapter</button>
<button type="button" id="finish" class="v3-btn v3-btn--ghost">${book.finished ? 'Go on writing' : 'The book is finished'}</button></footer>
</section>
<aside class="write-notes"><h2><label for="xtPlotNotesField">Plot notes</label></h2>
<textarea id="xtPlotNotesField" dir="auto" placeholder="Who is in it, and what must not be forgotten.">${escapeHtml(book.notes)}</textarea>
<p id="finished" class="v3-card" ${book.finished ? '' : 'hidden'}>Your book is finished</p></aside>
<dialog id="revisionList"><h2>Revisions</h2><p>Earlier texts of this chapter. Choose one to bring it back; the one that is there now stays in this list.</p>
<p id="noRevisions">None yet. One is kept before a change by the book check, and when much of the chapter goes at once.</p>
<ol></ol><form method="dialog"><button class="btn">Close</button></form></dialog>
<dialog id="deletion"><h2></h2><p>Its revisions go with it. The others keep their numbers.</p>
<form method="dialog"><button class="v3-btn v3-btn--ghost">Cancel</button><button class="btn" value="delete">Delete</button></form></dialog>
<dialog id="keys"><h2>Shortcuts in Write</h2><p><kbd>Alt</kbd> <kbd>↑</kbd> the chapter before</p><p><kbd>Alt</kbd> <kbd>↓</kbd> the next chapter</p>
<form method="dialog"><button class="btn">Close</button></form></dialog>
</div>`

// The form opens a new window, as the site's downloads do.
const shipPage = (book: Book) => `<section class="narrow">
<p><a href="?id=${book.id}&tab=write">Back to writing</a></p>
<h1>${escapeHtml(book.title)}</h1><p>${escapeHtml(bookLine(book))}</p>
<form method="post" action="/export.php" target="_blank">
<input type="hidden" name="project_id" value="${book.id}">
<button class="btn">Download as text</button></form></section>`

/**
 * Two empty lines part the book's title and the chapters from each other, one parts a chapter's
 * title from its text. Without chapters the result is the title alone.
 */
const wholeText = (book: Book) =>
  [book.title, ...book.chapters.map(({ title, content }) => `${title}\n\n${content}`)].join('\n\n\n')

/**
 * The routes share the shelf of books and `imported`, which lasts as long as this set of routes: a
 * second call to writePages doesn't know what the first has imported.
 */
export function writePages(services: Services): Routes {
  const own = shelf(services)
  /** Books by what the page says once for each text that it sends. */
  const imported = new Map<string, number>()
  // `status` stands after the spread so that 404 holds whatever status the page came with. The
  // writing page and the export both answer with it when the lookup finds no book.
  const missing = (session: Session) => ({
    ...sitePage('Not found', '<section class="narrow"><h1>This book was not found</h1></section>', session),
    status: 404,
  })

  const start = (title: string) =>
    forVisitors(services, (_person, _ask, session) => sitePage(title, START, session, SCRIPT))

  return {
    'GET /dashboard/projects.php': forVisitors(services, (person, _ask, session) =>
      sitePage(
        'My books',
        `<section><header class="row"><h1>My books</h1><a class="btn" href="/dashboard/start.php">New book</a></header>
<div class="cards">${own.of(person).map(bookCard).join('')}</div></section>`,
        session,
        SCRIPT,
      ),
    ),
    'GET /dashboard/start.php': start('New book'),
    // The site's guide asks more than one thing; a book begins with either.
    'GET /dashboard/story-wizard.php': start('Guided set-up'),
    'GET /dashboard/write.php': forVisitors(services, (person, { url }, session) => {
      const book = own.book(person, url.searchParams.get('id'))
      if (!book) return missing(session)
      // Only 'ship' leads to the export page; a missing or unknown tab gives the writing page.
      const shown = url.searchParams.get('tab') === 'ship' ? shipPage(book) : writePage(book)
      return sitePage(book.title, shown, session, SCRIPT)
    }),
    'GET /dashboard/import.php': forVisitors(services, (_person, _ask, session) =>
      sitePage(
        'Import a manuscript',
        `<section class="narrow"><h1>Import a manuscript</h1><p>Paste the text. Its headings start the chapters; what reads like a title page or a list of contents goes to the plot notes.</p>
<form method="post" id="import"><input name="title" dir="auto" aria-label="Title" placeholder="Title" required>
<textarea name="text" dir="auto" rows="12" aria-label="Text" placeholder="The text of your book" required></textarea><div class="row"><button class="btn">Import</button>
<span id="importNote" role="status"></span></div></form></section>`,
        session,
        SCRIPT,
      ),
    ),
    'POST /dashboard/import.php': forVisitors(services, (person, { fields }) => {
      // A form sent again with the same `once` is led to the book that it made the first time, in
      // place of a second copy. The id is looked up afresh, so if the book isn't found any more
      // the text is imported anew.
      const known = own.book(person, imported.get(String(fields.once)))
      if (known) return redirect(`/dashboard/write.php?id=${known.id}`)
      // The book exists from here on, before its text is split, because the chapters need a book
      // to go into.
      const book = own.add(person.id, { title: String(fields.title).slice(0, 200) })
      const given = plainBreaks(String(fields.text))
      // Text for which versesApart gives null goes through wrappedLines; other text goes on with
      // its line breaks as plainBreaks left them.
      const typed = versesApart(given) === null ? wrappedLines(given).text : given
      // One list holds chapters and asides together, and it is read twice: once for the chapters,
      // once for the notes.
      const parts = splitParts(typed, { keepOpening: true })
      for (const { title, text } of withOpeningNamed(chaptersAmong(parts)))
        own.addChapter(book, title.slice(0, 200), text)
      // An aside titled Contents with the text 'One' becomes the lines Contents and One in the
      // notes, and an empty line parts it from the next. Without asides the notes are an empty
      // string.
      const asides = parts.filter(({ aside }) => aside).map(({ title, text }) => `${title}\n${text}`)
      book.notes = asides.join('\n\n')
      // Comes after the chapters and the notes, so that one call covers both.
      own.changed(book)
      // Remembered last, so an import that throws halfway leaves `once` unused and the form can be
      // sent again. Nothing here awaits, so a second send can't come between the check above and
      // this line.
      if (fields.once) imported.set(String(fields.once), book.id)
      return redirect(`/dashboard/write.php?id=${book.id}`)
    }),
    'GET /dashboard/import-translate.php': forVisitors(services, (_person, _ask, session) =>
      sitePage(
        'Translate a book',
        `<section class="narrow"><h1>Translate a book</h1><p>This local copy of the site translates nothing.</p>
<p><a href="/dashboard/import.php">Import a manuscript</a></p></section>`,
        session,
      ),
    ),
    'POST /export.php': forVisitors(services, (person, { fields }, session) => {
      const book = own.book(person, fields.project_id)
      if (!book) return missing(session)
      // Header values can't carry every character, so the name goes out percent-encoded in UTF-8,
      // as `filename*` wants it: 'Café.txt' becomes 'Caf%C3%A9.txt'.
      const name = encodeURIComponent(`${book.title}.txt`)
      return {
        headers: {
          'Content-Type': 'text/plain; charset=utf-8',
          'Content-Disposition': `attachment; filename*=UTF-8''${name}`,
        },
        body: wholeText(book),
      }
    }),
  }
}
