// Carrying a finished cover onto a book, an audiobook or a title, and from there on to the next step.

import { isCancelled } from '../../../common/errors.ts'
import type { Route } from '../../../common/records/route.ts'
import { sleep } from '../../../common/time.ts'
import { chooseOne } from '../../kit/choose.ts'
import { QF } from '../../lib.ts'
import type { CoverEditor, CoverUse } from '../covers/editor/types.ts'
import { allOf } from '../library/all-of.ts'
import { finishing, finishNext } from './finish.ts'
import { audiobookOfBook } from './next-craft.ts'
import { areOneTitle } from './one-title.ts'
import { type Book, clipped } from './things.ts'
import { wholeThing } from './whole-thing.ts'

type Wearer = 'write' | 'audio'

const NOT_USED = 'The cover couldn’t be used. Try again.'
const QUALITY = 0.92

async function pickAudiobook(): Promise<Book | undefined> {
  const recent = (await QF.call('library.recent', 'audio', true).catch(() => null)) ?? QF.S.recents.audio ?? []
  const choices = (await allOf('audio', recent))
    .filter(item => item.id && item.target?.route === 'project')
    .map(item => ({ ...item, icon: 'headphones' }))
  if (choices.length) return chooseOne({ title: 'Which audiobook is the cover for?' }, choices)
  const goes = await QF.sheet({
    title: 'No audiobooks yet',
    text: 'Make an audiobook first, then come back and its cover can go on it.',
    buttons: [{ label: 'Not now' }, { label: 'Go to Audio', kind: 'primary', value: true }],
  })
  if (goes) QF.go({ page: 'home', ws: 'audio' })
  return undefined
}

async function askToOpenWrite() {
  const opens = await QF.sheet({
    title: 'Open your books first',
    text: 'Your books open in Write. Open Write once, then come back and choose Use it again.',
    buttons: [{ label: 'Not now' }, { label: 'Open Write', kind: 'primary', value: true }],
  })
  if (opens) QF.open('write', { page: 'books' })
}

async function afterAudiobook({ id, title }: Book) {
  const opens = await QF.sheet({
    title: 'The audiobook has its cover',
    text: `“${title}” now uses this cover. It goes into the files you export.`,
    buttons: [{ label: 'Stay here' }, { label: 'Open the audiobook', kind: 'primary', value: true }],
  })
  if (opens) QF.open('audio', { route: 'project', arg: id })
}

/** The letters that PDFs are set in; a book in others is read as an e-book. */
const HAS_PDF = /[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}]|^\P{L}*$/u

/** As its row on the Publish desk is called. */
const PDF = 'A PDF to read'
const DRAWN_MS = 10_000

/** The desk opens once its title is read. */
async function showPdf() {
  const stays = QF.stays()
  const rowOf = () => [...document.querySelectorAll('.pub-main .item')].find(row => row.textContent?.startsWith(PDF))
  for (const end = Date.now() + DRAWN_MS; stays() && !rowOf() && Date.now() < end; ) await sleep(50)
  if (!stays()) return
  rowOf()?.scrollIntoView({ block: 'center' })
  rowOf()?.querySelector('button')?.focus({ preventScroll: true })
}

async function afterBook(book: Book, heldBy?: string) {
  if (finishing(book.id)) {
    QF.toast(`“${book.title}” has its cover.`)
    return finishNext(book, 'audio')
  }
  const hasPdf = !heldBy && HAS_PDF.test(book.title)
  const files = heldBy
    ? `The files from Publish don’t have it: there it is the cover of “${heldBy}”. Copy the cover, and put the copy on “${book.title}”.`
    : 'It goes into the e-book and the files you export from Publish.'
  const next = await QF.sheet<'pdf' | 'audio'>({
    title: 'The book has its cover',
    text: `“${book.title}” now uses this cover. ${files} Next, turn the book into an audiobook: it starts with this cover.${hasPdf ? ' Or save a PDF with the cover in front, to send to early readers.' : ''}`,
    buttons: [
      { label: 'Stay here' },
      ...(hasPdf ? [{ label: PDF, value: 'pdf' } as const] : []),
      { label: 'Next: the audiobook', kind: 'primary', value: 'audio' },
    ],
  })
  if (next === 'audio') audiobookOfBook(book)
  if (next !== 'pdf') return
  await QF.publish({ key: `write:${book.id}`, kind: 'book', ...book }, 'print')
  await showPdf()
}

/** Null when the cover can't be drawn. A book also gets a square, for the audiobook that is made from it later. */
async function sendCover(editor: CoverEditor, ws: Wearer, { id: bookId, title }: Book) {
  const { id, size } = editor.doc
  const drawn = (shape: string) => editor.fullSize('image/jpeg', QUALITY, shape === size ? '' : shape)
  const bytes = await drawn(ws === 'audio' ? 'square' : size === 'square' ? 'ebook' : size)
  if (!bytes) return null
  const square = ws === 'write' ? await drawn('square').catch(() => null) : null
  const unanswered = { ok: false, error: NOT_USED, code: undefined } as const
  return QF.call('covers.use', id, { ws, bookId, title, bytes, square }).catch(() => unanswered)
}

