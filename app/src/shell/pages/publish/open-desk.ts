// One title's desk: the rail at the left, the chosen section at the right.

import { h } from '../../kit/elements.ts'
import { saveOnClose } from '../../kit/own-page.ts'
import { note } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import { type BookRecord, type Desk, pubSections, type RecordPatch, sectionOf } from '../../pub/desk.ts'
import { itemOf, items, pictureOf, readItems, thumb } from '../../pub/library-cache.ts'
import { railOf, shownSections } from './rail.ts'
import { saving } from './saving.ts'

const SAID_MS = 1600

/** By title, while the suite runs. */
const lastSection = new Map<string, string>()

/** By title, what could not be saved when its desk was left: tried again when that opens, and when the page closes. */
const unsaved = new Map<string, { patch: RecordPatch; endSaveOnClose(): void }>()

/** Some boxes hand over what they hold only when they are left. The page may live on, so the keyboard comes back. */
function commitTyped(within: HTMLElement) {
  const box = within.querySelector<HTMLElement>(':is(input, textarea):focus')
  // Leaving an edited box fires its `change` event before `blur()` returns, so whatever listens
  // for it has run by the time the caller sends the record.
  box?.blur()
  box?.focus({ preventScroll: true })
}

export function openDesk(root: HTMLElement, first: BookRecord, asked: string | undefined) {
  const { id } = first
  const rail = h('nav.pub-rail', { 'aria-label': 'Sections' })
  const main = h('div.pub-main')
  const saved = h('div.pub-saved', { role: 'status' })
  let section = ''
  let alive = true
  let cleanUp: unknown
  let saidTimer: ReturnType<typeof setTimeout> | undefined

  function say(text: string) {
    clearTimeout(saidTimer)
    saved.textContent = text
    // Empty text clears the line and needs no timer; any other text is wiped after `SAID_MS`.
    if (text) saidTimer = setTimeout(say, SAID_MS, '')
  }

  const record = saving(first, {
    save: patch => QF.call('pub.save', id, patch),
    onSaved() {
      say('Saved')
      // A save can end after the desk was left, when the window's title is no longer this desk's
      // to change.
      if (alive) QF.retitle()
      railAgain()
    },
    onFailed(sentence) {
      say('')
      QF.toast(sentence)
    },
  })
  const endSaveOnClose = saveOnClose(() => {
    commitTyped(main)
    return record.sendNow()
  })

  const left = unsaved.get(id)
  // Done before the first drawing, so that the section opens with what was typed last time. The
  // old close handler ends here because this record now carries the patch and has a handler of its
  // own.
  if (left) {
    unsaved.delete(id)
    left.endSaveOnClose()
    record.set(left.patch)
  }

  function railAgain() {
    if (alive) QF.redraw(rail, () => railOf(desk))
  }

  // A section that fails while cleaning up must not keep the next one from being drawn, nor
  // `leave` from saving. `cleanUp` is emptied afterwards, so that it can't run twice.
  function endSection() {
    try {
      if (typeof cleanUp === 'function') cleanUp()
    } catch (error) {
      console.error(error)
    }
    cleanUp = null
  }

  function repaint() {
    if (!alive) return
    endSection()
    const box = h('div')
    main.replaceChildren(box)
    try {
      cleanUp = sectionOf(section)?.render(box, desk)
    } catch (error) {
      console.error(error)
      box.replaceChildren(note('bad', 'This part couldn’t be shown. Close the title and open it again.'))
    }
    QF.retitle()
  }

  function show(next: string) {
    section = next
    railAgain()
    repaint()
  }

  /** Each on its own, just after the first drawing. */
  const loads = Object.values(pubSections).map(
    ({ load }) =>
      load &&
      Promise.resolve()
        .then(() => load(desk))
        .then(railAgain),
  )

  // The loads above reach for `desk` only in a later microtask, when this constant has its value;
  // calling them directly would throw.
  const desk: Desk = {
    get rec() {
      return record.rec()
    },
    get section() {
      return section
    },
    get alive() {
      return alive
    },
    items,
    item: itemOf,
    thumb: () => thumb(desk.rec.parts),
    picture: () => pictureOf(desk.rec.parts),
    ai: { writer: null },
    facts: {},
    loaded: Promise.allSettled(loads),
    set(patch, now) {
      say('')
      return record.set(patch, now)
    },
    flush: record.flush,
    confirmSaved: record.confirmSaved,
    take: record.take,
    async reload() {
      // Goes first, so that edits still waiting are sent before the record is fetched and taken
      // over.
      await record.flush()
      const answer = await QF.call('pub.get', id).catch(() => null)
      if (answer?.ok) record.take(answer.rec)
      await readItems(true)
      show(section)
    },
    go(next) {
      if (!alive || !sectionOf(next)) return
      lastSection.set(id, next)
      QF.S.route.section = next
      QF.remember()
      show(next)
      root.scrollTo(0, 0)
    },
    repaint,
    saved,
    async leave() {
      // Comes before `endSection`, while the section can still receive what the focused box hands
      // over; the flush then includes it.
      commitTyped(main)
      alive = false
      endSection()
      await record.flush()
      const patch = record.unsaved()
      // A patch that could not be sent keeps its close handler, and the next `openDesk` for this
      // title picks both up. With nothing left over the handler is ended.
      if (patch) unsaved.set(id, { patch, endSaveOnClose })
      else endSaveOnClose()
    },
    heard: message => sectionOf(section)?.heard?.(message, desk),
    railAgain,
  }

  root.append(h('div.pub-desk', rail, main))
  const wanted = sectionOf(asked) ? asked : lastSection.get(id)
  const shown = shownSections(desk)
  // The wanted section may not be among those shown for this title; then the first shown one opens
  // instead.
  show((shown.find(one => one.id === wanted) ?? shown[0])?.id ?? 'overview')

  QF.call('pub.ai').then(
    ({ writer }) => (desk.ai.writer = writer),
    () => {},
  )
  return desk
}
