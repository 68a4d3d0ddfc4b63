// What is typed on each workspace's Home. It stays here until something came of it: through the sign-in that ends, the
// suite that quits and the studio that takes it and loses it. What a page stores goes away and comes back with its
// person, so nobody else finds it.

import type { NavState, Workspace } from '../../../common/records/route.ts'
import { recordOf, stringOf } from '../../../common/values.ts'
import { readStored, store } from '../../kit/stored.ts'
import { QF, WORKSPACES } from '../../lib.ts'

export interface Draft {
  idea: string
  format: string
}

type Drafts = Partial<Record<Workspace, Draft>>

const KEY = 'home-drafts'
const SOON_MS = 400
/** Whole books are pasted on Audio's Home. Longer ones are kept while the suite runs, else they would fill the page's storage. */
const LONGEST_STORED = 1_200_000

interface Held {
  /** Whose they are; '' while the account is not known, as after a start without a connection. */
  who: string
  /** What the box holds. */
  drafts: Drafts
  /** What the studio has taken, until it is a book there. */
  lent: Drafts
}

let held: Held | null = null
/** What each studio was last asked to begin with. */
let begun: Partial<Record<Workspace, string>> = {}
/** The studio showed the page that has the idea: from then on another page means that it is gone there. */
let seen = new Set<Workspace>()
let storing: ReturnType<typeof setTimeout> | undefined

/** The older text first. */
function both(one: Draft | undefined, other: Draft | undefined): Draft | undefined {
  if (!one || !other) return one ?? other
  if (other.idea.includes(one.idea.trim())) return other
  if (one.idea.includes(other.idea.trim())) return one
  return { idea: `${one.idea.trim()}\n\n${other.idea}`, format: other.format || one.format }
}

function draftsIn(kept: unknown) {
  const drafts: Drafts = {}
  for (const ws of WORKSPACES) {
    const { idea, format } = recordOf(recordOf(kept)[ws])
    if (stringOf(idea).trim()) drafts[ws] = { idea: stringOf(idea), format: stringOf(format) }
  }
  return drafts
}

/** The last person's things are still here: a sign-in was cut off in the middle. */
const isBetweenPeople = () => QF.S.app?.betweenPeople === true

const whoIsHere = () => String(QF.S.account?.id || QF.S.account?.email || '')

function read() {
  const kept = recordOf(readStored(KEY))
  const [who, here] = [stringOf(kept.who), whoIsHere()]
  return isBetweenPeople() || (who && here && who !== here) ? {} : kept
}

function own() {
  if (held) return held
  const kept = read()
  const drafts = draftsIn(kept.drafts)
  // The studio has begun anew too, and no page there has it any more.
  const lent = draftsIn(kept.lent)
  for (const ws of WORKSPACES) if (lent[ws]) drafts[ws] = both(lent[ws], drafts[ws])
  held = { who: stringOf(kept.who), drafts, lent: {} }
  return held
}

const short = (drafts: Drafts) =>
  Object.fromEntries(Object.entries(drafts).filter(([, { idea }]) => idea.length <= LONGEST_STORED))

/** Writes down what changed since the last time. */
export function keepDrafts() {
  if (!storing) return
  clearTimeout(storing)
  storing = undefined
  if (!held || isBetweenPeople()) return
  store(KEY, { who: whoIsHere() || held.who, drafts: short(held.drafts), lent: short(held.lent) })
}

function changed() {
  clearTimeout(storing)
  storing = setTimeout(keepDrafts, SOON_MS)
}

export const draftOf = (ws: Workspace): Draft | null => own().drafts[ws] ?? null

export function setDraft(ws: Workspace, draft: Draft | null | undefined) {
  const { drafts } = own()
  if (draft?.idea.trim()) drafts[ws] = draft
  else delete drafts[ws]
  changed()
}

/** The studio is asked to begin with these words, which stay here until it has them. */
export function begin(ws: Workspace, draft: Draft) {
  setDraft(ws, draft)
  begun[ws] = draft.idea.trim()
}

/** The studio has what it was asked to begin with, unless other words have taken its place here. */
export function taken(ws: Workspace) {
  const idea = begun[ws]
  delete begun[ws]
  const draft = draftOf(ws)
  const now = draft?.idea.trim()
  if (!draft || !idea || !now?.endsWith(idea)) return
  // Before it may stand what came back from an earlier start.
  const before = now.slice(0, -idea.length)
  if (before && !before.endsWith('\n\n')) return
  setDraft(ws, { ...draft, idea: before.trim() })
  own().lent[ws] = { ...draft, idea }
  seen.delete(ws)
  const state = QF.S.nav[ws]
  if (state && became(state) !== 'gone') seen.add(ws)
}

/** Its page in the studio is gone, and nothing came of it: it is in Home's box again. */
export function comeBack(ws: Workspace) {
  const { lent, drafts } = own()
  const idea = lent[ws]
  if (!idea) return false
  delete lent[ws]
  setDraft(ws, both(idea, drafts[ws]))
  return true
}

const START = /^\/dashboard\/start\.php/
const BOOK = /^\/dashboard\/write\.php\?(?:.*&)?id=(\d+)/
const DRAWING = /^\/tools\/ai-(?:manga-generator|comic-studio)\/?(?:\?|$)/i

/** What a place in the studio says of the idea that it was begun with. */
function became(state: NavState): 'there' | 'made' | 'gone' {
  const { ws, path = '', route, covered, project } = state
  if (ws === 'audio') return route === 'project' ? 'made' : covered || route === 'prepare' ? 'there' : 'gone'
  if (ws === 'manga') return recordOf(project).isBegun ? 'made' : DRAWING.test(path) ? 'there' : 'gone'
  const [, book] = BOOK.exec(path) ?? []
  const isNew = book && !QF.S.recents.write?.some(({ id }) => String(id) === book)
  return isNew ? 'made' : START.test(path) ? 'there' : 'gone'
}

/** A studio tells where it is. Answers whether an idea came back by that. */
export function heard(state: NavState) {
  const { ws, partial } = state
  if (partial || !own().lent[ws]) return false
  const now = became(state)
  if (now === 'there') seen.add(ws)
  if (now === 'made') {
    delete own().lent[ws]
    changed()
  }
  return now === 'gone' && seen.has(ws) && comeBack(ws)
}

/** Their person leaves. */
export function forgetDrafts() {
  keepDrafts()
  held = null
  begun = {}
  seen = new Set()
}
