// The shelf as this page last heard it, which decides whether Share is offered at all.

import type { Shelf, ShelfItem } from '../../../main/share/types.ts'
import { toSignIn } from '../../frame/routing.ts'
import { dropToasts } from '../../kit/overlays.ts'
import { QF } from '../../lib.ts'

type Heard = Shelf | { ok: false; code: string }

const NOT_YET = {
  title: 'Sharing isn’t switched on yet',
  text: 'It arrives with a coming update. Your work stays where it is.',
}
const UNREACHED = { title: 'Can’t reach Quillane Forge', text: 'Check your connection, then try again.' }

/** Null until the first answer. */
let heard: Heard | null = null
/** What is shared, as it was last heard: a lost connection takes nothing off the shelf. */
let known: Record<string, ShelfItem | undefined> = {}

export async function refresh(force: boolean | 'act' = false) {
  const answer = await QF.call('share.state', force).catch(() => null)
  heard = answer?.ok ? answer : { ok: false, code: answer?.code ?? 'offline' }
  return heard
}

export function forgetShelf() {
  heard = null
  known = {}
}

/** The service did not know the person, whom the suite takes for signed in. */
export async function signInAgain() {
  const now = await QF.call('account.now').catch(() => null)
  const signsIn =
    (now && 'signedOut' in now) ||
    (await QF.sheet({
      title: 'Sign in to share',
      text: 'Sign in again, then share.',
      buttons: [{ label: 'Not now' }, { label: 'Sign in', kind: 'primary', value: true }],
    }))
  // The main process may have led there already.
  if (signsIn && QF.S.signedIn) toSignIn({ reason: 'ended' })
}

const SIGN_AFTER_MS = 1000
const SIGN_AT_MOST_MS = 60_000

/** A slow connection must not look like a button that does nothing. */
async function refreshWithSign() {
  let isSaid = false
  const sign = setTimeout(() => {
    isSaid = true
    QF.toast('Looking at what you have shared…', SIGN_AT_MOST_MS)
  }, SIGN_AFTER_MS)
  const shelf = await refresh('act')
  clearTimeout(sign)
  if (isSaid) dropToasts()
  return shelf
}

/** Read fresh for a sheet. Null when the person has moved on, or when it can't be had and they were told why. */
export async function shelfToActOn() {
  const { route } = QF.S
  const shelf = await refreshWithSign()
  if (QF.S.route !== route) return null
  if (shelf.ok) return shelf
  QF.retitle()
  if (shelf.code === 'signin') await signInAgain()
  else await QF.sheet(shelf.code === 'off' ? NOT_YET : UNREACHED)
  return null
}

export const sharingOff = () => heard?.ok === false && heard.code === 'off'

export const shareProfile = () => (heard?.ok ? heard.profile : null)

export function takeProfile(profile: Shelf['profile']) {
  if (heard?.ok) heard = { ...heard, profile }
}

export async function sharedMap(force?: boolean): Promise<Record<string, ShelfItem | undefined> | null> {
  const shelf = await refresh(!!force)
  if (!shelf.ok) return shelf.code === 'off' ? null : known
  // A live share stands over one that was taken down, in whatever order the service lists them.
  const inOrder = shelf.items.filter(({ ref }) => ref).sort((a, b) => Number(b.removed) - Number(a.removed))
  known = Object.fromEntries(inOrder.map(item => [item.ref, item]))
  return known
}
