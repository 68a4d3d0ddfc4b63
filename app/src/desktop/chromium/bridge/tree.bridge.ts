// Tells the window what a screen reader should find on this page, as long as somebody needs it, and does for them what
// they do there. Runs in the suite's own world of each document, beside the bridge.

import { enter } from './enter.ts'
import type { FromWorld, WorldGlobals } from './messages.ts'
import { isPlaced, offset } from './selection.ts'
import { type Change, difference, placeAfter } from './tree/difference.ts'
import { createReader, frameName, keysIn } from './tree/read.ts'
import { type Held, held, select } from './tree/texts.ts'
import type { TreeAct, TreeDeed, TreeNews, TreeText } from './tree/types.ts'

/** Milliseconds between two looks at a page that changes without a pause. */
const SOON = 100
/** One part in so many of the page's time may be spent on looks while it changes. */
const SHARE = 10
/** What no event tells of, such as a text that a script put into a field, is seen after this time, for such a part. */
const SELDOM = 1000
/** Letters that the window takes in within a millisecond, without a person there noticing. */
const TAKEN = 1000
/** Milliseconds between two words on what is typed: a page may change it faster than anybody types. */
const TYPED = 15
const LEAST_SHARE = 50
/** The window is never further behind than so many changes of a text. */
const BEHIND = 100

const CHANGES = ['scroll', 'input', 'change', 'focusin', 'focusout', 'toggle', 'transitionend', 'animationend', 'load']

