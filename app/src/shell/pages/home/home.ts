/*
 * Draws the start page of a workspace: a box to describe or drop something in, the state of its
 * AI, and what was made lately. `render` builds the elements once and leaves painters behind in
 * module state, through which later news about the AI, the recents or the account repaints just
 * its own part. Typing and format choices go to the drafts module, and the box is filled from
 * there again when a studio or a navigation changes the draft. Sending passes through `start`,
 * which checks the AI before it hands the text to the studio.
 */
import type { LibraryItem } from '../../../common/records/library-item.ts'
import type { Route, Workspace } from '../../../common/records/route.ts'
import type {} from '../../frame/routing.ts'
import { type Child, clear, h, icon } from '../../kit/elements.ts'
import { saveOnClose } from '../../kit/own-page.ts'
import { wear } from '../../kit/pictures.ts'
import { QF } from '../../lib.ts'
import { isUnread } from '../../shell-state.ts'
import { begin, comeBack, draftOf, forgetDrafts, heard, keepDrafts, setDraft, taken } from './drafts.ts'
import { anIdea, COPY, FORMATS, IDEAS } from './home-words.ts'

/**
 * Bounds in pixels for the height of the text box; beyond the upper one the text scrolls inside
 * it.
 */
const LEAST = 84
const MOST = 240

/** Painters of the Home drawn last. */
let painters: { ai(): void; recents(): void; greet(): void } | null = null
/** The box of the Home that shows. */
let typed: { ws: Workspace; fill(): void } | null = null

const chip = (iconName: string, label: string, title: string, onclick: () => void) =>
  h('button.chip', { type: 'button', title, onclick }, icon(iconName, 'sm'), h('span', label))

/**
 * Takes the choice as a getter and a setter because `render` owns the value: the quick row and the
 * send button read the same one.
 */
function formatChips(chosen: () => string, choose: (id: string) => void) {
  const chips = FORMATS.map(({ id, label, tooltip }) =>
    h(
      'button.chip',
      {
        type: 'button',
        role: 'radio',
        title: tooltip,
        'aria-checked': String(id === chosen()),
        onclick: () => {
          choose(id)
          // Chips and `FORMATS` share their order, so the position tells which format a chip
          // stands for. Each chip is set again, which keeps exactly one checked in the radio
          // group.
          for (const [at, other] of chips.entries()) other.setAttribute('aria-checked', String(FORMATS[at].id === id))
        },
      },
      label,
    ),
  )
  return h('div.formats', { role: 'radiogroup', 'aria-label': 'Format' }, chips)
}

async function fromBook(format: string) {
  const book = await QF.pickBook(`Which book becomes a ${format}?`)
  // Closing the picker without a book ends it here, with nothing started.
  if (book) QF.mangaOfBook({ id: book.id, title: book.title }, format)
}

function quickRow(ws: Workspace, format: () => string) {
  if (ws === 'audio') return null
  return h(
    'div.quick',
    ws === 'write'
      ? chip('list-checks', 'Guided set-up', 'Answer a few questions and the AI plans the book', () =>
          QF.open('write', { page: 'wizard' }),
        )
      : chip(
          'book-open',
          'From one of my books',
          'Turn a book you wrote in Write into a manga, comic or webtoon',
          () => void fromBook(format()),
        ),
  )
}

// Starting

const WRITER_NEEDED =
  'The art model draws the panels. A writer turns your idea into their script, and there is none yet.'

async function askForAi() {
  return QF.sheet({
    title: 'Choose your AI first',
    text: 'It takes a minute, and what you typed will be waiting when you come back.',
    buttons: [
      { label: 'Not now', value: false },
      { label: 'Set up the AI', kind: 'primary', value: true },
    ],
  })
}

function askForWriter() {
  return QF.sheet({
    title: 'Download a writer first',
    text: `${WRITER_NEEDED} What you typed will be waiting when you come back.`,
    buttons: [
      { label: 'Start without one', value: 'start' },
      { label: 'Not now', value: '' },
      { label: 'Get the writer', kind: 'primary', value: 'writer' },
    ],
  })
}

/**
 * Decides whether the text may go to the studio now. A download in progress comes first, then an
 * AI that isn't set up, then a missing writer; each can end the attempt, and the text stays in the
 * box. While `QF.S.ai` is not known yet, none of the checks apply and the start goes ahead.
 */
