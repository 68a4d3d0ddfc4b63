// Once the page is there: the suite's controls go into it, and its words are kept as it changes.

import { errorTick } from './error-watch.ts'
import { find, oneTimer, studio } from './kit.ts'
import { mark } from './look.ts'
import { awayWithWelcome } from './site-windows.ts'
import { brandWords, chatTick, chipWords, placeWords } from './site-words.ts'
import { addExportStep, addShareButton, addStudioOptions } from './studio-controls.ts'

const TICK_AFTER = 1500
const LOOK_AFTER = 60

/** The page is the site's and may change in any way: a step that fails ends the round, and the next starts afresh. */
function quietly(...steps: (() => void)[]) {
  try {
    for (const step of steps) step()
  } catch {}
}

function look() {
  quietly(awayWithWelcome)
  quietly(chipWords, brandWords, addStudioOptions, placeWords)
}

function followMode(root: HTMLElement, studio: HTMLElement) {
  const note = () => {
    const mode = find('.ps-style__opt.is-active')?.textContent?.trim().toLowerCase() || 'manga'
    if (root.getAttribute('data-xt-mode') !== mode) root.setAttribute('data-xt-mode', mode)
  }
  note()
  new MutationObserver(note).observe(studio, { subtree: true, attributeFilter: ['class'] })
}

export function whenReady() {
  const root = document.documentElement
  mark(root)
  const found = studio()
  if (found) {
    root.classList.add('xt-app-studio')
    followMode(root, found)
    addExportStep()
    addShareButton()
  }
  // A page on which nothing changes is left to rest.
  const tick = oneTimer(() => quietly(errorTick, chatTick))
  const tickSoon = () => tick.isRunning() || tick.start(TICK_AFTER)
  new MutationObserver(tickSoon).observe(document, {
    subtree: true,
    childList: true,
    attributes: true,
    characterData: true,
  })
  tickSoon()
  look()
  const next = oneTimer(look)
  const watcher = new MutationObserver(() => next.isRunning() || next.start(LOOK_AFTER))
  watcher.observe(document, { subtree: true, childList: true, attributeFilter: ['open'] })
  // What the first look made the page do was not watched yet.
  look()
}
