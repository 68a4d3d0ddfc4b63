// Sharing, one thing at a time: each gets a page of its own, and a place on the public page if the person says so.

import { btn, type Child } from '../../kit/elements.ts'
import { QF } from '../../lib.ts'
import { publicPage } from './public-page.ts'
import { share } from './share-sheet.ts'
import { forgetShelf, refresh, sharedMap, shareProfile, sharingOff } from './shelf.ts'

declare module '../../lib.ts' {
  interface Forge {
    share: typeof share
    publicPage: typeof publicPage
    /** What is shared, by Library key, shares that were taken down too; null when the service has no sharing. */
    sharedMap: typeof sharedMap
    /** The service has said that it has no sharing: Share is offered nowhere. */
    sharingOff: typeof sharingOff
    /** The public page as last heard; null while the shelf is unknown or can't be had. */
    shareProfile: typeof shareProfile
    /** For the Library's top bar. */
    shareActions(): Child
    /** Once the person is in, so that the Share buttons follow what the service offers. */
    shareWarm(): Promise<void>
  }
}

Object.assign(QF, { share, publicPage, sharedMap, sharingOff, shareProfile })

QF.shareActions = () =>
  !sharingOff() &&
  btn('sm quiet', 'globe', 'Public page', () => publicPage(), {
    title: 'Your public page: what it shows and its address',
  })

QF.shareWarm = async () => {
  await refresh()
  QF.retitle()
}

QF.on('share', () => QF.pages.library?.changed?.('share'))
// Also at a sign-in: the last one may have ended by itself.
QF.on('account', forgetShelf)
