// Watches the three places where the studio shows that it is busy, and keeps a scene on each while it does. It goes by
// the page's elements alone, so the site's pages work the same in a browser.

import { type Kind, type Medium, SCENE, type Scene } from './types.ts'

const HOST = 'xt-app-gen-host'
const HOOKED = 'data-xt-gen-hook'
const EXPORTING = /^(?:exporting|building|capturing|cropping|cancelling export|preparing)/i
const WRITING = /writ|script|plan|letter|balloon|dialog|translat|reading|idea|draft|outline|story/i

interface Shown {
  mode: Medium
  kind: Kind
  message: string
}

const live = new Map<HTMLElement, Shown & { scene: Scene }>()

const byId = (id: string) => document.getElementById(id)

function medium(): Medium {
  const mode = document.documentElement.getAttribute('data-xt-mode')?.toLowerCase()
  return mode === 'manga' || mode === 'webtoon' ? mode : 'comic'
}

function kindOf(message: string): Kind {
  if (EXPORTING.test(message)) return 'export'
  return WRITING.test(message) ? 'text' : 'art'
}

/** Without any scene's: reading its own message back would make the message grow without end. */
function textOutsideScenes(node: Node): string {
  if (node instanceof Text) return node.data
  if (node instanceof Element && node.classList.contains(SCENE)) return ''
  return [...node.childNodes].map(textOutsideScenes).join('')
}

const ownWords = (element: Element | null | undefined) =>
  element ? textOutsideScenes(element).replace(/\s+/g, ' ').trim().slice(0, 200) : ''

type Spot = [host: HTMLElement, kind: Kind, message: string] | null

function busyOverlay(): Spot {
  const overlay = byId('xt-mgc-gen-overlay')
  if (!overlay || overlay.hidden) return null
  const message = ownWords(byId('xt-mgc-gen-overlay-msg'))
  // Turning a page flashes that for a moment.
  return /^loading page/i.test(message) ? null : [overlay, kindOf(message), message || 'Working…']
}

function plannedChange(): Spot {
  const panel = byId('xt-mgc-ai-change')
  const stage = byId('xt-mgc-canvas-stage-shell')
  if (!stage || !panel?.classList.contains('is-busy')) return null
  const status = [...panel.querySelectorAll('[class*="status"]')].find(element => !element.closest(`.${SCENE}`))
  return [stage, 'text', ownWords(status) || 'Planning the change…']
}

function draftedIdeas(): Spot {
  const area = byId('xtMgcAssistLoading')
  if (!area || area.closest('[hidden]') || !area.getClientRects().length) return null
  return [area, 'text', ownWords(area) || 'Drafting ideas…']
}

function remove(host: HTMLElement) {
  try {
    live.get(host)?.scene.destroy()
  } catch {}
  host.classList.remove(HOST)
  live.delete(host)
}

function show(host: HTMLElement, now: Shown) {
  // The page wrote the host's content anew, and the scene went with the old.
  if (live.get(host)?.scene.el.isConnected === false) remove(host)
  if (!host.classList.contains(HOST)) host.classList.add(HOST)
  const before = live.get(host)
  const scene = before?.scene ?? XTGenOverlay!.mount(host, now)
  if (before && before.mode !== now.mode) scene.setMode(now.mode)
  if (before && before.kind !== now.kind) scene.setKind(now.kind)
  if (before && before.message !== now.message) scene.setMessage(now.message)
  live.set(host, { ...now, scene })
}

function look() {
  const spots = [busyOverlay() ?? plannedChange(), draftedIdeas()].filter(spot => spot !== null)
  for (const host of [...live.keys()]) if (!spots.some(([wanted]) => wanted === host)) remove(host)
  for (const [host, kind, message] of spots) show(host, { mode: medium(), kind, message })
}

function watch() {
  let isPending = false
  const changed = () => {
    if (isPending) return
    isPending = true
    requestAnimationFrame(() => {
      isPending = false
      look()
    })
  }
  new MutationObserver(changed).observe(document, {
    subtree: true,
    childList: true,
    characterData: true,
    attributeFilter: ['hidden', 'class', 'data-xt-mode', 'aria-busy'],
  })
}

if (globalThis.XTGenOverlay && !document.documentElement.hasAttribute(HOOKED)) {
  document.documentElement.setAttribute(HOOKED, '1')
  watch()
  look()
}