async function start(ws: Workspace, text: string, format: string) {
  const ai = QF.S.ai?.[ws]
  function toSetUp() {
    // biome-ignore lint/suspicious/noThenProperty: a route's field, never awaited
    QF.go({ page: 'ai', then: 'home' })
  }
  // An AI that is ready but lacks its writer still counts as downloading here, so the person is
  // told to wait and not asked to fetch a writer that may be on its way.
  if (ai?.downloading && (!ai.ready || ai.noWriter)) {
    // A `pct` of 41.7 reads “ (41%)”; zero or none leaves the figure out.
    const pct = ai.pct ? ` (${Math.floor(ai.pct)}%)` : ''
    QF.toast(`Your AI is still downloading${pct}. What you typed stays here: press the arrow again when it is ready.`)
    return
  }
  // Asks only when the AI state has arrived and says this workspace isn't ready. An unknown state
  // must not send the person to a set-up they may have finished.
  if (QF.S.ai && !ai?.ready) {
    if (await askForAi()) toSetUp()
    return
  }
  if (ai?.noWriter) {
    const choice = await askForWriter()
    if (choice === 'writer') toSetUp()
    // Only `start` goes on. Choosing the writer has opened the set-up page by now, and any other
    // answer leaves things as they were.
    if (choice !== 'start') return
  }
  begin(ws, { idea: text, format })
  if (ws === 'write') return QF.start(ws, { idea: text })
  if (ws === 'manga') return QF.start(ws, { idea: text, format })
  // Audio takes a manuscript, not an idea: when `linkIn` finds a link it is sent in place of the
  // text, otherwise the text itself is the manuscript.
  const link = QF.linkIn(text)
  QF.start(ws, link ? { link } : { text })
}

function takeDrops(box: HTMLElement) {
  const mark = (on: boolean) => (event: DragEvent) => {
    // Without this on `dragover` the browser refuses the drop, and without it on `drop` it may
    // open the file itself.
    event.preventDefault()
    box.classList.toggle('drop', on)
  }
  box.addEventListener('dragenter', mark(true))
  box.addEventListener('dragover', mark(true))
  box.addEventListener('dragleave', event => {
    // `dragleave` also fires when the pointer moves onto a child of the box. Only a target outside
    // it, or none at all, takes the highlight away, which stops flicker.
    if (!box.contains(event.relatedTarget as Node | null)) mark(false)(event)
  })
  box.addEventListener('drop', async event => {
    mark(false)(event)
    // The files are read before the first `await`, because the browser empties `dataTransfer` once
    // the event has been dispatched.
    const [file, ...more] = event.dataTransfer?.files ?? []
    const path = file && (await qf.pathFor(file).catch(() => ''))
    // Covers a drop without a file, such as dragged text, as well as a path that could not be had.
    if (!path) return QF.toast('That file couldn’t be read. Try Choose a file.')
    QF.start('audio', { file: path })
    if (more.length)
      QF.toast(`An audiobook is made from one file: this is “${file.name}”. Put several into one document first.`, 9000)
  })
}

/** As typing does, so that Undo brings back what was there. */
function typeOver(area: HTMLTextAreaElement, text: string) {
  area.focus()
  area.select()
  // Setting `value` would wipe the undo history. This command keeps it and also fires `input`, so
  // the resize and the draft follow as they do for typing.
  document.execCommand('insertText', false, text)
}

function startBox(ws: Workspace, format: () => string, tools: (area: HTMLTextAreaElement) => Child) {
  const words = COPY[ws]
  const area = h('textarea', { rows: 2, placeholder: words.placeholder, 'aria-label': words.lead, spellcheck: 'true' })
  const resize = () => {
    // The height is released first, since `scrollHeight` never falls below the current height and
    // the box could not shrink otherwise. Then it is clamped: 50 becomes 84, 150 stays, 300
    // becomes 240.
    area.style.height = 'auto'
    area.style.height = `${Math.min(MOST, Math.max(LEAST, area.scrollHeight))}px`
    go.disabled = !area.value.trim()
  }
  const send = () => {
    const text = area.value.trim()
    // Enter reaches this even while the button is disabled, so blank text is caught here and only
    // brings the focus back.
    if (text) start(ws, text, format())
    else area.focus()
  }
  const go = QF.iconBtn('arrow-up', words.start, send, { class: 'go', disabled: true })
  area.addEventListener('input', resize)
  area.addEventListener('keydown', event => {
    // Shift+Enter makes a new line, and an Enter that confirms a word in an input method must not
    // send it half written.
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return
    event.preventDefault()
    send()
  })
  const ai = h('button.chip.ai', { type: 'button', onclick: () => QF.go({ page: 'ai' }) })
  const box = h('div.start-box', area, h('div.start-tools', tools(area), h('span.space'), ai, go))
  if (ws === 'audio') takeDrops(box)
  return { area, ai, box, resize }
}

