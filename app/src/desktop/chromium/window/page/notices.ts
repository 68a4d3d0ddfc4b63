import type { NoticeScene, Scene } from '../protocol.ts'
import { byId, h, icon } from './dom.ts'
import type { Link } from './link.ts'

const SEEN_AFTER = 7000

/** Notices stay until somebody had the time to read them: the clock stands still while nobody looks. */
export function notices(link: Link) {
  const shown = new Map<number, { element: HTMLElement; end: () => void }>()

  function show({ id, title, body, canOpen }: NoticeScene) {
    const close = (open: boolean) => link.send({ type: 'notice', notice: id, open })
    const words = h('div', { class: 'notice-words' }, h('strong', {}, title), body ? h('p', {}, body) : null)
    const closer = h(
      'button',
      { class: 'notice-close', title: 'Close', onclick: () => close(false) },
      icon('close', 14),
    )
    const element = h('div', { class: `notice${canOpen ? ' opens' : ''}` }, words, closer)
    if (canOpen) words.addEventListener('click', () => close(true))
    // Who works in another program sees nothing of this window: the system tells them too.
    if (!document.hasFocus() && window.Notification?.permission === 'granted') {
      new Notification(title, { body }).addEventListener('click', () => {
        window.focus()
        close(canOpen)
      })
    }
    let timer = 0
    const wait = () => {
      clearTimeout(timer)
      const isSeen = document.visibilityState === 'visible' && !element.matches(':hover')
      // Closed here, the system's would lead nowhere.
      if (isSeen) timer = window.setTimeout(() => (document.hasFocus() ? close(false) : wait()), SEEN_AFTER)
    }
    element.addEventListener('mouseenter', wait)
    element.addEventListener('mouseleave', wait)
    document.addEventListener('visibilitychange', wait)
    byId('notices').append(element)
    wait()
    shown.set(id, {
      element,
      end() {
        clearTimeout(timer)
        document.removeEventListener('visibilitychange', wait)
        element.remove()
      },
    })
  }

  return (scene: Scene) => {
    const ids = new Set(scene.notices.map(notice => notice.id))
    for (const [id, { end }] of shown) {
      if (ids.has(id)) continue
      end()
      shown.delete(id)
    }
    for (const notice of scene.notices) if (!shown.has(notice.id)) show(notice)
  }
}
