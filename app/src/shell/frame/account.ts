import type { AccountProfile } from '../../common/records/route.ts'
import { closeDialogs, dropToasts } from '../kit/overlays.ts'
import { QF } from '../lib.ts'
import { isFramed } from './frame.ts'
import { toSignIn } from './routing.ts'
import { drawFoot } from './sidebar.ts'

declare module '../lib.ts' {
  interface Forge {
    /** Signs out after a question. */
    signOut(): Promise<void>
    /** Takes over a name or address that was changed elsewhere; asks at most once a minute. */
    refreshName(): Promise<void>
  }
}

const MINUTE = 60_000
const SLOW_MS = 500
let nameChecked = Date.now()

/** Shows an account that may have another name now. */
export function takeAccount(account: AccountProfile) {
  QF.S.account = account
  if (!isFramed()) return
  drawFoot()
  if (QF.S.route.page === 'home') QF.pages.home?.account?.()
}

QF.refreshName = async () => {
  if (!QF.S.signedIn || Date.now() - nameChecked < MINUTE) return
  nameChecked = Date.now()
  const answer = await QF.call('account.now').catch(() => null)
  const { account } = QF.S
  if (!answer || !('account' in answer) || !account) return
  if (answer.account.name !== account.name || answer.account.email !== account.email) takeAccount(answer.account)
}

window.addEventListener('focus', () => void QF.refreshName())

const WHAT_STAYS = [
  'Your books and comics stay safe in your account. Audiobooks and local AI models stay on this computer.',
  'So do your covers, the titles in Publish and your sales: whoever signs in here next can open them.',
]

QF.signOut = async () => {
  const sure = await QF.sheet({
    title: 'Sign out of Quillane Forge?',
    text: WHAT_STAYS.join(' '),
    buttons: [
      { label: 'Cancel', value: false },
      { label: 'Sign out', kind: 'primary', value: true },
    ],
  })
  if (!sure) return
  // It may be the second try.
  dropToasts()
  // Services that don't answer are waited for. It goes as the sign-in screen comes.
  const slow = setTimeout(() => QF.S.signedIn && QF.sheet({ title: 'Signing out…', buttons: [] }), SLOW_MS)
  const isOut = await QF.call('account.signOut').catch(() => {
    QF.toast('You are still signed in: something went wrong. Try again.')
  })
  clearTimeout(slow)
  if (!isOut) return closeDialogs()
  // The `account` event may have led there already.
  if (QF.S.signedIn) toSignIn()
}