function followTree(send: (message: FromWorld) => void) {
  /** In lists that are open, what would be chosen. */
  const marks = new Map<HTMLSelectElement, number>()
  const reader = createReader(list => marks.get(list))
  const told = new Map<number, string>()
  const spelt = new Map<number, Held & { turn: number; step: number; changes: Change[] }>()
  const leave = new AbortController()
  let boxes = new Map<number, HTMLElement>()
  let frame = ''
  let focus: number | null = null
  let heard = 0
  let isNew = true
  /** What a `write` makes of a field. */
  let wanted = { id: 0, text: '' }
  let timer = 0
  let dueAt = Number.POSITIVE_INFINITY
  let pause = SOON
  let lookedAt = 0
  let followedAt = 0
  let rest = 0
  let followTimer = 0
  /** Letters told since the page began to be read. */
  let said = 0

  function textOf(id: number): TreeText[] {
    const box = boxes.get(id)
    if (!box) return []
    const before = spelt.get(id) ?? { text: '', start: 0, end: 0, top: 0, turn: 0, step: 0, changes: [] }
    const now = held(box)
    const { text, start, end, top } = now
    if (before.text === text && before.start === start && before.end === end && before.top === top) return []
    const isWritten = before.text === text || (wanted.id === id && wanted.text === text)
    const turn = isWritten ? before.turn : before.turn + 1
    const change = difference(before.text, text)
    const { at, removed } = change
    const isSame = before.text === text
    const step = before.step + (isSame ? 0 : 1)
    const latest = { at, removed, added: change.text.length }
    const changes = isSame ? before.changes : [...before.changes.slice(1 - BEHIND), latest]
    spelt.set(id, { ...now, turn, step, changes })
    said += change.text.length
    return [{ id, ...change, start, end, top, step, turn }]
  }

  function tellAll() {
    const name = frameName(window)
    if (name !== frame || isNew) {
      frame = name
      isNew = true
      told.clear()
      spelt.clear()
    }
    const reading = reader.read()
    boxes = reading.boxes
    // The window has a new box for what was a secret meanwhile, and knows nothing of the text.
    for (const id of spelt.keys()) if (!boxes.has(id)) spelt.delete(id)
    const nodes = reading.nodes.filter(node => {
      const json = JSON.stringify(node)
      if (told.get(node.id) === json) return false
      told.set(node.id, json)
      said += json.length
      return true
    })
    const here = new Set(reading.nodes.map(({ id }) => id))
    const gone = [...told.keys()].filter(id => !here.has(id))
    for (const id of gone) {
      told.delete(id)
      spelt.delete(id)
      reader.forget(id)
    }
    const changed = [...boxes.keys()].flatMap(textOf)
    const keys = keysNow()
    const isOther = isNew || nodes.length || gone.length || changed.length || keys !== focus
    focus = keys
    if (isOther) tell({ isNew, nodes, gone, texts: changed })
    isNew = false
  }

  function look() {
    dueAt = Number.POSITIVE_INFINITY
    const start = performance.now()
    const before = said
    try {
      tellAll()
    } finally {
      lookedAt = performance.now()
      pause = Math.max(SOON, (lookedAt - start) * SHARE, (said - before) / TAKEN)
      wait(Math.max(SELDOM, (lookedAt - start) * LEAST_SHARE))
    }
  }

  function wait(ms: number) {
    const at = performance.now() + ms
    if (at >= dueAt || leave.signal.aborted) return
    dueAt = at
    clearTimeout(timer)
    timer = window.setTimeout(look, ms)
  }
  const changed = () => wait(Math.max(0, lookedAt + pause - performance.now()))

  const tell = (news: Partial<TreeNews>) =>
    send({ kind: 'tree', news: { frame, isNew: false, nodes: [], gone: [], texts: [], focus, heard, ...news } })

  const keysNow = () => {
    const id = reader.idOf(keysIn())
    return id !== null && told.has(id) ? id : null
  }

  /** What is being typed, and where the focus goes, is heard at once, however long the page is. */
  function follow() {
    clearTimeout(followTimer)
    const start = performance.now()
    if (start < followedAt + rest) {
      followTimer = window.setTimeout(follow, followedAt + rest - start)
      return
    }
    const before = said
    tellKeys()
    followedAt = performance.now()
    rest = Math.max(TYPED, followedAt - start, (said - before) / TAKEN)
  }

  function tellKeys() {
    const now = keysNow()
    const texts = now === null ? [] : textOf(now)
    if (isNew || (now === focus && !texts.length)) return
    focus = now
    tell({ texts })
  }

  const { signal } = leave
  for (const name of CHANGES) addEventListener(name, changed, { capture: true, passive: true, signal })
  addEventListener('resize', changed, { signal })
  // After the page's own listeners, which may write something else.
  for (const name of ['input', 'focusin', 'focusout'])
    addEventListener(name, () => setTimeout(follow), { capture: true, signal })
  document.addEventListener('selectionchange', follow, { signal })
  const watcher = new MutationObserver(changed)
  watcher.observe(document, { subtree: true, childList: true, characterData: true, attributes: true })
  wait(0)

  function press(element: HTMLElement): TreeDeed {
    element.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    const box = element.getClientRects()[0] ?? element.getBoundingClientRect()
    const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
    const hit = (element.getRootNode() as Document | ShadowRoot).elementFromPoint(x, y)
    if (hit && element.contains(hit) && isPlaced()) {
      const corner = offset()
      return { press: { x: x + corner.x, y: y + corner.y } }
    }
    // It can't be pressed where it lies: something is over it, or a frame of another site keeps its place to itself.
    element.focus()
    element.click()
    return null
  }

  function tellText(id: number) {
    const texts = textOf(id)
    if (texts.length) tell({ texts })
  }

  /** What was typed meanwhile may not have been heard of where the places were taken. */
  function put(element: HTMLElement, { id, start, end, step }: Extract<TreeAct, { do: 'select' }>) {
    tellText(id)
    const now = spelt.get(id)
    const missed = now ? now.changes.slice(Math.max(0, now.changes.length - Math.max(0, now.step - step))) : []
    const place = (at: number) => placeAfter(at, missed, now?.text.length ?? 0)
    select(element, place(start), place(end))
  }

  /** Only what is different is written, as a person would. */
  function write(element: HTMLElement, act: Extract<TreeAct, { do: 'write' }>): TreeDeed {
    element.focus()
    tellText(act.id)
    if ((spelt.get(act.id)?.turn ?? 0) !== act.turn) return null
    const { at, removed, text } = difference(held(element).text, act.text, act.cursor)
    if (!removed && !text) return null
    wanted = act
    select(element, at, at + removed)
    return { write: text }
  }

  return {
    end() {
      leave.abort()
      watcher.disconnect()
      clearTimeout(timer)
      clearTimeout(followTimer)
    },
    mark(list: HTMLSelectElement, option: number | null) {
      if (option === null) marks.delete(list)
      else marks.set(list, option)
      changed()
    },
    act(act: TreeAct): TreeDeed {
      if (act.do === 'enter') {
        enter(act.back)
        return null
      }
      const element = reader.elementOf(act.id)
      if (!element?.isConnected) return null
      switch (act.do) {
        case 'press':
          return press(element)
        case 'focus':
          heard = act.wish
          element.focus()
          // Told also when the page had it otherwise.
          focus = NaN
          changed()
          return null
        case 'choose':
          if (element instanceof HTMLSelectElement && element.selectedIndex !== act.option) {
            element.selectedIndex = act.option
            for (const name of ['input', 'change']) element.dispatchEvent(new Event(name, { bubbles: true }))
          }
          return null
        case 'select':
          put(element, act)
          return null
        case 'write':
          return write(element, act)
      }
    },
  }
}

const globals = globalThis as unknown as WorldGlobals
globals.desktopTree?.end()
globals.desktopTree = followTree(globals.desktopSend)
