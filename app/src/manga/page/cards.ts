// What the suite has to say over the studio's pages: a failure, Local AI's notes, and a request that was not sent.

import { recordOf, stringOf } from '../../common/values.ts'
import type { Attributes } from '../../write/page.ts'
import { MEMORY_WORDS, TRIPPED } from './failure-words.ts'
import { askQuietly, hear, tell } from './host.ts'
import { closeButton, el, oneTimer, ownButton, X } from './kit.ts'
import { cut } from './requests.ts'

const MOVED_ON_HIDES = 3000
const NOTE_HIDES = 12_000
const REFUSAL_HIDES = 20_000

interface Choice {
  label: string
  pressed: () => void
}

/** A card at the end of the body, with a plain button and a main one. */
function makeCard(attributes: Attributes, plain: Choice, main: Choice) {
  const title = el('strong', {})
  const message = el('p', {})
  const first = ownButton({ class: 'xt-app-btn' }, plain.pressed, plain.label)
  const second = ownButton({ class: 'xt-app-btn is-primary' }, main.pressed, main.label)
  const buttons = el('div', { class: 'xt-app-card__buttons' }, first, second)
  const head = el('div', { class: 'xt-app-card__head' }, title, closeButton(hide, X()))
  const element = el('div', { ...attributes, hidden: '' }, head, message, buttons)
  const timer = oneTimer(hide)
  document.body.append(element)

  function hide() {
    timer.cancel()
    element.hidden = true
  }

  function show(heading: string, text: string) {
    timer.cancel()
    element.hidden = false
    title.textContent = heading
    message.textContent = text
  }

  return { element, buttons, first, second, timer, show, hide }
}

type Card = ReturnType<typeof makeCard>

let errorCard: Card | undefined
let shownError = { message: '', where: '', isMemory: false }

function wayOn() {
  errorCard?.hide()
  const { message, where, isMemory } = shownError
  if (isMemory) tell('xm:go', 'memory')
  else tell('xm:open-support', { report: true, summary: cut(message, 120), message, context: where })
}

export function showError(message: string, where: string) {
  if (!document.body) return
  errorCard ??= makeCard(
    { id: 'xt-app-error', role: 'alert' },
    { label: 'Open the log folder', pressed: () => tell('xm:help-action', 'log-folder') },
    { label: '', pressed: wayOn },
  )
  const isMemory = MEMORY_WORDS.test(message)
  shownError = { message, where, isMemory }
  errorCard.first.hidden = isMemory
  errorCard.second.textContent = isMemory ? 'Free up memory' : 'Send to support'
  const memoryTitle = TRIPPED.test(message) ? 'Paused to keep your computer responsive' : 'Not enough free memory'
  errorCard.show(isMemory ? memoryTitle : 'Something went wrong', message)
}

let noteCard: Card | undefined

function stopWaiting() {
  askQuietly('xm:lai-stop')
  noteCard?.hide()
}

function localNote(payload: unknown) {
  if (!document.body) return
  const { stage, note, waitingForMemory } = recordOf(payload)
  if (waitingForMemory === false) {
    if (noteCard?.element.classList.contains('is-waiting')) noteCard.hide()
    return
  }
  if (!note) {
    const hasMovedOn = stage && stage !== 'loading' && stage !== 'queued'
    if (hasMovedOn && noteCard && !noteCard.element.hidden && !noteCard.timer.isRunning())
      noteCard.timer.start(MOVED_ON_HIDES)
    return
  }
  noteCard ??= makeCard(
    { id: 'xt-app-lai-note', class: 'xt-app-lai-note', role: 'status', 'aria-live': 'polite' },
    { label: 'Stop', pressed: stopWaiting },
    { label: 'Free up memory', pressed: () => tell('xm:go', 'memory') },
  )
  const isWaiting = noteCard.element.classList.toggle('is-waiting', waitingForMemory === true)
  noteCard.buttons.hidden = !isWaiting
  noteCard.show(isWaiting ? 'Waiting for free memory' : 'Local AI', String(note))
  if (!isWaiting) noteCard.timer.start(NOTE_HIDES)
}

let refusalCard: Card | undefined

function openSetUp() {
  refusalCard?.hide()
  tell('xm:go', 'ai')
}

function keptHere(payload: unknown) {
  if (!document.body || refusalCard?.element.hidden === false) return
  refusalCard ??= makeCard(
    { id: 'xt-app-ai-blocked', class: 'xt-app-lai-note', role: 'alert' },
    { label: 'Keep Local AI', pressed: () => refusalCard?.hide() },
    { label: 'Open AI set-up', pressed: openSetUp },
  )
  const message = stringOf(recordOf(payload).message) || 'Local AI is chosen, so this was not sent to an AI provider.'
  refusalCard.show('Kept on this computer', cut(message, 400))
  refusalCard.timer.start(REFUSAL_HIDES)
}

export function hearLocalAi() {
  hear('xm:lai-progress', localNote)
  hear('xm:ai-blocked', keptHere)
}
