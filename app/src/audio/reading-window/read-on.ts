import type { ShownSite } from './shown-site.ts'

const READ_ON_MAX = 1000
const CHECK_AGAIN_MS = 2000

export interface ReadOnOptions {
  /** Chapters in the list. */
  count: () => number
  changed: () => void
  /** Quiet after the last look at a page before it is acted on, and the pause before the next chapter. */
  settle: number
  pause: number
}

const withoutFragment = (address: string) => address.split('#', 1)[0]

/**
 * Reading on: puts the chapter on screen into the list and opens the next one, at a reader's pace, until there is no
 * more or the site wants something of the person.
 */
export function createReadOn(site: ShownSite, { count, changed, settle, pause }: ReadOnOptions) {
  interface Run {
    handled: Set<string>
    triedFirst: boolean
    hasRead: boolean
    timers: { settle?: NodeJS.Timeout; next?: NodeJS.Timeout }
  }
  let run: Run | null = null

  function say(note: string) {
    site.state.note = note
    changed()
  }

  function stop(sentence = '') {
    if (!run) return
    clearTimeout(run.timers.settle)
    clearTimeout(run.timers.next)
    run = null
    if (sentence) site.state.note = sentence
    changed()
  }

  async function step(mine: Run) {
    const { opening, shown } = site.state
    if (run !== mine || opening || shown.pending) return
    if (shown.check) {
      say('The site wants to check you’re a person. Answer it on the page; reading carries on after.')
      site.lookSoon(CHECK_AGAIN_MS)
      return
    }
    const address = withoutFragment(site.page.address())
    if (mine.handled.has(address)) return
    mine.handled.add(address)
    // The person went on by hand before the next chapter opened.
    clearTimeout(mine.timers.next)
    if (shown.locked)
      return stop('Stopped: this chapter looks locked. Unlock it on the site, then press Read on again.')
    if (!shown.chapters) {
      // The last chapter's "Next" often leads to the book's own page.
      if (shown.contents && mine.hasRead)
        return stop('This is the book’s own page again: that was the last chapter. Press Done to make the book.')
      if (shown.firstUrl && !mine.triedFirst) {
        mine.triedFirst = true
        if (site.go(shown.firstUrl)) say('Opening the first chapter…')
        return
      }
      return stop(
        shown.contents
          ? 'Open the chapter to start from, then press Read on.'
          : 'Stopped: no story on this page. Open a chapter, then press Read on.',
      )
    }
    const answer = await site.add()
    if (run !== mine) return
    if (!answer) return stop(site.state.note)
    const { message, next } = answer
    mine.hasRead = true
    if (!answer.added && !answer.already) return stop(message)
    if (!next)
      return stop(`${message} No “Next” link here: that looks like the last chapter. Press Done to make the book.`)
    if (count() >= READ_ON_MAX) return stop(`${message} Stopped at ${READ_ON_MAX} chapters.`)
    if (mine.handled.has(next)) return stop(`${message} The next link goes back to a page already read.`)
    say(`${message} Next chapter in a moment…`)
    mine.timers.next = setTimeout(() => run === mine && site.go(next), pause)
  }

  return {
    isOn: () => run !== null,
    start() {
      stop()
      run = { handled: new Set(), triedFirst: false, hasRead: false, timers: {} }
      say('Reading on: each chapter is added, then the next one opens.')
      if (!site.state.opening) void site.look()
    },
    stop,
    /** After every look at the page on screen. */
    looked() {
      const mine = run
      if (!mine) return
      clearTimeout(mine.timers.settle)
      mine.timers.settle = setTimeout(() => void step(mine), settle)
    },
  }
}
