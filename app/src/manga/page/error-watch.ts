// Each error that the studio shows goes to the suite's log, once for as long as it stays; a failure also gets a card.

import { showError } from './cards.ts'
import { FAILURE, MEMORY_WORDS } from './failure-words.ts'
import { tell } from './host.ts'
import { findAll, stepName } from './kit.ts'
import { cut } from './requests.ts'

const SHORTEST = 6

let seen = new Set<string>()

function textWithoutButtons(element: HTMLElement) {
  const copy = element.cloneNode(true) as HTMLElement
  for (const button of copy.querySelectorAll('button, a.btn, [role="button"]')) button.remove()
  return (copy.textContent ?? '').replace(/\s+/g, ' ').trim()
}

function report(text: string, id: string) {
  const place = id ? `${stepName()} · ${id}` : stepName()
  const isMemory = MEMORY_WORDS.test(text)
  const isFailure = FAILURE.test(text)
  tell('xm:log', isFailure && !isMemory ? 'error' : 'warn', 'studio', cut(`${place}: ${text}`, 1500))
  if (isFailure || isMemory) showError(text, place)
}

export function errorTick() {
  const showing = new Set<string>()
  for (const element of findAll('#xtMangaCreator .is-error')) {
    const text = element.offsetParent ? textWithoutButtons(element) : ''
    if (text.length < SHORTEST) continue
    const key = `${element.id || element.getAttribute('class')}|${text}`
    if (!seen.has(key) && !showing.has(key)) report(text, element.id)
    showing.add(key)
  }
  seen = showing
}