function toolsOf(ws: Workspace, format: () => string, choose: (id: string) => void) {
  // Returns a function because the chips act on the text area, which `startBox` creates before it
  // asks for them.
  return (area: HTMLTextAreaElement): Child => {
    if (ws === 'audio')
      return [
        chip('file-up', 'Choose a file', 'EPUB, Word, PDF, text or Markdown', () => QF.start(ws, { pick: true })),
        chip('book-open', 'From my books', 'Narrate a book you wrote in Write', () =>
          QF.start(ws, { fromBooks: true }),
        ),
      ]
    const idea = () => {
      const before = area.value
      typeOver(area, anIdea(ws, before))
      // Swapping one example for another loses nothing, so the notice with its way back appears
      // only when the person's own words were replaced.
      if (before.trim() && !IDEAS[ws].includes(before))
        QF.toast('The example took the place of your words.', {
          action: 'Bring them back',
          // The notice can outlive the page; once the box has left the document there is nowhere
          // to put the words.
          onAction: () => area.isConnected && typeOver(area, before),
        })
    }
    const label = ws === 'write' ? 'Give me an idea' : 'Idea'
    return [
      ws === 'manga' && formatChips(format, choose),
      chip('wand-sparkles', label, 'Put an example in the box', idea),
    ]
  }
}

// The AI's chip and banner

function banner(iconName: string, title: string, text: string, button: HTMLElement, needed = false) {
  const kind = { class: needed && 'needed' }
  return h('div.home-banner', kind, icon(iconName), h('div', h('b', title), h('small', text)), button)
}

function paintAi(ws: Workspace, ai: HTMLButtonElement, under: HTMLElement) {
  const words = COPY[ws]
  const state = QF.S.ai?.[ws]
  const setUp = () => QF.go({ page: 'ai' })
  const label = (iconName: string, text: string, title: string) => {
    clear(ai).append(icon(iconName, 'sm'), h('span', text))
    ai.title = title
  }
  // Hidden when the state is known and not ready, as the banner below then says the same. While it
  // is still unknown the chip keeps its place, marked `unread`.
  ai.hidden = !!QF.S.ai && !state?.ready
  ai.classList.toggle('needed', !state?.ready)
  ai.classList.toggle('unread', !QF.S.ai)
  if (state?.ready) {
    const how = [state.title, state.detail].filter(Boolean).join(', ')
    label('sparkles', state.short || state.title || 'AI ready', `How the AI runs: ${how}. Click to change.`)
  } else label('circle-alert', 'Set up the AI', 'Choose how the AI runs')
  // No banner while the state is unknown or when nothing is lacking. From here on something is:
  // first a writer that isn't being fetched, then an AI nobody has set up, and last a download
  // under way or paused.
  if (!QF.S.ai || (state?.ready && !state.noWriter)) return clear(under)
  if (state?.noWriter && !state.downloading)
    return QF.redraw(under, () =>
      banner(
        'pen-line',
        'A writer is needed too',
        WRITER_NEEDED,
        QF.btn('primary sm', null, 'Get the writer', setUp),
        true,
      ),
    )
  if (!state?.downloading)
    return QF.redraw(under, () =>
      banner('sparkles', words.setUp, words.setUpHow, QF.btn('primary sm', null, 'Set it up', setUp), true),
    )
  const downloaded = state.pct ? `${Math.floor(state.pct)}% downloaded` : 'Downloading'
  const progress = state.state === 'paused' ? 'The download is paused' : downloaded
  QF.redraw(under, () =>
    banner(
      'download',
      `Getting ${state.name || 'your AI'} ready`,
      `${progress}. You can describe your ${words.thing} now; it starts as soon as it is ready.`,
      QF.btn('sm', null, 'See the download', setUp),
    ),
  )
}

// What was made lately

function recentCard(ws: Workspace, item: LibraryItem) {
  // Audiobook covers are square and the tile takes that shape; `wear` gets the same flag.
  const whole = ws === 'audio'
  const tile = h('span.tile', { class: `${ws} ${whole ? 'square' : ''}` }, icon(COPY[ws].icon, 'lg'))
  const card = h(
    'button.recent-card',
    {
      type: 'button',
      title: item.title,
      onclick: () => QF.open(ws, item.target),
      oncontextmenu: (event: MouseEvent) => QF.itemMenu(event, ws, item),
    },
    tile,
    h(
      'span.recent-words',
      h('b', item.title),
      item.sub && h('small', item.sub),
      item.updated ? h('small.when', QF.ago(item.updated)) : null,
    ),
  )
  if (item.cover) wear(tile, item.cover, whole)
  else
    QF.wornCovers().then(
      worn => {
        const made = worn[`${ws}:${item.id}`]
        if (made && card.isConnected) wear(tile, made, whole)
      },
      () => {},
    )
  return card
}

