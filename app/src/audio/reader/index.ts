import { keyOf } from '../../common/pages/shortcuts.ts'
import { dropSecondClicks, h, icon, iconBtn } from '../../shell/kit/elements.ts'
import { followTheme } from '../../shell/kit/theme.ts'
import type { ReaderState, ShownPage } from './shown-page.ts'

interface Reader {
  state(): Promise<ReaderState | null>
  go(address: string): Promise<boolean>
  nav(what: 'back' | 'forward' | 'reload'): Promise<boolean>
  add(next: boolean): Promise<unknown>
  first(): Promise<boolean>
  readOn(on: boolean): Promise<boolean>
  remove(place: number): Promise<boolean>
  done(): Promise<boolean>
  cancel(): Promise<boolean>
  onState(callback: (state: ReaderState | null) => void): () => void
}
const { reader } = globalThis as unknown as { reader: Reader }

const at = <Type extends HTMLElement = HTMLButtonElement>(id: string) => document.getElementById(id) as Type
const address = at<HTMLInputElement>('address')
const readOn = at('read-on')
const digits = new Intl.NumberFormat()
const isWeb = (url: string) => /^https?:\/\//i.test(url)

let isTyping = false
let isReadingOn = false

/** What the page line says, and whether the page holds a chapter. */
function shownLine({ url, loading, page, pageTitle, readOn }: ReaderState): [line: (string | Node)[], holds: boolean] {
  const { chapters = 0, words = 0 }: ShownPage = page
  const told = (what: string): [string[], boolean] => [[what], false]
  // The first page has no address until the site answers.
  if (loading || (page.pending && !isWeb(url))) return told('Opening the page…')
  if (!isWeb(url)) return told('Nothing open yet. Type a chapter’s address above.')
  if (page.pending) return told('Reading the page…')
  if (page.check)
    return told(
      `The site is checking that you’re a person. Answer it on the page yourself; the chapter opens after${readOn ? ', and reading carries on.' : '.'}`,
    )
  const size = ` · ${digits.format(words)} words`
  if (chapters > 1) return [[h('b', `${digits.format(chapters)} chapters`), size], true]
  if (chapters) return [[h('b', page.title || pageTitle || 'A chapter'), size], true]
  if (page.contents) return told('The book’s contents page. Open the first chapter, then press Add.')
  if (page.locked) return told('This chapter looks locked.')
  return told('No story found yet. If the story is on screen, select its text and press Add.')
}

const row = ({ title, words }: ReaderState['chapters'][number], n: number) =>
  h(
    'li',
    h('span.place', n + 1),
    h('span.title', { title }, title),
    h('span.words', digits.format(words)),
    iconBtn('x', 'Remove', () => void reader.remove(n), { 'aria-label': `Remove ${title}` }),
  )

let drawnList = ''

function drawList({ book, author, chapters }: ReaderState) {
  const { length } = chapters
  at('count').textContent = length ? `${length} ${length === 1 ? 'chapter' : 'chapters'} added` : 'Chapters added'
  at('book').textContent = book && author ? `${book} · ${author}` : book
  at('book').title = at('book').textContent
  at('done').disabled = !length
  at('done').title = length ? '' : 'Add a chapter first.'
  at('done').textContent = length ? `Done: make the book (${length})` : 'Done'
  // A list drawn anew would lose its place and the focus of its buttons.
  const list = JSON.stringify(chapters)
  if (list === drawnList) return
  const grew = drawnList !== '' && list.length > drawnList.length
  drawnList = list
  at('chapters').replaceChildren(...(length ? chapters.map(row) : [h('li.none', 'None yet.')]))
  if (grew) at('chapters').scrollTop = at('chapters').scrollHeight
}

function draw(state: ReaderState | null) {
  if (!state) return
  const { url, loading, page, note } = state
  isReadingOn = state.readOn
  at('back').disabled = !state.canBack
  at('forward').disabled = !state.canForward
  if (isWeb(url) && !isTyping && document.activeElement !== address) address.value = url

  const [line, holds] = shownLine(state)
  const shown = at('shown')
  const before = shown.textContent
  const now = line.map(piece => (typeof piece === 'string' ? piece : piece.textContent)).join('')
  // Said aloud only when it changes.
  if (now !== before) shown.replaceChildren(...line)
  shown.classList.toggle('dim', !holds)
  at('first').hidden = loading || !page.contents || !page.first

  readOn.textContent = isReadingOn ? 'Stop reading on' : 'Read on from here'
  readOn.classList.toggle('primary', !isReadingOn)
  readOn.setAttribute('aria-pressed', String(isReadingOn))
  at('add').disabled = loading
  at('add-next').disabled = loading
  at('add-next').hidden = !loading && Boolean(page.contents || (page.chapters && !page.next))
  at('note').textContent = note
  at('note').hidden = !note
  drawList(state)
}

const press = (id: string, action: () => unknown) => at(id).addEventListener('click', action)

followTheme()
// Of a double click the second would stop the reading on that the first began, or take off the next chapter too.
dropSecondClicks(document.body, '#back, #forward')

at('back').append(icon('arrow-left'))
at('forward').append(icon('arrow-right'))
at('reload').append(icon('rotate-cw'))
press('back', () => reader.nav('back'))
press('forward', () => reader.nav('forward'))
press('reload', () => reader.nav('reload'))
press('first', () => reader.first())
press('read-on', () => reader.readOn(!isReadingOn))
press('add', () => reader.add(false))
press('add-next', () => reader.add(true))
press('done', () => reader.done())
press('cancel', () => reader.cancel())

at('bar').addEventListener('submit', event => {
  event.preventDefault()
  isTyping = false
  void reader.go(address.value)
  address.blur()
})
address.addEventListener('input', () => {
  isTyping = true
})
address.addEventListener('focus', () => address.select())
// The press that brings the focus would put the caret somewhere in the text again.
address.addEventListener('mousedown', event => {
  if (document.activeElement === address) return
  event.preventDefault()
  address.focus()
})
address.addEventListener('keydown', event => {
  if (event.key !== 'Escape') return
  isTyping = false
  address.blur()
  void reader.state().then(draw)
})
addEventListener('keydown', event => {
  if (keyOf(event) !== 'l' || !(event.ctrlKey || event.metaKey) || event.altKey || event.shiftKey) return
  event.preventDefault()
  address.focus()
})

reader.onState(draw)
void reader.state().then(draw)
