// What is typed on each workspace's Home, kept until the studio has taken it. It outlives the screen, a sign-in that
// ends and the suite itself, and nobody but its person gets it.

import type { Workspace } from '../../../common/route.ts'
import { recordOf, stringOf } from '../../../common/values.ts'
import { readStored, store } from '../../kit/stored.ts'
import { QF, WORKSPACES } from '../../lib.ts'

export interface Draft {
  idea: string
  format: string
}

const KEY = 'home-drafts'

type Drafts = Partial<Record<Workspace, Draft>>

/** `email` is '' while the account's name is not known yet. */
let held: { email: string; drafts: Drafts } | null = null
/** What each studio was last asked to begin with. */
let begun: Partial<Record<Workspace, string>> = {}

function stored(email: string) {
  const drafts: Drafts = {}
  const kept = recordOf(readStored(KEY))
  if (!email || kept.email !== email) return drafts
  for (const ws of WORKSPACES) {
    const { idea, format } = recordOf(recordOf(kept.drafts)[ws])
    if (stringOf(idea)) drafts[ws] = { idea: stringOf(idea), format: stringOf(format) }
  }
  return drafts
}

function own() {
  const email = QF.S.account?.email ?? ''
  if (held?.email !== email) {
    const early = held?.email === '' ? held.drafts : {}
    held = { email, drafts: { ...stored(email), ...early } }
  }
  return held.drafts
}

const keep = () => void (held?.email && store(KEY, held))

export const draftOf = (ws: Workspace): Draft | null => own()[ws] ?? null

export function setDraft(ws: Workspace, draft: Draft | null) {
  const drafts = own()
  if (draft?.idea.trim()) drafts[ws] = draft
  else delete drafts[ws]
  keep()
}

/** The studio is asked to begin with these words, which stay here until it has them. */
export function begin(ws: Workspace, draft: Draft) {
  setDraft(ws, draft)
  begun[ws] = draft.idea.trim()
}

/** The studio has what it was asked to begin with. Answers those words, unless others have taken their place. */
export function taken(ws: Workspace) {
  const idea = begun[ws]
  delete begun[ws]
  if (!idea || draftOf(ws)?.idea.trim() !== idea) return ''
  setDraft(ws, null)
  return idea
}

/** Their person leaves. */
export function forgetDrafts() {
  held = null
  begun = {}
}