function paintRecents(ws: Workspace, head: HTMLElement, list: HTMLElement) {
  const items = QF.S.recents[ws]
  // Three cases: with items the heading and up to six cards show; an empty list shows one
  // sentence; no list yet shows neither, so nobody is told they have no books before the answer is
  // in.
  head.hidden = !items?.length
  QF.redraw(list, () =>
    items?.length
      ? items.slice(0, 6).map(item => recentCard(ws, item))
      : items && h('p.home-none', isUnread(ws) ? COPY[ws].unread : COPY[ws].none),
  )
}

function render(root: HTMLElement, { focus }: Route) {
  const { ws } = QF.S
  const words = COPY[ws]
  const waiting = draftOf(ws)
  let format = waiting?.format || 'manga'
  const chosen = () => format
  const choose = (id: string) => {
    // `keep` is declared further down, which works because a chip can only be pressed after
    // `render` has finished.
    format = id
    keep()
  }
  const greeting = h('h1')
  const greet = () => {
    const name = QF.firstName(QF.S.account)
    greeting.textContent = `${words.greeting}${name && `, ${name}`}?`
  }
  const { area, ai, box, resize } = startBox(ws, chosen, toolsOf(ws, chosen, choose))
  const under = h('div')
  const quick = quickRow(ws, chosen)
  const all = h('button.link', { type: 'button', onclick: () => QF.open(ws, words.allAt) }, words.all)
  const head = h('div.home-head', { hidden: true }, h('h2', words.recent), all)
  const list = h('div.home-recents')
  root.append(
    h(
      'div.home',
      { class: ws },
      h('header.greeting', QF.mark(52), greeting, h('p', words.lead)),
      box,
      under,
      quick,
      head,
      list,
    ),
  )
  const askedAi = () => {
    paintAi(ws, ai, under)
    // The banner would push them down: they wait for it.
    quick?.classList.toggle('unread', !QF.S.ai)
  }
  // Replaces the painters of the Home drawn before, so news reaches the elements now in use. They
  // are set before the first painting, which goes through them as well.
  painters = { greet, ai: askedAi, recents: () => paintRecents(ws, head, list) }
  greet()
  painters.ai()
  painters.recents()
  const keep = () => setDraft(ws, { idea: area.value, format })
  const fill = () => {
    const idea = draftOf(ws)?.idea ?? ''
    // Assigned only when different, since setting the value would move the caret and drop the undo
    // history. `resize` runs regardless, because it also sets whether the button can be pressed.
    if (area.value !== idea) area.value = idea
    resize()
  }
  fill()
  area.addEventListener('input', keep)
  typed = { ws, fill }
  setTimeout(() => {
    // By now the person may have left the page or opened a sheet or a menu, and the focus must not
    // be pulled away from there.
    if (!area.isConnected || document.querySelector('#sheets > *, .menu')) return
    area.focus()
    // "New book" on a Home that shows already: its box answers.
    if (focus) callTo(box)
  }, 30)
}

function callTo(box: HTMLElement) {
  const end = () => box.classList.remove('called')
  box.classList.add('called')
  // Typing and leaving the box both bubble up from the text area, and whichever comes first ends
  // the highlight. The other listener then removes a class that is already gone, which does
  // nothing.
  box.addEventListener('input', end, { once: true })
  box.addEventListener('focusout', end, { once: true })
}

const isShown = () => QF.S.route.page === 'home'

/** What is kept of the Home that shows was changed by its studio. */
function fillAgain(ws: Workspace) {
  // `typed` outlives the page it belongs to, so both the route and the workspace must match before
  // the box is touched.
  if (isShown() && typed?.ws === ws) typed.fill()
}

QF.on('taken', ({ ws }) => {
  // The draft is updated first, because `fillAgain` reads the box's text from it.
  taken(ws)
  fillAgain(ws)
})
QF.on('nav', state => {
  // Either call tells by its answer whether the draft changed; only then is the box filled again.
  if (state.led ? comeBack(state.ws) : heard(state)) fillAgain(state.ws)
})

saveOnClose(async () => keepDrafts())

QF.pages.home = {
  render,
  // These may be called before any Home was drawn, or after `forget`, and then do nothing.
  recents: () => painters?.recents(),
  ai: () => painters?.ai(),
  account: () => painters?.greet(),
  leave: keepDrafts,
  led: comeBack,
  forget() {
    forgetDrafts()
    painters = null
    typed = null
  },
}
