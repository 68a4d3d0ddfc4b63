// The status bar. Its buttons are made once and changed in place: news of a recording comes several times a second, and
// must take neither the keyboard nor a press away from them.

import { h, icon } from '../../../shell/kit/elements.ts'
import { takeTurns } from '../../../shell/kit/turns.ts'
import { A } from '../kit/lib.ts'
import { type BusyEntry, busyList, phaseText } from './busy.ts'
import { helpMenu } from './help.ts'
import { type Book, engineName, showsBook } from './page-state.ts'
import { tellPlace } from './place-shown.ts'

declare module '../kit/lib.ts' {
  interface Members {
    /** Two names for one thing: draws the status bar, and tells the suite the place and its title. */
    renderStatus(): void
    renderRail(): void
    /** The engine for new books, or what is set up, has changed. */
    voiceChanged(): void
    phaseText: typeof phaseText
  }
}

/** An icon and words that are touched only when they change, so that a turning icon goes on turning. */
function part(element: HTMLElement) {
  const words = h('span')
  let shown = ''
  element.prepend(icon(''), words)
  return {
    element,
    show(iconName: string, text: string, tooltip = '') {
      if (iconName !== shown)
        element.firstChild!.replaceWith(icon(iconName, iconName === 'loader-circle' ? 'spin' : ''))
      shown = iconName
      if (words.textContent !== text) words.textContent = text
      element.title = tooltip
    },
  }
}

const button = (onclick: (event: MouseEvent) => unknown, name: string) =>
  h('button.status-part', { type: 'button', class: name, onclick })

// The engine

/** Of the engine that new books record with: null until it is read, '' when no voice is ready. */
let voiceName: string | null = null
let asked = false
const readings = takeTurns()

async function readVoice() {
  const current = readings.take()
  asked = true
  const chosen = await A.call('voice.chosen').catch(() => null)
  if (!current()) return
  A.state.chosen = chosen
  voiceName = chosen?.ready ? chosen.name : ''
  A.renderStatus()
}

const engine = part(button(() => (needsVoices() ? A.shell('ai') : A.go('settings:voices')), 'status-engine'))

const bookShown = () => (showsBook() && A.state.project?.id === A.state.projectId ? A.state.project : null)

function bookEngine() {
  const id = bookShown()?.data.settings.engine
  return id ? (engineName(id) ?? A.state.chosen?.names[id]) : undefined
}

const needsVoices = () => voiceName === '' && !bookEngine()

function drawEngine() {
  const own = bookEngine()
  const name = own ?? voiceName ?? 'Voices'
  const tooltip = `${own ? `This book records with ${own}. ` : ''}Voices and voice engines`
  engine.show('audio-lines', name || 'Set up voices', tooltip)
  engine.element.classList.toggle('needed', !name)
}

// Saved or not

const saved = part(h('span.status-part.status-saved'))

function drawSaved(book: Book | null) {
  saved.element.hidden = !book
  if (!book) return
  const copied = Number(book.data.library?.savedUpdated)
  const inLibrary = A.state.account.signedIn && copied >= book.data.updated
  saved.element.classList.toggle('here', !inLibrary)
  if (inLibrary) saved.show('cloud', 'Saved to your library')
  else saved.show('circle:fill', 'Saved on this computer')
}

// Long jobs and the recording

const entries = () => busyList(A.state.activity, A.state.queue)

function showEntry({ job, pid }: BusyEntry) {
  if (!job) return A.showRecording(pid ?? undefined)
  A.go(pid && job.tab ? { route: 'project', arg: pid, tab: job.tab } : job.route || 'library')
}

function openBusy(event: MouseEvent) {
  const all = entries()
  if (all.length <= 1) return all.forEach(showEntry)
  const iconOf = (entry: BusyEntry) => (entry.icon === 'pause' || entry.job ? entry.icon : 'audio-lines')
  A.menu(
    event,
    all.map(entry => ({ label: entry.text, icon: iconOf(entry), run: () => showEntry(entry) })),
  )
}

const others = h('b')
const busy = part(button(openBusy, 'status-busy'))
busy.element.append(' ', others)

function drawBusy() {
  const all = entries()
  busy.element.hidden = !all.length
  if (!all.length) return
  const lines = all.map(({ text, tooltip }) => (tooltip ? `${text} (${tooltip})` : text))
  busy.show(all[0].icon, all[0].text, [...lines, 'Click to see it'].join('\n'))
  busy.element.classList.toggle('needed', all[0].icon === 'headphones')
  others.textContent = all.length > 1 ? `+${all.length - 1}` : ''
}

// The bar

const help = part(button(helpMenu, 'status-help'))
help.show('circle-help', 'Help', 'Help with making audiobooks')
help.element.setAttribute('aria-haspopup', 'menu')

const settings = part(button(() => A.go('settings'), 'status-settings'))
settings.show('settings', 'Audiobook settings', 'Voice engines, the text helper, online voices, your library, folders')

A.renderStatus = () => {
  const bar = document.getElementById('statusbar')!
  if (!bar.firstChild) bar.append(...[engine, saved, busy, help, settings].map(({ element }) => element))
  tellPlace()
  if (!asked) readVoice()
  drawEngine()
  drawSaved(bookShown())
  drawBusy()
}

A.renderRail = A.renderStatus

A.voiceChanged = () => {
  asked = false
  Object.assign(A.state, { engines: null, chosen: null })
  A.renderStatus()
}

A.phaseText = phaseText
