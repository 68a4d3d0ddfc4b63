// The long jobs on a book's cast: finding the characters, and giving the main ones voices. They go on while the person
// is elsewhere, so each keeps its own progress box, and the tab that is shown only puts it in place.

import { btn, type Child, h, icon } from '../../../../shell/kit/elements.ts'
import type { ScanOptions, Settings } from '../../../studio/types.ts'
import { A } from '../../kit/lib.ts'
import { DESIGNER } from '../../voices/designer/download.ts'
import { inPlace } from '../in-place.ts'
import { foundWords, mainList, nobodyWords } from './cast-words.ts'
import { saveSettings } from './settings.ts'

interface Search {
  box: HTMLElement
  text: string
  paused: boolean
  stopping: boolean
  /** Who reads, when the person chose it meanwhile. */
  mode?: Settings['mode']
}

/** Both by book. */
const searches = new Map<string, Search>()
const castings = new Map<string, HTMLElement>()

/** What is said of the books in which a search found nobody, since the page was loaded. */
export const noCast = new Map<string, string>()

/** The progress of what runs for the book, if anything does. */
export const workBox = (pid: string) => searches.get(pid)?.box ?? castings.get(pid)

let follower: { pid: string; element: Element; draw(): unknown } | null = null

/** While the element is on the page, `draw` runs when a job on the book's cast starts or ends. */
export function followCast(pid: string, element: Element, draw: () => unknown) {
  follower = { pid, element, draw }
}

export function castChanged(pid: string) {
  if (follower?.pid === pid && follower.element.isConnected) follower.draw()
}

const newBox = (name: string) => h('div.cast-work', { role: 'group', 'aria-label': name, tabindex: -1 })

const progress = (sign: Node, status: string, hint: string, buttons: Child) => [
  sign,
  h('div.item-words', h('div.item-title', { role: 'status' }, status), h('small.dim', hint)),
  h('div.item-actions', buttons),
]

const stopButton = (stopping: boolean, stop: () => unknown) =>
  btn('', null, stopping ? 'Stopping…' : 'Stop', stop, { disabled: stopping })

function drawSearch(pid: string, { box, text, paused, stopping }: Search) {
  const pause = () => A.try('cast.pause', pid, !paused)
  const shown = progress(
    paused ? icon('pause') : icon('loader-circle', 'spin'),
    text || 'Reading the book for characters…',
    'Stop keeps the chapters checked so far; you can carry on later. The rest of this page works while it reads.',
    [
      btn(paused ? 'primary' : '', null, paused ? 'Carry on' : 'Pause', pause, { disabled: stopping }),
      stopButton(stopping, () => {
        box.focus()
        stopSearch(pid)
      }),
    ],
  )
  inPlace(box, shown)
}

function stopSearch(pid: string) {
  const search = searches.get(pid)
  if (!search) return
  search.stopping = true
  drawSearch(pid, search)
  A.try('cast.stop', pid)
}

/** One narrator needs no characters. */
export function tellSearchOf(pid: string, mode: Settings['mode']) {
  const search = searches.get(pid)
  if (search) search.mode = mode
  if (mode === 'single') stopSearch(pid)
}

/** Shows a search that runs; answers it with the function that takes it away. */
function showSearch(pid: string) {
  const search: Search = { box: newBox('Finding the characters'), text: '', paused: false, stopping: false }
  searches.set(pid, search)
  drawSearch(pid, search)
  castChanged(pid)
  const stopHearing = A.on('notice', notice => {
    // One that names no book is taken for the newest search.
    if (notice.kind !== 'cast' || (notice.pid ?? [...searches.keys()].at(-1)) !== pid) return
    search.text = notice.text || search.text
    search.paused = notice.paused ?? search.paused
    drawSearch(pid, search)
  })
  function end() {
    stopHearing()
    searches.delete(pid)
    castChanged(pid)
  }
  return { search, end }
}

export async function scanCast(pid: string, options: ScanOptions = {}) {
  if (searches.has(pid)) return
  const { search, end } = showSearch(pid)
  const found = await A.try('cast.scan', pid, options)
  if (found) {
    // Every search leaves the book with a full cast, also one that the choice of one narrator stopped.
    const single = search.mode === 'single' && (await saveSettings(pid, { mode: 'single' }))
    A.project.set(single || found.summary)
    if (!found.stopped && !found.cast.length) noCast.set(pid, nobodyWords(found))
    A.toast(foundWords(found), '', found.stopped ? 10_000 : 8000)
  }
  end()
}

/** A search goes on while the page is loaded anew, as for another person, and could not be stopped without its box. */
async function showRunning() {
  const jobs = await A.call('app.activity').catch(() => [])
  for (const { kind, id, pid } of jobs) {
    if (kind !== 'cast' || !pid || searches.has(pid)) continue
    const { search, end } = showSearch(pid)
    const stopHearing = A.on('activity', async now => {
      if (now.some(job => job.id === id)) return
      stopHearing()
      if (search.mode === 'single') await saveSettings(pid, { mode: 'single' })
      await A.project.reload()
      end()
    })
  }
}

showRunning()

function castingBox() {
  const box = newBox('Giving the characters voices')
  const state = { status: 'Getting ready…', stopping: false }

  function stop() {
    box.focus()
    show({ stopping: true })
    A.try('cast.stopVoices')
  }

  function show(news: Partial<typeof state>) {
    const { status, stopping } = Object.assign(state, news)
    const button = stopButton(stopping, stop)
    inPlace(box, progress(icon('loader-circle', 'spin'), status, 'Voices already made are kept.', button))
  }

  show({})
  return { box, show }
}

function madeWords({ stopped, note }: { stopped?: boolean; note?: string }) {
  if (stopped) return 'Stopped. The voices made so far are kept; the others use their group voice.'
  return note ? `Done. ${note}` : 'Done. Press ▶ next to a character to hear their voice.'
}

/** Gives the main characters of the open book voices of their own. */
export async function mainVoices(pid: string) {
  const designs = A.project.summary()?.data.settings.engine === DESIGNER
  if (designs && !(await A.voices.ensureDesigner().catch(A.showFailure))) return
  const book = A.project.summary()
  if (book?.id !== pid || workBox(pid)) return
  const keys = mainList(book.data).map(({ key }) => key)
  const { box, show } = castingBox()
  castings.set(pid, box)
  castChanged(pid)
  const stopHearing = A.on('notice', ({ kind, text }) => kind === 'castVoices' && text && show({ status: text }))
  try {
    const made = await A.call('cast.voices', pid, keys)
    A.project.set(made)
    A.toast(madeWords(made), '', made.note ? 14_000 : 6000)
  } catch (error) {
    A.showFailure(error, 10_000)
    // The voices made before it are with their characters.
    await A.project.reload()
  }
  stopHearing()
  castings.delete(pid)
  A.state.voiceCache.clear()
  castChanged(pid)
}
