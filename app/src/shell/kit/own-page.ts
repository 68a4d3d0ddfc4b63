// What every page of the suite needs of the window it runs in. Both work in a bare browser too, as in a screen's tests.

import type { OwnPage } from '../../desktop/types.ts'

/**
 * What to give an element or `fetch` for a `qf-media:` or `xa-media:` address; any other comes back as it is.
 * Call it where the address is used, and keep and compare only the address as it was.
 */
export const mediaAddress: OwnPage['mediaAddress'] = address => globalThis.ownPage?.mediaAddress(address) ?? address

/**
 * Saves what waits to be saved when the page may be about to go; answers a function that ends it. `save` makes its
 * requests at once, before any `await`, and answers their promise. It may be called again, and the page may live on.
 */
export const saveOnClose: OwnPage['onClosing'] = save => {
  if (globalThis.ownPage) return globalThis.ownPage.onClosing(save)
  const listener = () => void save()
  addEventListener('pagehide', listener)
  return () => removeEventListener('pagehide', listener)
}
