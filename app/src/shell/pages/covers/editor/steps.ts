// Undo and Redo, over snapshots of the whole project.

import type { CoverDoc } from '../../../../main/covers/types.ts'
import type { Editor, Steps } from './types.ts'

const MOST_STEPS = 60
/** Typing, sliders, arrow keys and the wheel make one step once they have rested so long. */
const REST_MS = 450

/**
 * Without what Undo can't take back: a book that wears the cover goes on wearing it, and every artwork and lettering
 * that was made stays under Versions.
 */
const snapshotOf = ({ arts, designs, book, also, ...undoable }: CoverDoc) => JSON.stringify(undoable)

function restored(snapshot: string, now: CoverDoc): CoverDoc {
  const then: Omit<CoverDoc, 'arts' | 'designs' | 'book' | 'also'> = JSON.parse(snapshot)
  return { ...now, ...then, turn: Math.max(now.turn, then.turn) }
}

export function steps(E: Editor): Steps {
  let last = snapshotOf(E.doc)
  let waiting: ReturnType<typeof setTimeout> | null = null

  function stopWaiting() {
    if (waiting) clearTimeout(waiting)
    waiting = null
  }

  function take() {
    stopWaiting()
    const now = snapshotOf(E.doc)
    if (now === last) return
    E.undo = [...E.undo, last].slice(-MOST_STEPS)
    E.redo = []
    last = now
    E.paintTools()
    E.tools.paintChoices()
  }

  const settle = () => {
    if (waiting) take()
  }

  async function travel(from: 'undo' | 'redo', to: 'undo' | 'redo') {
    settle()
    const snapshot = E[from].pop()
    if (snapshot === undefined) return
    E[to].push(last)
    const inUse = E.doc.art
    E.doc = restored(snapshot, E.doc)
    E.wasFitted()
    // A removed artwork doesn't come back.
    const isGone = !E.doc.arts.some(({ file }) => file === E.doc.art)
    if (isGone) E.doc.art = inUse
    last = snapshotOf(E.doc)
    E.saveSoon()
    E.putTextsBack()
    await E.useArt(E.doc.art)
    if (!E.alive) return
    if (isGone) last = snapshotOf(E.doc)
    E.layerMode &&= E.tools.isArt()
    E.paintTools()
    E.paintSide()
    E.paintActions()
    await E.repaint()
  }

  E.left.addEventListener('abort', stopWaiting)

  return {
    commit(now) {
      if (!E.alive) return
      E.fitLettering()
      stopWaiting()
      if (now) take()
      else waiting = setTimeout(take, REST_MS)
      E.saveSoon()
    },
    settle,
    forgetChange() {
      last = snapshotOf(E.doc)
    },
    stepBack: () => travel('undo', 'redo'),
    stepOn: () => travel('redo', 'undo'),
  }
}
