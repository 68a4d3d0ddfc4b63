import { afterPage } from '../../bridge/after-page.ts'
import type { Send } from './link.ts'

interface Move extends Event {
  destination: { url: string; sameDocument: boolean }
  navigationType: string
  downloadRequest: string | null
}

const withoutPart = (address: string) => address.split('#')[0]

/** An own page goes nowhere: the main process is told where it wanted to. */
export function followLinks(send: Send) {
  function onPress(event: MouseEvent) {
    const link = event.composedPath().find(node => node instanceof HTMLAnchorElement)
    if (event.defaultPrevented || event.button > 1 || !link?.href || link.hasAttribute('download')) return
    const inNewWindow =
      link.target === '_blank' || event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    const isHere = withoutPart(link.href) === withoutPart(location.href)
    if (isHere && link.href.includes('#') && !inNewWindow) return
    event.preventDefault()
    if (link.origin !== location.origin) send({ kind: 'link', address: link.href, inNewWindow })
  }
  afterPage('click', onPress)
  afterPage('auxclick', onPress)

  window.open = address => {
    if (address) send({ kind: 'link', address: String(address), inNewWindow: true })
    return null
  }

  // Where a browser doesn't tell of a script's moves, the window's policy stops them and the page is loaded anew.
  const { navigation } = window as { navigation?: EventTarget }
  navigation?.addEventListener('navigate', event => {
    const { destination, navigationType, downloadRequest } = event as Move
    if (destination.sameDocument || navigationType === 'reload' || downloadRequest !== null) return
    event.preventDefault()
    if (new URL(destination.url).origin !== location.origin)
      send({ kind: 'link', address: destination.url, inNewWindow: false })
  })
}