/** As it is called now: a cover knows it by the name that it had when it was put there. */
const nameOf = (ws: Wearer, { id, title }: Book) =>
  QF.S.recents[ws]?.find(item => item.id === String(id))?.title || title

async function mayWear(cover: string, book: string) {
  if (areOneTitle(cover, book)) return true
  return QF.sheet<boolean>({
    title: 'The cover has another title',
    text: `It says “${cover.trim()}”, and the book is called “${book}”. Stores refuse a book whose cover names another.`,
    buttons: [
      { label: 'Put it on anyway', value: true },
      { label: 'Back to the cover', kind: 'primary', value: false },
    ],
  })
}

/** Editors whose cover is on its way somewhere: a second press waits for nothing. */
const sending = new WeakSet<CoverEditor>()

async function putOn(editor: CoverEditor, ws: Wearer, chosen: Book | null | undefined) {
  if (!chosen || sending.has(editor)) return
  const book = { id: String(chosen.id), title: nameOf(ws, chosen) }
  if (!(await mayWear(editor.doc.title, book.title)) || sending.has(editor)) return
  sending.add(editor)
  await editor.save()
  editor.setStatus(`Putting the cover on “${book.title}”…`)
  const answer = await sendCover(editor, ws, book).catch(error => (isCancelled(error) ? 'cancelled' : null))
  editor.setStatus('')
  sending.delete(editor)

  if (answer === 'cancelled') return
  if (!answer) return QF.toast('The cover couldn’t be prepared. Try again.')
  if (!answer.ok) return answer.code === 'signin' ? askToOpenWrite() : QF.toast(answer.error || NOT_USED, 7000)
  // The editor's next save must keep them.
  editor.doc.book = answer.book ?? { ws, ...book }
  editor.doc.also = answer.also ?? editor.doc.also
  QF.retitle()
  const { page, id } = QF.S.route
  // Who has gone on to something else meanwhile is told, and asked nothing.
  if (page !== 'cover' || id !== editor.doc.id) return QF.toast(`“${book.title}” has its cover.`)
  return ws === 'audio' ? afterAudiobook(book) : afterBook(book, answer.heldBy)
}

async function putOnTitle(editor: CoverEditor, id: string, back: Route) {
  await editor.save()
  const answer = await QF.call('pub.save', id, { parts: { cover: `cover:${editor.doc.id}` } }).catch(() => null)
  if (!answer?.ok) return QF.toast(answer?.error || NOT_USED)
  QF.toast(`${answer.rec.title ? `“${answer.rec.title}”` : 'The title'} now wears this cover.`)
  QF.go({ ...back, _back: true })
}

export function coverUses(editor: CoverEditor): CoverUse[] {
  const { book } = editor.doc
  const { back } = QF.S.route
  const titleId = back?.page === 'publish' && back.id
  const uses: (CoverUse | false | '' | undefined)[] = [
    titleId && {
      icon: 'rocket',
      label: 'Use it for this title in Publish',
      run: () => putOnTitle(editor, titleId, back),
    },
    book?.ws === 'write' && {
      icon: 'book',
      label: `Put it on “${clipped(nameOf('write', book))}”`,
      run: () => putOn(editor, 'write', book),
      own: true,
    },
    book?.ws === 'audio' && {
      icon: 'headphones',
      label: `Put it on the audiobook “${clipped(nameOf('audio', book))}”`,
      run: () => putOn(editor, 'audio', book),
      own: true,
    },
    {
      icon: 'library',
      label: book?.ws === 'write' ? 'Put it on another book…' : 'Put it on one of my books…',
      run: async () => putOn(editor, 'write', await QF.pickBook()),
    },
    {
      icon: 'headphones',
      label: 'Put it on an audiobook…',
      run: async () => putOn(editor, 'audio', await pickAudiobook()),
    },
    !QF.sharingOff() && {
      icon: 'share-2',
      label: 'Share it…',
      async run() {
        const { id, title } = editor.doc
        QF.share(await wholeThing({ ws: 'cover', id, title }), editor)
      },
    },
  ]
  return uses.filter(use => !!use)
}

export function coverUseOwn(editor: CoverEditor) {
  const { book, design, arts } = editor.doc
  // A comic's id is no Write book's: the cover would land on whichever book has that number.
  if (!book || book.ws === 'manga') return null
  if (design || arts.length) return putOn(editor, book.ws, book)
  QF.toast('Create the cover first.')
  return null
}
